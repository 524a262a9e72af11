/*
 * Holds the markup of the whole scene editor, put together once when the module loads: the bar,
 * the library, the viewport and the properties. It keeps no state and attaches no listeners.
 * Buttons and fields name their handlers in attributes such as data-click and data-input, and
 * these names have to match what other modules publish. Ids and field names are looked up
 * elsewhere too, so renaming one means changing both sides.
 */
import { html, type Markup } from '../../../../core/escape.ts';
import type { IconName } from '../../common/iconDrawings.ts';
import { ic } from '../../common/icons.ts';
import { BODIES, FOCAL_MAX, FOCAL_MIN } from './lens.ts';

/**
 * The label is written twice, as visible text and as aria-label, so that the button keeps its name
 * for a screen reader even where the text is not displayed.
 */
const action = (calls: string, icon: IconName, label: string, tip: string, look = ''): Markup => html`
  <button class="button ${look}" data-click="${calls}" data-tip="${tip}" aria-label="${label}">${ic(icon)}<span>${label}</span></button>`;

/**
 * The bodies are listed from BODIES, so one added there appears here by itself. Both fields hand
 * over their value as text. The limits of the number field do not stop anyone from typing 1 or
 * 900, which is why onFocalChange clamps what arrives.
 */
const BAR = html`
  <header class="scn-bar">
    <h2>${ic('box')}<span>SCENE</span> <b id="scn-code"></b></h2>
    <label><span>Camera</span>
      <select class="input" id="scn-body" data-change="onCamPresetChange" data-a0="@tv">
        ${Object.entries(BODIES).map(([key, { label, sensor }]) => html`<option value="${key}">${label} (${sensor}mm sensor height · 16:9)</option>`)}
      </select></label>
    <label><span>Focal length</span>
      <input class="input" id="scn-focal" type="number" min="${FOCAL_MIN}" max="${FOCAL_MAX}" step="1" data-input="onFocalChange" data-a0="@tv"> mm</label>
    <span class="scn-fov">FOV <output id="scn-fov"></output></span>
    <div class="scn-actions">
      ${action('saveSceneOnly', 'save', 'Scene', 'Save the scene and leave the shot as it is [Ctrl S]')}
      ${action('renderSceneToRealistic', 'palette', '→ Realistic',
        'Use this 3D viewport as the locked camera/composition and generate a photorealistic image from it (AI rebuild)')}
      ${action('renderSceneToShot', 'camera', 'Render → Shot', 'Make what the camera sees the picture of the shot', 'accent')}
    </div>
    <button class="button quiet icon" data-click="closeSceneEditor" title="Close [ESC]">✕</button>
  </header>`;

/**
 * The keys are more than names of tabs: setLibCategory compares them with the category of each
 * model in the library, so models filed under a renamed key would no longer show up. The order
 * here is the order of the buttons.
 */
const TABS = Object.freeze({
  primitives: ['★ STARTER', '8 built-in primitives — included free with ZEMRO'],
  characters: ['CHAR', 'Your models of people'],
  props: ['PROPS', 'Your models of things'],
  vehicles: ['VEH', 'Your models of vehicles'],
  cameras: ['CAM', 'Your models of cameras'],
  lights: ['LIGHT', 'Lights, and your models of lamps'],
} as const);

/**
 * Taken from the keys of TABS, so a new tab is a valid category at once and a misspelt one does
 * not compile.
 */
export type Category = keyof typeof TABS;

/**
 * The box for the tiles starts empty and is filled by setLibCategory. The switch has to remain a
 * direct child of the aside, because it is looked up as ".scn-library > .switch" to mark the
 * chosen tab.
 */
const LIBRARY = html`
  <aside class="scn-library" aria-label="Library">
    <div class="switch">${Object.entries(TABS).map(([category, [label, tip]]) => html`
      <button data-click="setLibCategory" data-a0="s:${category}" data-tip="${tip}">${label}</button>`)}</div>
    <div class="scn-tiles" id="scn-tiles"></div>
    <footer>
      <button class="button" data-click="importGLB">+ GLB FILES</button>
      <button class="button" data-click="importPack">${ic('folder')} PACK INSTALL</button>
      <small class="hint">global · userData/3d-library</small>
    </footer>
  </aside>`;

/**
 * The screen itself is not in here: each opening puts a new one in front of these children. The
 * three drag handlers share one data-a0 and so each receive the event. The loading line starts
 * hidden and is shown when a shot is opened.
 */
const VIEWPORT = html`
  <main class="scn-viewport" data-dragover="onSceneDragOver" data-drop="handleSceneDrop" data-dragleave="onSceneDragLeave" data-a0="@e">
    <div class="switch scn-look">
      <button data-click="setRenderMode" data-a0="s:render">RENDER</button>
      <button data-click="setRenderMode" data-a0="s:schematic">SCHEMA</button>
    </div>
    <p class="scn-loading" id="scn-loading" hidden>Loading the scene…</p>
    <p class="scn-lost">The graphics card has stopped drawing. Everything in the scene is still there and can be saved.</p>
    <div class="scn-preview">
      <div id="scn-inset"></div>
      <p><span id="scn-cap-body"></span><span id="scn-cap-lens"></span></p>
    </div>
  </main>`;

/**
 * What the three fields of one row share. The group becomes the first half of their names, and a
 * row without min has no lower limit.
 */
type Field = { group: string; step: number; calls: string; min?: number };

/**
 * Group and axis are joined to a name such as "position.x", which the handlers split at the dot to
 * find what to change. Comparing min with undefined lets a limit of 0 through as well.
 */
const triple = (label: string, { group, step, calls, min }: Field): Markup => html`
  <fieldset class="scn-triple">
    <legend>${label}</legend>
    ${['x', 'y', 'z'].map((axis) => html`
      <label><span>${axis}</span><input class="input" type="number" name="${group}.${axis}" step="${step}"
        ${min !== undefined && html`min="${min}"`} data-input="${calls}" data-a0="@t"></label>`)}
  </fieldset>`;

/**
 * The mode goes to the gizmo and also decides which button is shown as pressed.
 */
const tool = (mode: string, label: string): Markup => html`
  <button data-click="setGizmoMode" data-a0="s:${mode}">${label}</button>`;

/**
 * Rotation is shown in degrees and converted by onPropChange. The names "color" and "power" have
 * no dot, which is how that handler tells the light from the pose. The fields are hidden while
 * nothing is selected, the light's part also for things without a lamp, and the pair of buttons is
 * disabled for the camera's marker.
 */
const PROPERTIES = html`
  <aside class="scn-props" aria-label="Properties">
    <section>
      <h3>${ic('gear')} Tool</h3>
      <div class="switch" id="scn-tools">
        ${tool('translate', 'MOVE (W)')}${tool('rotate', 'ROT (E)')}${tool('scale', 'SCALE (R)')}
      </div>
    </section>
    <section>
      <h3><label for="scn-thing">Object</label></h3>
      <select class="input" id="scn-thing" data-change="selectListed" data-a0="@tv"></select>
      <p class="hint" id="scn-none">Click on object in scene view</p>
      <div id="scn-fields">
        ${triple('Position', { group: 'position', step: 0.1, calls: 'onPropChange' })}
        ${triple('Rotation (°)', { group: 'rotation', step: 5, calls: 'onPropChange' })}
        ${triple('Scale', { group: 'scale', step: 0.1, calls: 'onPropChange', min: 0.01 })}
        <fieldset class="scn-lamp" id="scn-lamp">
          <legend>Light</legend>
          <label><span>Color</span><input type="color" name="color" data-input="onPropChange" data-a0="@t"></label>
          <label><span>Power</span><input type="range" name="power" min="0" max="15" step="0.1" data-input="onPropChange" data-a0="@t">
            <output id="scn-power"></output></label>
        </fieldset>
        <div class="scn-pair">
          <button class="button" data-click="duplicateSelectedSceneObj">${ic('copy')} DUPLICATE</button>
          <button class="button danger" data-click="deleteSelectedSceneObj">${ic('x')} DELETE</button>
        </div>
      </div>
    </section>
    <section>
      ${triple('Camera Position', { group: 'camera', step: 0.5, calls: 'onCamPosChange' })}
      <button class="button" data-click="resetCamView">${ic('refresh')} Reset View</button>
    </section>
  </aside>`;

/**
 * It has to be in the page before library.ts runs, which looks up the viewport while it loads.
 */
export const EDITOR = html`${BAR}${LIBRARY}${VIEWPORT}${PROPERTIES}`;

/** Stands in place of the viewport on a computer that can't draw it. */
export const unavailable = (reason: string): Markup => html`
  <div class="empty-state">
    ${ic('box')}
    <strong>3D SCENE UNAVAILABLE</strong>
    <p>The 3D Scene editor needs WebGL / GPU acceleration, which isn't working on this computer right now. Everything else in ZEMRO
      works normally.</p>
    <p>To enable it: update your graphics-card driver and turn on hardware acceleration / 3D for your GPU. On a remote desktop or
      virtual machine, connect with GPU support — then reopen the 3D Scene.</p>
    <code>${reason || 'WebGL is not available.'}</code>
    <button class="button" data-click="closeSceneEditor">CLOSE</button>
  </div>`;
