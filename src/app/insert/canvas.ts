// Canvas and Decal: a picture file put on a plane, or on the selected flat face.
import { html } from 'lit-html';
import { extensionOf, fileName } from '../../base/file-names';
import { field, form, tick, ticked } from '../../ui/form';
import { numberField, numberIn } from '../../ui/number-field';
import { displayCanvases } from '../display/canvases';
import { DamagedFile } from '../document/design-file/losses';
import { changeTree } from '../document/title';
import { A } from '../state';
import { pickBinary, stemOf } from './pick';
import { chosenPlane, planeField } from './planes';

const WIDTH = 100;

export async function insertCanvas(decal: boolean): Promise<void> {
  const face = A.selection.flatMap(item =>
    item.kind === 'face' && item.planar && item.normal
      ? { o: item.point, n: item.normal, body: item.body }
      : [],
  )[0];
  const file = await pickBinary({ name: 'Images', extensions: ['png', 'jpg', 'jpeg', 'gif', 'webp'] });
  if (!file) return;
  const extension = extensionOf(file.path);
  const url = `data:image/${['png', 'gif', 'webp'].includes(extension) ? extension : 'jpeg'};base64,${file.base64}`;
  const image = Object.assign(new Image(), { src: url });
  await image.decode().catch(cause => {
    throw new DamagedFile(`Could not read ${fileName(file.path)} as a picture`, { cause });
  });

  const onFace = html`<span class="dim">${face ? 'selected face' : 'select a flat face first (uses XY otherwise)'}</span>`;
  const rows = html`
    ${decal ? field('Face', onFace) : planeField()}
    ${field('Width', numberField('insert-width', WIDTH, { unit: 'mm', above: 0 }))}
    ${field('Opacity', numberField('insert-opacity', 100, { unit: '%', least: 0, most: 100 }))}
    ${field('Display Through', tick('insert-through'))}
    <div class="message info">${image.naturalWidth}×${image.naturalHeight} px — ${fileName(file.path)}</div>`;
  form(decal ? 'DECAL' : 'CANVAS', rows, () => {
    const w = numberIn('insert-width');
    const canvas = {
      id: A.nid('cv'),
      name: stemOf(file.path),
      plane: decal ? (face ?? 'XY') : chosenPlane(),
      url,
      w,
      h: (w * image.naturalHeight) / image.naturalWidth,
      opacity: numberIn('insert-opacity') / 100,
      through: ticked('insert-through'),
      decal,
    };
    changeTree(() => A.canvases.push(canvas));
    displayCanvases();
  });
}
