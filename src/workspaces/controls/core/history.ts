// The one undo history of the controls project.
import { A } from '../../../app/state';
import { UndoStack } from '../../../base/undo-stack';
import type { ControlProject } from '../../../engine/controls';
import { on, tell } from './hooks';

/** These are changed without an undo step, so no undo may take them back. */
const WITHOUT_STEP = ['catalog', 'heatOpts', 'vdMax', 'scores', 'linkInv', 'linkMarkers'] as const;

interface Snapshot {
  text: string;
  /** An imported project is another one, which keeps its own catalog and scores. */
  edition: number;
  /** The sheet on show, which is nearly always the one that changes next: nothing is taken back out of sight. */
  sheet: string | null;
}

function carryOver(now: ControlProject, restored: ControlProject): void {
  for (const key of WITHOUT_STEP) {
    if (now[key] === undefined) delete restored[key];
    else Object.assign(restored, { [key]: now[key] });
  }
  tell(on.carryOver, now, restored);
}

export class History extends UndoStack<Snapshot> {
  private readonly present: { edition: number };
  private editions = 0;

  constructor(project: () => ControlProject) {
    const present = { edition: 0 };
    super({
      limit: 150,
      take: () => ({ text: JSON.stringify(project()), edition: present.edition, sheet: A.ctSheet }),
      restore({ text, edition, sheet }) {
        const restored = JSON.parse(text);
        if (edition === present.edition) carryOver(project(), restored);
        present.edition = edition;
        A.controls = restored;
        A.ctSheet = sheet;
      },
    });
    this.present = present;
  }

  /** Puts another project in place of the present one. */
  replace(project: ControlProject): void {
    this.present.edition = ++this.editions;
    A.controls = project;
  }
}
