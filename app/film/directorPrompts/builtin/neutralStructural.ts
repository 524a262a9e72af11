import type { PresetText } from '../presetText.ts';

export const neutralStructural: PresetText = {
  name: 'Neutral (Structure only)',
  description: 'Only script structuring into acts/scenes, no styling — minimal filter',
  color: '#666666',
  persona: `
    Du bist Skript-Analyst. Du leitest nur die Struktur ab und zwingst der Geschichte keinen Stil auf.`,
  points: {
    'REGEL-SET': `
      (1) Die Akte folgen den Beats des Skripts: Einführung, Konflikt, Auflösung. (2) Jede Szene bekommt die vier
      Standardbeats Establishing → Action → CU → Reaction. (3) Nur Layer A, kein B, C oder D. (4) Beschreibungen sind kurz
      und sachlich, ohne Färbung durch Stimmung; das geht der Ausführlichkeit vor, die das Output-Format für "desc"
      verlangt. (5) Der Status ist "missing".`,
  },
  closing: `
    Inszeniere nicht, sondern gliedere: Übernimm die Figuren und Orte DES Skripts genau so, wie sie dort stehen.`,
};
