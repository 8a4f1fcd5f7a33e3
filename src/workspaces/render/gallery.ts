// The window RENDERING GALLERY: the pictures made since this window opened.
import { html } from 'lit-html';
import { orSay } from '../../app/document/say';
import { exportFile } from '../../app/document/write';
import { A } from '../../app/state';
import { safeName } from '../../base/file-names';
import { closeModal, modal, toast } from '../../ui/messages';
import type { RenderedImage } from './state';

export const imageKind = (ext: RenderedImage['ext']) => `${ext.toUpperCase()} image`;

const save = ({ buf, ext }: RenderedImage) =>
  exportFile({
    name: `${safeName(A.docName)} render.${ext}`,
    data: buf,
    kind: imageKind(ext),
    said: path => `Saved ${path}`,
  });

function remove(index: number): void {
  URL.revokeObjectURL(A.renders.splice(index, 1)[0].url);
  if (A.renders.length) showRenderGallery(Math.min(index, A.renders.length - 1));
  else closeModal();
}

export function showRenderGallery(index = A.renders.length - 1): void {
  const image = A.renders[index];
  if (!image) return void toast('No renderings yet — use Render to make one');
  const thumbnail = ({ url, name }: RenderedImage, i: number) => html`
    <button title=${name} aria-pressed=${i === index} @click=${() => showRenderGallery(i)}><img src=${url} alt=${name}></button>`;
  modal(
    'RENDERING GALLERY',
    html`
      <div class="mbody gallery">
        <img src=${image.url} alt=${image.name}>
        <nav class="scroll">${A.renders.map(thumbnail)}</nav>
      </div>
      <footer class="mfoot">
        <span class="grow dim caption">${image.name} — ${image.w} × ${image.h} — ${image.when}</span>
        <button class="btn primary" @click=${() => orSay(save(image))}>Save…</button>
        <button class="btn" @click=${() => remove(index)}>Delete</button>
      </footer>`,
  );
}
