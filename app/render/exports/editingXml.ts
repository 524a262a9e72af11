import { html as xml, type Markup } from '../../core/escape.ts';
import { forwardSlashes, isAbsolutePath, lastPathPart } from '../../core/fileNames.ts';
import { readNumber } from '../../core/values.ts';
import { USUAL_SECONDS } from '../../core/lengths.ts';
import { FRAME_SIZES } from '../../film/shape.ts';
import { boardShots } from '../../project/boardOrder.ts';
import type { Project, Shot } from '../../project/records.ts';
import { layOut } from '../film/layout.ts';

/** The board as a timeline in the interchange format of editing programs, XMEML 5: a clip for each still. */

/** Names go without these signs, since not every program reads them back. */
const plain = (name: string): string => name.replace(/[<>&"']/g, '_');

/** The format knows whole rates, and those of NTSC: a thousandth slower than the whole one above them. */
function rateOf(wanted: unknown): { fps: number; rate: Markup } {
  const given = readNumber(wanted);
  const asked = given > 0 ? given : 24;
  const timebase = Math.max(1, Math.round(asked));
  const isNtsc = !Number.isInteger(asked);
  return {
    fps: isNtsc ? (timebase * 1000) / 1001 : timebase,
    rate: xml`<rate><timebase>${timebase}</timebase><ntsc>${isNtsc ? 'TRUE' : 'FALSE'}</ntsc></rate>`,
  };
}

/** Signs that mean something else in an address would lead editing programs to another file; all others stay readable. */
function fileUrl(folder: string, path: string): string {
  const whole = forwardSlashes(isAbsolutePath(path) ? path : `${folder}/${forwardSlashes(path)}`);
  return `file://localhost${/^[a-z]:/i.test(whole) ? '/' : ''}${whole.replace(/[%?#]/g, encodeURIComponent)}`;
}

type Placed = { shot: Shot; number: number; start: number; frames: number };

/** As films place them, or a long one would run away from them. */
const placeShots = (shots: readonly Shot[], fps: number): Placed[] =>
  layOut(shots.map((shot) => ({ shot, duration: shot.duration || USUAL_SECONDS })), fps)
    .map(({ picture: { shot }, at, frames }, index) => ({ shot, number: index + 1, start: at, frames }));

export type EditingXml = { text: string; shotsExported: number; audioTracks: number };

/** Null when no shot has a still. */
export function editingXml(project: Project, folder: string, wanted: { fps?: unknown; aspect?: unknown }): EditingXml | null {
  const { fps, rate } = rateOf(wanted.fps);
  const placed = placeShots(boardShots(project).filter(({ src }) => src), fps);
  const last = placed.at(-1);
  if (!last) return null;
  const withSound = placed.filter(({ shot }) => shot.audio);
  const [width, height] = FRAME_SIZES[String(wanted.aspect)] ?? FRAME_SIZES['169']!;
  const size = xml`<width>${width}</width><height>${height}</height>`;
  const name = plain(project.name || 'Storyboard');

  const clipName = ({ shot, number }: Placed): string => plain(shot.code || `Shot ${number}`);
  const times = ({ start, frames }: Placed): Markup => xml`
          <duration>${frames}</duration>
          ${rate}
          <start>${start}</start>
          <end>${start + frames}</end>
          <in>0</in>
          <out>${frames}</out>`;
  const file = (id: string, path: string, { frames }: Placed, media: Markup): Markup => xml`
          <file id="${id}">
            <name>${plain(lastPathPart(path))}</name>
            <pathurl>${fileUrl(folder, path)}</pathurl>
            ${rate}
            <duration>${frames}</duration>
            <media>${media}</media>
          </file>`;

  const still = (place: Placed): Markup => xml`
        <clipitem id="clipitem-${place.number}">
          <name>${clipName(place)}</name>${times(place)}${file(
            `file-${place.number}`, place.shot.src, place,
            xml`<video><samplecharacteristics>${size}</samplecharacteristics></video>`,
          )}
        </clipitem>`;
  const sound = (place: Placed): Markup => xml`
        <clipitem id="audio-${place.number}">
          <name>${clipName(place)} (audio)</name>${times(place)}${file(
            `audiofile-${place.number}`, place.shot.audio, place,
            xml`<audio><samplecharacteristics><depth>16</depth><samplerate>48000</samplerate></samplecharacteristics></audio>`,
          )}
          <sourcetrack><mediatype>audio</mediatype><trackindex>1</trackindex></sourcetrack>
        </clipitem>`;

  const document = xml`<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE xmeml>
<xmeml version="5">
  <sequence id="${name}-seq">
    <name>${name}</name>
    <duration>${last.start + last.frames}</duration>
    ${rate}
    <media>
      <video>
        <format>
          <samplecharacteristics>${size}<pixelaspectratio>square</pixelaspectratio>${rate}</samplecharacteristics>
        </format>
        <track>${placed.map(still)}
        </track>
      </video>${withSound.length > 0 && xml`
      <audio>
        <track>${withSound.map(sound)}
        </track>
      </audio>`}
    </media>
    <timecode>
      ${rate}
      <string>00:00:00:00</string>
      <frame>0</frame>
      <displayformat>NDF</displayformat>
    </timecode>
  </sequence>
</xmeml>
`;
  // A single sign that XML doesn't know, such as a pasted control character, would spoil all of it.
  const text = document.toString().replace(/[^\t\n\r\u0020-\uD7FF\uE000-\uFFFD\u{10000}-\u{10FFFF}]/gu, '');
  return { text, shotsExported: placed.length, audioTracks: withSound.length };
}
