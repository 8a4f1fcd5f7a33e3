// Render, its gallery, and Turntable.
import { check, choice, iconRow, info, plain } from '../../app/commands/kit/rows';
import { addCommands, command } from '../../app/commands/table';
import { orSay } from '../../app/document/say';
import { A } from '../../app/state';
import { showRenderGallery } from './gallery';
import { renderStill, type StillValues } from './stills';
import { type TurntableValues, turntable } from './turntable';

const custom = { unit: 'px', when: (v: StillValues) => v.size === 'custom' };

const render = command<StillValues>({
  okLabel: 'Render',
  defaults: () => ({
    where: 'local',
    size: '1920x1080',
    w: 1920,
    h: 1080,
    quality: 'final',
    transparent: false,
    format: 'png',
  }),
  fields: () => [
    iconRow(
      'where',
      'Render with',
      ['local', 'render', 'Local'],
      ['cloud', 'job', 'Cloud (not in Kelderon)'],
    ),
    { key: 'gSize', type: 'group', label: 'Image Size' },
    {
      ...choice(
        'size',
        'Image Size',
        ['viewport', 'Current viewport'],
        ['1280x720', '1280 × 720 (HD)'],
        ['1920x1080', '1920 × 1080 (Full HD)'],
        ['2560x1440', '2560 × 1440'],
        ['3840x2160', '3840 × 2160 (4K)'],
        ['custom', 'Custom'],
      ),
      onChange(size: string, { values }) {
        const [w, h] = size.split('x').map(Number);
        if (h) Object.assign(values, { w, h });
      },
    },
    { ...plain('w', 'Width', 10), least: 1, zero: 1920, ...custom },
    { ...plain('h', 'Height', 10), least: 1, zero: 1080, ...custom },
    { key: 'gQ', type: 'group', label: 'Render Quality' },
    choice('quality', 'Render Quality', ['standard', 'Standard'], ['final', 'Final (2× supersampling)']),
    check('transparent', 'Transparent Background'),
    choice('format', 'File Format', ['png', 'PNG'], ['jpg', 'JPEG']),
  ],
  onOk: ({ values }) => void renderStill(values),
});

const spin = command<TurntableValues>({
  defaults: () => ({ seconds: 8, turns: 1, dir: 'ccw', record: true, fps: 30, name: A.docName }),
  fields: () => [
    { ...plain('seconds', 'Length', 1), unit: 's', least: 0.5, most: 120, zero: 8 },
    { ...plain('turns', 'Full Turns', 1), least: 0.25, most: 20, zero: 1 },
    choice('dir', 'Direction', ['ccw', 'Counter-clockwise (seen from above)'], ['cw', 'Clockwise']),
    check('record', 'Save as a Video'),
    { ...plain('fps', 'Frames per Second'), least: 5, most: 60, zero: 30, when: v => v.record },
    info(
      'Spins the view once round the part, the way it would turn on a display stand, and can save that as a video. Set up the look first (appearance, scene, the view angle): the spin starts from the view you have now and ends back on it.',
    ),
  ],
  onOk: ({ values }) => void orSay(turntable(values)),
});

addCommands({ render, turntable: spin, rendergallery: { run: () => showRenderGallery() } });
