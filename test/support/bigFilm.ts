import { SCHEMA_VERSION, type Act, type Layer, type Project, type Shot } from '../../app/project/records.ts';

export type BigFilm = {
  shots: number;
  /** Entries in each shot's history of stills; its history of clips is half as long. */
  history?: number;
  timeline?: boolean;
  name?: string;
};

const SHOTS_PER_ACT = 100;
/** Every fifth shot is an insert behind the main-line shot before it. */
const isInsert = (index: number): boolean => index % 5 === 4;

const SIZES = ['EWS', 'WS', 'MS', 'MCU', 'CU', 'ECU'];
const ACTIONS = [
  'Mara walks along the flooded platform, one hand on the tiled wall, her torch drawing a thin line over the water.',
  'The driver looks up from the dead radio; behind him the tunnel mouth fills slowly with blue light — nobody moves.',
  'A paper boat drifts past the turnstiles and stops against Jonas’s boot. He bends down, then thinks better of it.',
];
const LOOK =
  'shot on 35mm, 40mm anamorphic lens, soft halation, fine grain, teal shadows and warm practicals; no text, no logo';

const pick = <T>(list: readonly T[], index: number): T => list[index % list.length]!;
const times = <T>(count: number, make: (index: number) => T): T[] => Array.from({ length: count }, (_, i) => make(i));
const shotId = (index: number): string => `shot${String(index).padStart(5, '0')}`;
const madeAt = (index: number, version: number): number => 1_700_000_000_000 + index * 60_000 + version * 1000;

function shotOf(index: number, history: number): Shot {
  const still = (version: number): string => `ai-generated/${shotId(index)}_lq2x${version}k.jpg`;
  const clip = (version: number): string => `ai-generated/${shotId(index)}_mq7v${version}t.mp4`;
  const clips = Math.floor(history / 2);
  return {
    id: shotId(index),
    type: 'main',
    src: history ? still(history - 1) : '',
    srcLast: '',
    compBg: '',
    versions: times(history, (version) => ({
      path: still(version), ts: madeAt(index, version), kind: version ? 'previous' : 'gen', model: 'Seedream V5 Lite',
    })),
    video: clips ? clip(clips - 1) : '',
    videoVersions: times(clips, (version) => ({
      path: clip(version), ts: madeAt(index, version), model: 'Kling 2.5 Turbo',
    })),
    code: `S${String(index + 1).padStart(2, '0')}`,
    title: `Platform, beat ${index + 1}`,
    desc: `${pick(ACTIONS, index)} ${pick(ACTIONS, index + 1)}`,
    story: pick(ACTIONS, index),
    cine: LOOK,
    model: history ? 'Seedream V5 Lite' : '—',
    status: 'wip',
    characters: ['mara', 'jonas'].slice(0, (index % 3) + 1),
    duration: 2 + (index % 7) / 2,
    notes: '',
    cameraMove: 'slow push in',
    audio: '',
    references: [`refs/${shotId(index)}_sketch.png`],
    refNotes: { [`refs/${shotId(index)}_sketch.png`]: 'blocking sketch' },
    locationId: 'platform',
    vo: index % 4 ? '' : 'We were never meant to find the lower line.',
    voSpeaker: index % 4 ? '' : 'Mara',
    voAudio: index % 4 ? '' : `audio/vo_${shotId(index)}.mp3`,
    voAudioFor: '',
    cameraType: pick(SIZES, index),
    vantage: 'eye height, two metres from the subject, on the platform edge',
    blocking: 'Mara left third facing right; Jonas right third, half in shadow; turnstiles behind them',
    sceneNum: Math.floor(index / 10) + 1,
    insertAfter: isInsert(index) ? shotId(index - 1) : '',
  };
}

function actOf(position: number, shots: Shot[]): Act {
  const layer = (lt: string, name: string, insert: boolean): Layer => ({
    id: `act${position}${lt}`, lt, title: `LAYER ${lt}`, name, note: '',
    shots: shots.filter((shot) => Boolean(shot.insertAfter) === insert),
  });
  return {
    id: `act${position}`,
    title: `ACT ${position}`,
    subtitle: '',
    collapsed: false,
    layers: [layer('A', 'Main Cut', false), layer('B', 'Inserts', true)],
  };
}

function timelineOf(shots: Shot[]): Project['timeline'] {
  const starts: number[] = [];
  let end = 0;
  for (const { duration } of shots) {
    starts.push(end);
    end += duration;
  }
  return {
    videoClips: [],
    audioTracks: shots.flatMap(({ id, duration, voAudio }, index) =>
      voAudio
        ? [{
            id: `a${id}`, shotId: id, src: voAudio, startTime: starts[index]!, inOffset: 0, duration, gain: 1, aTrack: 0,
            volumeKeyframes: [{ time: 0, value: 0 }, { time: 0.5, value: 1 }], beatId: '', voText: '', voiceId: '',
          }]
        : [],
    ),
    overlayClips: [],
    clips: shots.map(({ id, duration }, index) => ({
      id: `c${id}`, shotId: id, startTime: starts[index]!, duration, clipIn: 0, lockDur: false, speed: 1,
      remapKeyframes: [], opacityKeyframes: [], track: isInsert(index) ? 1 : 0, scale: 1, x: 0.5, y: 0.5,
    })),
    transition: { type: 'cut', duration: 0, audioFade: 0.05, normalize: true },
    placedInserts: shots.filter(({ insertAfter }) => insertAfter).map(({ id }) => id),
  };
}

/** A film as long work leaves it, exactly in the form a load gives it, the same at every call. */
export function bigFilm({ shots: count, history = 4, timeline = true, name = 'The Lower Line' }: BigFilm): Project {
  const shots = times(count, (index) => shotOf(index, history));
  return {
    schemaVersion: SCHEMA_VERSION,
    name,
    subtitle: 'A film in a flooded metro',
    color: '#00F0FF',
    description: '',
    acts: times(Math.ceil(count / SHOTS_PER_ACT), (act) =>
      actOf(act + 1, shots.slice(act * SHOTS_PER_ACT, (act + 1) * SHOTS_PER_ACT)),
    ),
    ai: {
      preset: 'zolt-horror-dop', model: 'claude-opus-4-7', customPrompt: null, additionalContext: '',
      image: { characterContext: 'Mara: 34, wet yellow raincoat. Jonas: 50, grey uniform.', cineDefault: LOOK },
    },
    cutGenre: 'uniform',
    narrationVoiceId: '',
    characters: ['Mara', 'Jonas'].map((who) => ({
      id: who.toLowerCase(), name: who, description: `${who}, soaked and tired`, color: '#FF8800',
      references: [`characters/${who.toLowerCase()}_front.jpg`], lora: null,
    })),
    locations: [
      { id: 'platform', name: 'Platform 3', description: 'flooded, tiled, dim', references: ['locations/platform.jpg'] },
    ],
    workspace: { view: 'grid', aspect: '239', collapsedActs: [] },
    budget: { total: count * 0.04, byModel: { 'Seedream V5 Lite': count * 0.04 } },
    moodBoard: [{ id: 'mood001', src: 'mood-board/tunnel.jpg', name: 'tunnel.jpg', tags: 'blue hour', note: '' }],
    timeline: timeline ? timelineOf(shots) : { videoClips: [], audioTracks: [], overlayClips: [] },
  };
}
