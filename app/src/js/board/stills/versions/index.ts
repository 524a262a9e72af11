import { html, type Markup } from '../../../../../core/escape.ts';
import type { ImageVersion, VideoVersion } from '../../../../../project/records.ts';
import { closeDialog, openDialog } from '../../../common/dialog.ts';
import { publish } from '../../../common/operations.ts';
import { toast } from '../../../common/toast.ts';
import { findShot } from '../../lookups.ts';
import { toSrc } from '../../media.ts';
import type { BoardShot } from '../../state.ts';
import { openEditImageGen } from '../rebuild/index.ts';
import './commit.ts';

/** Everything that a shot has shown before, the newest first. */

const KINDS: Readonly<Record<string, string>> = Object.freeze({
  gen: 'Generated',
  edit: 'Rebuilt',
  inpaint: 'Inpaint',
  first: 'First frame',
  last: 'Last frame',
  import: 'Imported',
  flip: 'Mirrored',
  previous: 'Before',
  restore: 'Restored',
  scene: '3D scene',
  drawing: 'Drawn',
});

const USES = [
  ['replace', 'Use', "Make this the shot's still image"],
  ['first', 'First', 'Set as video START frame (keeps current image as LAST)'],
  ['last', 'Last', 'Set as video END frame'],
] as const;

type History<Version> = { what: 'image' | 'video'; versions: readonly Version[]; hint: string; card(shot: BoardShot, version: Version): Markup };

function openHistory<Version extends { path: string }>(shot: BoardShot, { what, versions, hint, card }: History<Version>): void {
  const newestFirst = versions.filter(({ path }) => path).reverse();
  if (!newestFirst.length) return toast(`No ${what} history yet for this shot.`);
  openDialog({
    title: `${what} HISTORY — ${shot.code}`,
    body: html`
      <p class="hint">Newest first. ${hint}</p>
      <ul class="thumbs versions">${newestFirst.map((version) => card(shot, version))}</ul>`,
    footer: html`<button class="button" data-click="closeDialog">Close</button>`,
    size: 'wide',
  });
}

function stillCard({ id, src, srcLast }: BoardShot, { path, kind, model }: ImageVersion): Markup {
  const mark = path === src ? '● CURRENT' : path === srcLast && '◧ LAST';
  return html`
    <li class="thumb version">
      <img src="${toSrc(path)}" alt="" loading="lazy" decoding="async" data-error="zemroAddClass" data-a0="@t" data-a1="s:broken">
      ${mark && html`<b>${mark}</b>`}
      <span>${KINDS[kind] ?? 'Version'}${model && ` · ${model}`}</span>
      <div>
        ${USES.map(([mode, label, tip]) => html`
          <button class="button quiet" data-tip="${tip}" data-click="useEditImageResult"
            data-a0="s:${id}" data-a1="s:${path}" data-a2="s:${mode}" data-a3="s:${model}">${label}</button>`)}
        <button class="button quiet" data-tip="Edit this version with an instruction" data-click="versionsRebuild" data-a0="s:${id}" data-a1="s:${path}">✎ Edit</button>
      </div>
    </li>`;
}

function openVersions(shotId: string): void {
  const shot = findShot(shotId);
  if (!shot) return;
  openHistory(shot, {
    what: 'image',
    versions: shot.versions,
    card: stillCard,
    hint:
      'Reuse any earlier image as the still, the first or last frame, or edit it further. Oldest files are cleaned up once the ' +
      'history grows past its cap.',
  });
}

function versionsRebuild(shotId: string, path: string): Promise<void> {
  closeDialog();
  return openEditImageGen(shotId, { baseImage: path });
}

function clipCard({ id, video }: BoardShot, { path, model, ts }: VideoVersion): Markup {
  const isCurrent = path === video;
  return html`
    <li class="thumb version">
      <video src="${toSrc(path)}" controls muted loop playsinline preload="metadata"></video>
      ${isCurrent && html`<b>● CURRENT</b>`}
      <span>${model || 'Clip'}${ts > 0 && ` · ${new Date(ts).toLocaleString()}`}</span>
      <div>${isCurrent
        ? html`<button class="button quiet" disabled data-tip="This is the clip currently on the card">Current</button>`
        : html`<button class="button quiet" data-tip="Bring this clip back onto the shot" data-click="useVideoVersion" data-a0="s:${id}" data-a1="s:${path}">Use this clip</button>`}
      </div>
    </li>`;
}

function openVideoVersions(shotId: string): void {
  const shot = findShot(shotId);
  if (!shot) return;
  openHistory(shot, {
    what: 'video',
    versions: shot.videoVersions,
    card: clipCard,
    hint:
      'Play a clip to preview its motion, then “Use this clip” to bring an earlier version back. The still image is not changed. ' +
      'Oldest clips are cleaned up once the history grows past its cap.',
  });
}

publish({ openVersions, versionsRebuild, openVideoVersions });
