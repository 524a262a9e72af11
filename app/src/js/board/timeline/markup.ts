import { html, type Markup } from '../../../../core/escape.ts';
import type { IconName } from '../../common/iconDrawings.ts';
import { ic } from '../../common/icons.ts';
import type { MenuRow } from '../../common/ctxMenu.ts';
import { dropdown } from '../menus/dropdowns.ts';

type Button = { icon: IconName; tip: string; does: string; isOn?: boolean; id?: string };

/** A button that does what a key does too; the keys stand in its tip. */
const button = ({ icon, tip, does, isOn, id }: Button): Markup => html`
  <button class="button quiet icon" data-tip="${tip}" aria-label="${tip}" data-click="tlKey" data-a0="s:${does}" ${id && html`id="${id}"`}
    ${isOn !== undefined && html`aria-pressed="${String(isOn)}"`}>${ic(icon)}</button>`;

const row = (label: string, calls: string, more: Partial<MenuRow> = {}): MenuRow => ({ label, calls, ...more });

const menu = (id: string, icon: IconName, label: string, groups: MenuRow[][], more?: Markup): Markup => html`
  <div class="hdr-menu"><button class="button quiet" data-click="toggleMenu" data-a0="s:${id}" aria-expanded="false" aria-label="${label || 'Options'}">
    ${ic(icon)}${label && html`<span>${label}</span>`}<i class="glyph i-chevron-down"></i></button>${dropdown(id, { groups, more })}</div>`;

const MENUS = html`
  ${menu('tl-menu-film', 'film', 'Timeline', [
    [
      row('⚡ Auto Cut', 'tlAutoCut', { tip: 'Gives every shot of the main track the length its style wants' }),
      row('Close gaps — keep my cuts', 'tlCloseGaps'),
    ],
    [row('Reset to storyboard', 'tlReset'), row('Bring back removed shots', 'tlBringBack'), row('Unlock all clip lengths', 'tlUnlockAll')],
    [row('Final cut without the timeline…', 'tlFinalCut', { tip: 'Renders the shots in the order of the storyboard' })],
  ], html`<hr><div class="tl-style" id="tl-style"></div>`)}
  ${menu('tl-menu-tracks', 'layers', 'Tracks', [
    [row('Add a video track', 'tlAddTrack'), row('Move track up', 'tlMoveTrack', { args: ['1'] }), row('Move track down', 'tlMoveTrack', { args: ['-1'] })],
    [row('Edit only the selected track', 'tlEditAlone', { mark: html`<i id="tl-alone"></i>` }), row('Delete track', 'tlDeleteTrack', { look: 'danger' })],
  ])}
  ${menu('tl-menu-audio', 'volume', 'Audio', [
    [
      row('Narrate all', 'tlNarrateAll', { mark: ic('mic'), tip: 'Speaks every line of the cut that has no recording yet' }),
      row('Merge beat VO', 'tlMergeBeats', { mark: ic('link'), tip: 'Speaks the lines of a beat in one go, over all of its shots' }),
      row('Fit all to VO', 'tlFitAll', { mark: ic('fit'), tip: 'Every shot lasts as long as what is said in it' }),
      row('Rebuild audio lane', 'tlRebuildAudio', { mark: ic('refresh') }),
    ],
    [row('Load audio file…', 'tlLoadSound', { mark: ic('folder'), tip: 'Music or atmosphere, at the playhead. Files can be dropped onto the timeline too.' })],
  ], html`<hr><div class="tl-style" id="tl-narrator"></div>`)}
  ${menu('tl-menu-subs', 'chat', 'Subs', [
    [row('Make subtitles from the voices', 'tlMakeCues'), row('Add a subtitle at the playhead', 'tlAddCue')],
  ], html`<hr><div class="tl-options" id="tl-subs"></div>`)}
  ${menu('tl-menu-more', 'gear', '', [], html`<div class="tl-options" id="tl-options"></div>`)}`;

const TRANSPORT = html`
  <div class="tl-transport">
    <div class="tl-group">
      ${button({ icon: 'to-start', tip: 'To the start [Home]', does: 'start' })}
      ${button({ icon: 'backward', tip: 'Previous clip [←]', does: 'previous' })}
      ${button({ icon: 'play', tip: 'Play [Space]', does: 'play', id: 'tl-play' })}
      ${button({ icon: 'forward', tip: 'Next clip [→]', does: 'next' })}
      ${button({ icon: 'to-end', tip: 'To the end [End]', does: 'end' })}
      ${button({ icon: 'stop', tip: 'Stop, and back to where it began', does: 'stop' })}
      <output class="tl-clock" id="tl-clock"></output>
      <output class="tl-source" id="tl-source" data-pointerdown="tlDragSource" data-a0="@e" data-tip="The second of the footage under the playhead"></output>
      <output class="tl-stills" id="tl-stills"></output>
    </div>
    <div class="tl-group">
      ${button({ icon: 'pointer', tip: 'Select and move [V]', does: 'select', isOn: true, id: 'tl-tool-select' })}
      ${button({ icon: 'scissors', tip: 'Blade: cuts where you click [C]', does: 'blade', isOn: false, id: 'tl-tool-blade' })}
      ${button({ icon: 'magnet', tip: 'Snap to cuts and the playhead [N]', does: 'snap', isOn: true, id: 'tl-snap' })}
      ${button({ icon: 'mark-in', tip: 'In point: the export begins here [I]', does: 'in' })}
      ${button({ icon: 'mark-out', tip: 'Out point: the export ends here [O]', does: 'out' })}
    </div>
    <div class="tl-group">
      ${button({ icon: 'minus', tip: 'Zoom out [-]', does: 'zoomOut' })}
      ${button({ icon: 'plus', tip: 'Zoom in [+]', does: 'zoomIn' })}
      <button class="button quiet" data-tip="Show the whole film [F]" data-click="tlKey" data-a0="s:fit">${ic('fit')} Fit</button>
    </div>
  </div>`;

export const DESK = html`
  <header class="tl-bar">
    <h2>${ic('scissors')}<span>EDITING</span></h2>
    <nav class="tl-group">${MENUS}</nav>
    <div class="tl-group tl-end">
      <span class="tl-work" id="tl-work" role="status" hidden><span id="tl-work-words"></span>
        <button class="button quiet danger" id="tl-work-stop" data-click="tlStopWork">Stop</button></span>
      <button class="button accent" id="tl-export" data-click="tlExport">${ic('download')}<span>Export…</span></button>
      <button class="button quiet icon" data-click="closeTimeline" data-tip="Back to the storyboard [ESC]" aria-label="Close">✕</button>
    </div>
  </header>
  <div class="tl-top">
    <aside class="tl-script" id="tl-script" aria-label="Screenplay"></aside>
    <section class="tl-preview" aria-label="Preview"><div class="tl-screen" id="tl-screen" data-pointerdown="tlGrabPicture" data-a0="@e"><p class="tl-lost" id="tl-lost"></p><p class="tl-caption" id="tl-caption"></p></div><div class="tl-meter" id="tl-meter" aria-hidden="true"><i></i><i></i></div></section>
    <aside class="tl-side" id="tl-side" aria-label="Properties"></aside>
  </div>
  <section class="tl-sheet" id="tl-sheet" aria-label="Sync from script" hidden>
    <div class="tl-panel-head"><h3>${ic('book')} Sync from script</h3><button class="button quiet icon" data-click="tlPaste" data-a0="b:false" aria-label="Close">✕</button></div>
    <textarea class="input" id="tl-sm-text" placeholder="Paste your screenplay here…" aria-label="Screenplay"></textarea>
    <div class="tl-buttons">
      <button class="button accent" data-click="tlSyncLines" data-a0="@t" data-tip="Claude finds the line of every shot">Take over the lines</button>
      <button class="button" data-click="tlNarrate" data-a0="@t" data-tip="Speaks the narrator's lines onto the AUDIO lane">${ic('mic')} Speak the narration</button>
    </div>
  </section>
  <div class="tl-divider" data-pointerdown="tlResizeTop" data-a0="@e" data-tip="Drag to resize the preview"></div>
  ${TRANSPORT}
  <div class="tl-scroll" id="tl-scroll" data-pointerdown="tlPress" data-a0="@e" data-dragover="tlDragOver" data-dragover-a0="@e" data-drop="tlDrop" data-drop-a0="@e">
    <div class="tl-film" id="tl-film">
      <div class="tl-ruler"><div class="tl-corner"></div><div class="tl-ticks" id="tl-ticks"></div></div>
      <div id="tl-rows"></div>
      <div class="tl-lines">
        <i class="tl-marked" id="tl-marked" hidden></i><i class="tl-playhead" id="tl-playhead"></i><i class="tl-snapped" id="tl-snapped" hidden></i>
      </div>
    </div>
  </div>
  <div class="tl-group-bar" id="tl-group-bar" hidden></div>`;
