// The sheet metal feature types. They are built in `engine/sheetmetal`.
import { makeContourFlange } from '../../sheetmetal/contour-flange';
import { makeEdgeFlange, makeHem } from '../../sheetmetal/edge-flanges';
import { makeBend } from '../../sheetmetal/line-bend';
import { makeLoftedFlange } from '../../sheetmetal/lofted-flange';
import type * as Records from '../../sheetmetal/records';
import { ruleTable } from '../../sheetmetal/rules';
import { convertToSheet, makeBaseFlange } from '../../sheetmetal/sheets';
import { refold, unfold } from '../../sheetmetal/unfolding/unfold';
import { describeFeature, feature } from './registry';

declare module '../types' {
  interface FeatureFields {
    flange: Records.FlangeFields;
    hem: Records.HemFields;
    bend: Records.BendFields;
    contourflange: Records.ContourFlangeFields;
    loftedflange: Records.LoftedFlangeFields;
    converttosm: Records.ConvertFields;
    unfold: Records.UnfoldFields;
    refold: Records.Ruled;
    smrules: Records.RulesFields;
    flatpattern: object;
  }
}

describeFeature('flange', { fromAreas: true });
feature('flange', (f, bodies, sketches, ctx) =>
  f.sketch ? makeBaseFlange(f, bodies, sketches, ctx) : makeEdgeFlange(f, bodies, ctx),
);
feature('hem', (f, bodies, _, ctx) => makeHem(f, bodies, ctx));
feature('bend', makeBend);
feature('contourflange', makeContourFlange);
feature('loftedflange', makeLoftedFlange);
feature('converttosm', (f, bodies, _, ctx) => convertToSheet(f, bodies, ctx));
feature('unfold', unfold);
feature('refold', (f, bodies, _, ctx) => refold(f, bodies, ctx));

feature('smrules', (f, _bodies, _sketches, { sm }) => {
  sm.rules = ruleTable(f.rules);
  sm.active = f.active || sm.active;
});

// Files may hold this marker; the flat pattern itself is a way of showing the design.
feature('flatpattern', () => undefined);
