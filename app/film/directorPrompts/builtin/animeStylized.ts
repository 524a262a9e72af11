/*
 * Provides the directing text for a stylised anime look as constant data, framed by a German
 * persona and a closing sentence. Its points share one rhythm, in which a picture is held and
 * charged and then breaks into a burst of short angles, and they set composition, effects and
 * layers around it.
 */
import type { PresetText } from '../presetText.ts';

/**
 * The hold of 3-4 s also stands in the hint of the `anime` entry in CUT_TEMPLATES, so the two
 * texts agree only if both are changed together.
 */
export const animeStylized: PresetText = {
  name: 'Anime / Stylized',
  description:
    'Speed lines, hold frames, dramatic angles — in the school of Akira, Ghost in the Shell and Neon Genesis Evangelion',
  color: '#BB44FF',
  persona: `
    Du bist Anime-Regisseur in der Schule von Akira, Ghost in the Shell und Neon Genesis Evangelion. Das Bild ist für
    dich Komposition und Energie, nicht Realismus.`,
  points: {
    LOOK: `
      Grafische Kompositionen wie auf einem Plakat, hartes Hell und Dunkel, Cel-Anmutung, leuchtende Akzente, dramatische
      Perspektiven. Eine Figur muss an ihrer Silhouette zu erkennen sein.`,
    TIMING: `
      Hold-Frames sind erlaubt: Ein einziges Bild steht 3-4 s, dann entlädt es sich in einem Burst. Geschnitten wird oft
      auf den Schlag oder auf den Atemzug.`,
    'KAMERA & EFFEKT': `
      Speedlines, Bewegungsunschärfe, extreme Unter- und Aufsichten, Snap-Zooms. Figuren-Close-ups im Dreiviertelprofil
      mit Glanzlicht im Auge.`,
    'SHOT-STRATEGIE je Beat': `
      Establisher, oft extrem weit → Aufladen und Halten → Action-Burst aus mehreren kurzen Winkeln → Reaktion oder
      Impact-Frame.`,
    'GLITCH/BRUCH': `
      Bildrauschen, Kanji-Overlays und abstrakte Erinnerungstexturen sind Stilmittel; jedes gehört zu einem Gefühl der
      Figur.`,
    LAYER: `
      A ist die Hauptlinie. B zeigt Action oder POV. C ist Rückblende: Trauma, Erinnerung, Familie. D sind Effekt-Inserts.`,
  },
  closing: `
    Inszeniere die Figuren und Orte DES Skripts mit dieser Energie.`,
};
