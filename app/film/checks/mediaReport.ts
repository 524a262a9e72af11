import { hundredths, thousandths } from '../../core/rounding.ts';
import { listOrEmpty, readNumber } from '../../core/values.ts';
import { type CheckFinding, countLevel, HOCH, WARN } from './preflight.ts';

/**
 * Judges what clip and voice generation left on disk. The caller measures, this module judges; what was not measured
 * yields no finding rather than a guess. The texts speak to the assistant.
 */

export { HOCH, WARN };
export const INFO = 'info';

/** Seconds a recording may run over: below it there is only the breath before and after a line. */
export const VO_TOLERANZ = 0.25;

/** What FFmpeg says about one file; zeros and empty texts where it says nothing. */
export type ProbeResult = {
  /** The picture's size as it is shown: phones store an upright clip lying on its side. */
  w: number;
  h: number;
  dur: number;
  hasVideo: boolean;
  hasAudio: boolean;
  vcodec: string;
  acodec: string;
};

/** One shot as it was measured. Paths are as stored on the shot, times in seconds. */
export type MediaRow = {
  code?: string;
  id?: string;
  shotDur?: number;
  /** What the film needs of it for its line and its cut, however short the shot was planned. */
  filmSec?: number;
  videoRel?: string;
  videoFehlt?: boolean;
  videoProbe?: ProbeResult | null;
  voRel?: string;
  voFehlt?: boolean;
  voProbe?: ProbeResult | null;
  voText?: string;
  /** The recording speaks an earlier wording of the line. */
  voStale?: boolean;
  /** What the cut plans for the line, from its text alone. */
  voPlanSec?: number;
  /** The ordered picture height, where it is known. */
  bestellt?: { h?: number } | null;
};

export type MediaSummary = {
  geprueft: number;
  mitClip: number;
  mitStimme: number;
  hoch: number;
  warn: number;
  info: number;
};

export type MediaReportResult = { rows: MediaRow[]; findings: CheckFinding[]; summary: MediaSummary };

/** Reads what FFmpeg prints about its only input. */
export function parseProbe(text: string | null | undefined): ProbeResult {
  const report = text ?? '';
  const [, hours, minutes, seconds] = /Duration:\s*(\d+):(\d+):(\d+(?:\.\d+)?)/.exec(report) ?? [];
  const codec = (kind: string): string => new RegExp(`Stream #.*?${kind}:[ \\t]*([\\w.-]+)`).exec(report)?.[1] ?? '';
  // Two digits at least: a codec tag such as 0x31637661 stands before the size.
  const [, width, height] = /Video:.*?[ \t](\d{2,5})x(\d{2,5})/.exec(report) ?? [];
  const stored = [Number(width ?? 0), Number(height ?? 0)] as const;
  const [w, h] = /rotation of -?(90|270)\b/.test(report) ? stored.toReversed() as [number, number] : stored;
  const vcodec = codec('Video');
  const acodec = codec('Audio');
  return {
    w,
    h,
    dur: seconds ? thousandths(Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)) : 0,
    hasVideo: vcodec !== '',
    hasAudio: acodec !== '',
    vcodec,
    acodec,
  };
}

const numberOrZero = (value: unknown): number => readNumber(value) || 0;

type Found = Pick<CheckFinding, 'level' | 'code' | 'text'>;

const found = (level: Found['level'], code: string, text: string): Found => ({ level, code, text });

const hasClip = (row?: MediaRow | null): boolean => Boolean(row?.videoRel && !row.videoFehlt);
const hasVoice = (row?: MediaRow | null): boolean => Boolean(row?.voRel && !row.voFehlt);

function checkClip(row: MediaRow): Found[] {
  if (!row.videoRel) return [];
  if (!hasClip(row)) {
    const text = `Der Shot verweist auf einen Clip, der nicht auf der Platte liegt (${row.videoRel}).`;
    return [found(HOCH, 'clip_weg', text)];
  }
  const clip = row.videoProbe;
  if (!clip) return [];
  if (!clip.hasVideo || clip.dur <= 0) {
    const text = 'Die Clipdatei liegt da, hat aber kein lesbares Bild — der Download ist abgebrochen.';
    return [found(HOCH, 'clip_kaputt', text)];
  }

  const findings: Found[] = [];
  if (!clip.hasAudio) {
    const text =
      'Der Clip hat gar keine Tonspur. Das ist richtig, wenn das Modell keinen Ton macht — falsch, wenn Ton bestellt ' +
      'war.';
    findings.push(found(INFO, 'clip_stumm', text));
  }
  const [planned, inFilm] = [numberOrZero(row.shotDur), numberOrZero(row.filmSec)];
  const needed = Math.max(planned, inFilm);
  if (needed > 0 && Math.abs(clip.dur - needed) > 0.5) {
    // Models make no clip as short as most shots: what is over is cut off, and nothing is wrong with it.
    const isLonger = clip.dur > needed;
    const text =
      `Der Clip ist ${clip.dur} s lang, der Shot ${inFilm > planned ? `braucht im Film ${inFilm} s` : `ist auf ${planned} s geplant`} — der Schnitt ` +
      `${isLonger ? 'schneidet ihn zurecht' : 'friert das Ende ein'}.`;
    findings.push(found(isLonger ? INFO : WARN, 'clip_laenge', text));
  }
  const ordered = numberOrZero(row.bestellt?.h);
  if (clip.h && clip.h < ordered) {
    findings.push(found(WARN, 'clip_kleiner', `Bestellt war ${ordered}p, geliefert wurden ${clip.h}p.`));
  }
  return findings;
}

function checkLength(row: MediaRow, recorded: number): Found[] {
  if (recorded <= 0) return [found(HOCH, 'vo_kaputt', 'Die Sprachdatei ist da, aber leer oder unlesbar.')];
  const planned = numberOrZero(row.voPlanSec);
  if (planned <= 0 || recorded <= planned + VO_TOLERANZ) return [];
  const text =
    `Die Aufnahme dauert ${recorded} s, der Schnitt plant aus dem Text nur ${planned} s ein (${hundredths(recorded - planned)} s zu wenig) — der Satz ` +
    `bricht im Film ab. Abhilfe: Zeile kürzen oder die Shotdauer von Hand auf mindestens ${Math.ceil(recorded + 0.5)} s setzen.`;
  return [found(HOCH, 'vo_zu_lang', text)];
}

function checkVoice(row: MediaRow): Found[] {
  if (!row.voText?.trim()) return [];
  if (!hasVoice(row)) {
    return [found(WARN, 'vo_fehlt', 'Der Shot hat eine gesprochene Zeile, aber keine Aufnahme auf der Platte.')];
  }
  if (!row.voProbe) return [];
  const findings = checkLength(row, row.voProbe.dur);
  if (row.voStale) {
    const text =
      'Die Aufnahme sagt andere Worte als die Zeile, oder mit einer Stimme, die ihr Sprecher nicht mehr hat. Neu sprechen lassen.';
    findings.push(found(HOCH, 'vo_veraltet', text));
  }
  return findings;
}

export const checkRow = (row: MediaRow | null | undefined): CheckFinding[] =>
  row ? [...checkClip(row), ...checkVoice(row)].map((finding) => ({ ...finding, shot: row.code || '?' })) : [];

export function buildReport(given: MediaRow[] | null | undefined): MediaReportResult {
  const rows = listOrEmpty(given);
  const findings = rows.flatMap(checkRow);
  return {
    rows,
    findings,
    summary: {
      geprueft: rows.length,
      mitClip: rows.filter(hasClip).length,
      mitStimme: rows.filter(hasVoice).length,
      hoch: countLevel(findings, HOCH),
      warn: countLevel(findings, WARN),
      info: countLevel(findings, INFO),
    },
  };
}

/** The sentence the assistant is to act on. */
export function reportHint(report: Pick<MediaReportResult, 'summary'> | null | undefined): string {
  const { geprueft = 0, hoch = 0, warn = 0 } = report?.summary ?? {};
  if (!geprueft) return 'Nichts zu prüfen — die Shots haben weder Clip noch Aufnahme.';
  if (hoch) {
    return (
      `Es gibt ${hoch} schwere Befund(e). Nenne dem Nutzer JEDEN davon einzeln mit Shotcode und Grund, bevor du ` +
      'irgendetwas anderes tust. Melde niemals „fertig", solange ein Befund der Stufe hoch offen ist.'
    );
  }
  if (warn) {
    return `Es gibt ${warn} Warnung(en). Nenne sie dem Nutzer und schlage je eine konkrete Abhilfe vor.`;
  }
  return (
    'Clip und Ton sind messbar in Ordnung: Länge, Bildspur, Tonspur geprüft. Das sagt nichts über den INHALT — ' +
    'dafür ansehen.'
  );
}
