export const HOTKEYS: readonly { title: string; rows: readonly (readonly [label: string, keys: string])[] }[] = [
  {
    title: 'General',
    rows: [
      ['Command Palette', 'Ctrl + K'],
      ['Save Project', 'Ctrl + S'],
      ['Undo', 'Ctrl + Z'],
      ['Redo', 'Ctrl + Y'],
      ['Find & Replace', 'Ctrl + F'],
      ['Mood Board', 'Ctrl + M'],
      ['Open Shortcuts', '?'],
      ['Close Modal / Esc', 'ESC'],
      ['Open Shot (Lightbox)', 'Double Click'],
    ],
  },
  {
    title: 'View',
    rows: [
      ['Grid View', 'Ctrl + 1'],
      ['Center View', 'Ctrl + 2'],
      ['Tree View', 'Ctrl + 3'],
      ['Timeline View', 'Ctrl + 4'],
      ['Zoom In', 'Ctrl + +'],
      ['Zoom Out', 'Ctrl + −'],
      ['Reset Zoom', 'Ctrl + 0'],
    ],
  },
  {
    title: 'Selection',
    rows: [
      ['Select All Shots', 'Ctrl + A'],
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
