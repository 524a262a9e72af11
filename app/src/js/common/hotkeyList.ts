import { COMMANDS, type CommandName } from './boardCommands.ts';

type Row = readonly [label: string, keys: string];

const rowOf = (name: CommandName): Row => [COMMANDS[name].label, COMMANDS[name].keys!.replaceAll('+', ' + ')];

export const HOTKEYS: readonly { title: string; rows: readonly Row[] }[] = [
  {
    title: 'General',
    rows: [
      rowOf('palette'),
      rowOf('save'),
      rowOf('undo'),
      rowOf('redo'),
      ['Find & Replace', 'Ctrl + F'],
      rowOf('moodBoard'),
      ['Open Shortcuts', '?'],
      ['Close Modal / Esc', 'ESC'],
      ['Open Shot (Lightbox)', 'Double Click'],
    ],
  },
  {
    title: 'View',
    rows: [
      rowOf('grid'),
      rowOf('center'),
      rowOf('tree'),
      rowOf('timeline'),
      ['Zoom In', 'Ctrl + +'],
      ['Zoom Out', 'Ctrl + −'],
      ['Reset Zoom', 'Ctrl + 0'],
    ],
  },
  {
    title: 'Selection',
    rows: [
      rowOf('selectAll'),
      ['Range Select', 'Shift + Click'],
      ['Toggle Single', 'Ctrl + Click'],
      ['Clear Selection', 'ESC'],
    ],
  },
  {
    title: 'Shot Reorder & Quick Actions',
    rows: [
      ['Move left in layer', 'Alt + ←'],
      ['Move right in layer', 'Alt + →'],
      ['Move to layer above', 'Alt + ↑'],
      ['Move to layer below', 'Alt + ↓'],
      ['New shot in layer', 'N'],
      ['Delete selected', 'Delete'],
    ],
  },
  {
    title: 'Lightbox',
    rows: [
      ['Next / Prev shot', '← / →'],
      ['Zoom (under mouse)', 'Ctrl + Scroll'],
      ['Reset zoom', 'Double Click'],
      ['Pan when zoomed', 'Drag'],
    ],
  },
  { title: 'Animatic Timeline', rows: [['Play / Pause', 'Space']] },
  {
    title: 'Editing Timeline',
    rows: [
      ['Play / Pause', 'Space'],
      ['Backwards / Pause / Forwards', 'J / K / L'],
      ['Previous / Next clip', '← / →'],
      ['One frame back / on', 'Shift + ← / →'],
      ['Start / End', 'Home / End'],
      ['Select / Blade / Snap', 'V / C / N'],
      ['In / Out point', 'I / O'],
      ['Cut at the playhead', 'S'],
      ['Trim start / end to the playhead', 'Q / W'],
      ['Zoom', '+ / − · Alt + Scroll'],
      ['Whole film', 'F'],
      ['Delete', 'Delete'],
      ['Copy / Cut out / Paste at the playhead', 'Ctrl + C / X / V'],
    ],
  },
  {
    title: 'Drawing',
    rows: [
      ['Move / Brush / Eraser', 'V / B / E'],
      ['Line / Rectangle / Circle', 'L / R / C'],
      ['Fill / Text', 'F / T'],
      ['Save the drawing', 'Ctrl + S'],
    ],
  },
  {
    title: '3D Scene',
    rows: [
      ['Move / Rotate / Scale', 'W / E / R'],
      ['Move the view', 'Arrows'],
      ['Turn the view', 'Ctrl + Arrows'],
      ['Delete object', 'Delete'],
      ['Save the scene', 'Ctrl + S'],
    ],
  },
];
