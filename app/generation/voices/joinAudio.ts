import { readFile, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { messageOf } from '../../core/answers.ts';
import { inTemporaryFolder } from '../../files/temporaryFolder.ts';
import { runFfmpeg } from '../../render/ffmpeg/run.ts';

/** Seconds of silence between two speakers. */
const GAP = 0.35;

async function joined(parts: readonly Buffer[], ffmpeg: string, cwd: string): Promise<Buffer> {
  const files = parts.map((_, index) => `p${index}.mp3`);
  await Promise.all(parts.map((part, index) => writeFile(join(cwd, files[index]!), part)));
  const chains = files.map((_, index) => {
    const pause = index < files.length - 1 ? `,apad=pad_dur=${GAP}` : '';
    return `[${index}:a]aformat=sample_rates=44100:channel_layouts=mono${pause}[a${index}]`;
  });
  const graph = `${chains.join(';')};${files.map((_, index) => `[a${index}]`).join('')}concat=n=${files.length}:v=0:a=1[out]`;
  const inputs = files.flatMap((file) => ['-i', file]);
  const args = ['-y', ...inputs, '-filter_complex', graph, '-map', '[out]', '-c:a', 'libmp3lame', '-b:a', '128k', 'out.mp3'];
  // The lines are paid for: whatever is stopped meanwhile must not cost them their pauses.
  await runFfmpeg(ffmpeg, args, { cwd, timeoutMs: 120_000 });
  return readFile(join(cwd, 'out.mp3'));
}

/** One recording from the lines of a dialogue. Without FFmpeg they follow each other without a pause. */
export async function joinAudio(parts: readonly Buffer[], ffmpeg: string | null): Promise<Buffer> {
  if (parts.length === 1) return parts[0]!;
  const backToBack = Buffer.concat(parts);
  if (!ffmpeg) return backToBack;
  try {
    const bytes = await inTemporaryFolder(tmpdir(), 'zemro-dlg-', (folder) => joined(parts, ffmpeg, folder));
    return bytes.length ? bytes : backToBack;
  } catch (error) {
    console.warn(`[voices] ${messageOf(error)}`);
    return backToBack;
  }
}
