import { html } from '../../../../core/escape.ts';
import { readNumber } from '../../../../core/values.ts';
import { byId } from '../../common/elements.ts';
import { ic } from '../../common/icons.ts';
import { publish } from '../../common/operations.ts';
import { change, desk, deskChanged, editNow } from './desk.ts';
import { unlocked } from './gestures.ts';
import { changeClips, setLock } from './model/changes.ts';
import { withLength, withSpeed, type Clip } from './model/clips.ts';
import { isSpoken } from './model/mainTrack.ts';
import { panelIn } from './panel.ts';

/** Works on everything that is selected. */

const bar = byId('tl-group-bar');
const panel = panelIn(bar, draw);
let shown = '';

function draw(): void {
  if (!panel.isFree()) return;
  const { clips, audioTracks } = editNow();
  const isChosen = ({ id }: { id: string }): boolean => desk.selection.has(id);
  const pictures = clips.filter(isChosen);
  const voices = audioTracks.filter((sound) => isChosen(sound) && isSpoken(sound));
  const isLocked = pictures.every(({ lockDur }) => lockDur);
  bar.hidden = desk.selection.size < 2;
  const markup = html`<b>${desk.selection.size} selected</b>
    ${pictures.length > 0 && html`
      <label>Length <input class="input" inputmode="decimal" aria-label="Length of each clip in seconds" placeholder="s" data-change="tlGroup" data-a0="s:length" data-a1="@tv"></label>
      <label>Speed <input class="input" inputmode="decimal" aria-label="Speed of each clip" placeholder="×" data-change="tlGroup" data-a0="s:speed" data-a1="@tv"></label>
      <button class="button" data-click="tlGroup" data-a0="s:lock" data-a1="s:${isLocked ? '' : '1'}">${ic('lock')} ${isLocked ? 'Unlock' : 'Lock'}</button>
      <button class="button" data-click="tlFitSelected">Fit to VO</button>`}
    ${voices.length > 0 && html`
      <label>Speaker <input class="input wide" aria-label="Speaker of these lines" placeholder="NARRATOR" data-change="tlSetSpeaker" data-a0="@tv"></label>
      <button class="button" data-click="tlSpeakGroup" data-a0="@t">${ic('mic')} Regenerate</button>`}
    <button class="button danger" data-click="tlKey" data-a0="s:delete">Delete</button>`.toString();
  if (markup !== shown) panel.fill(shown = markup);
}

publish({
  tlGroup(name: 'length' | 'speed' | 'lock', text: string) {
    const ids = unlocked();
    if (name === 'lock') return void change(text ? 'Lock lengths' : 'Unlock lengths', (edit) => setLock(edit, ids, Boolean(text)));
    const value = readNumber(text.replace(',', '.'));
    if (!(value > 0)) return;
    const to = (clip: Clip): Clip => (name === 'length' ? withLength(clip, value) : withSpeed(clip, value));
    change(`Change ${name} of ${ids.size} clips`, (edit) => changeClips(edit, ids, to));
  },
});

deskChanged.follow(() => desk.isOpen && draw());
