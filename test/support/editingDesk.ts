import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TestContext } from 'node:test';
import { boardShots } from '../../app/project/boardOrder.ts';
import { PROJECT_FILE, type Project } from '../../app/project/records.ts';
import type { Clip, Edit } from '../../app/src/js/board/timeline/model/clips.ts';
import { bigFilm } from './bigFilm.ts';
import { boardHands } from './hands.ts';
import { clip, picture, sound } from './media.ts';
import { until } from './openBoard.ts';
import { startApp, type StartOptions } from './startApp.ts';

const STILLS = 5;

/**
 * A film with small real media: every third shot is a clip of two seconds, the others are stills of their own colours. Its
 * folder has a name that is spelled otherwise in an address.
 */
export async function filmWithMedia(shots: number, prepare?: (film: Project) => void): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'zemro Köln & Süd '));
  const film = bigFilm({ shots, history: 0, timeline: false });
  film.workspace.aspect = '169';
  await mkdir(join(folder, 'media'));
  const stills = Array.from({ length: STILLS }, (_, i) => picture(i).then((bytes) => writeFile(join(folder, `media/${i}.jpg`), bytes)));
  await Promise.all([...stills, writeFile(join(folder, 'media/clip.mp4'), await clip()), writeFile(join(folder, 'media/voice.mp3'), await sound(1))]);
  for (const [i, shot] of boardShots(film).entries()) {
    Object.assign(shot, { src: `media/${i % STILLS}.jpg`, video: i % 3 ? '' : 'media/clip.mp4', voAudio: shot.vo && 'media/voice.mp3' });
  }
  prepare?.(film);
  await writeFile(join(folder, PROJECT_FILE), JSON.stringify(film));
  return folder;
}

/** The application with the editing timeline of a film open, and hands that work on it. */
export async function openDesk(t: TestContext, project: string, { layers = 1, ...options }: StartOptions & { layers?: number } = {}) {
  const app = await startApp({ user: true, project, ...options });
  t.after(async () => {
    await app.dispose();
    await rm(project, { recursive: true, force: true });
  });
  const click = (selector: string): Promise<void> => app.page.locator(selector).click();
  /** Also after a restart, which brings another page. */
  async function open(): Promise<void> {
    const { page } = app;
    await page.setViewport({ width: 1440, height: 900 });
    await page.waitForSelector('.card');
    await click('#app-header [data-click=openTimeline]');
    if (layers > 1) await click('[data-click=tlTakeLayers]');
    await page.waitForSelector('#tl-overlay:not([hidden]) .tl-clip');
  }
  await open();

  /** Closes the studio and comes back to the same film another time. */
  async function comeBack(): Promise<void> {
    await app.restart();
    await app.api('login', 'Owner', 'long enough');
    const [link] = await app.api('listProjects');
    await app.api('openProject', link!.id, { stay: true });
    await app.go('storyboard');
    await open();
  }

  /** As it lies on the desk, whether or not anything of it was changed and stored. */
  const timeline = (): Promise<Edit> => boardHands(app.page, ({ editNow }) => editNow());
  /** Where something lies once a change of the zoom is laid out, which takes a frame. */
  const boxOf = (selector: string): Promise<{ left: number; top: number; right: number; bottom: number }> =>
    app.page.$eval(selector, async (element) => {
      await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
      const { left, top, right, bottom } = element.getBoundingClientRect();
      return { left, top, right, bottom };
    });
  /** The clips of a track, in time. */
  async function track(number = 0): Promise<Clip[]> {
    const { clips } = await timeline();
    return clips.filter(({ track }) => track === number).sort((a, b) => a.startTime - b.startTime);
  }
  return {
    app, click, comeBack, timeline,
    track,
    /** A key, or one with Control held: "Ctrl+z". */
    async press(chord: string): Promise<void> {
      const [, control, key] = /^(Ctrl\+)?(.+)$/.exec(chord) as unknown as [string, string | undefined, 'KeyA'];
      if (control) await app.page.keyboard.down('Control');
      await app.page.keyboard.press(key);
      if (control) await app.page.keyboard.up('Control');
    },
    /** From the menus of the desk. */
    async choose(menu: string, operation: string): Promise<void> {
      await click(`[data-a0="s:tl-menu-${menu}"]`);
      await click(`#tl-menu-${menu} [data-click=${operation}]`);
    },
    boxOf,
    async drag(selector: string, by: { x?: number; y?: number }, at: 'start' | 'middle' | 'end' = 'middle'): Promise<void> {
      const { left, top, right, bottom } = await boxOf(selector);
      const x = at === 'start' ? left + 3 : at === 'end' ? right - 3 : (left + right) / 2;
      const y = (top + bottom) / 2;
      await app.page.mouse.move(x, y);
      await app.page.mouse.down();
      await app.page.mouse.move(x + (by.x ?? 0) / 2, y + (by.y ?? 0) / 2);
      await app.page.mouse.move(x + (by.x ?? 0), y + (by.y ?? 0), { steps: 3 });
      await app.page.mouse.up();
    },
    /** How many pixels a second takes. */
    async second(): Promise<number> {
      // What is far out of sight is not drawn, and after a change of the zoom nothing is for a moment.
      let clips: Clip[] = [];
      await until('clips are drawn', async () => {
        const drawn = await app.page.$$eval('.tl-lane > [data-id]', (blocks) => blocks.map((block) => (block as HTMLElement).dataset.id));
        clips = (await track()).filter(({ id }) => drawn.includes(id));
        return clips.length > 1;
      });
      const [first, last] = [clips[0]!, clips.at(-1)!];
      const leftOf = async ({ id }: Clip): Promise<number> => (await boxOf(`.tl-lane [data-id="${id}"]`)).left;
      return ((await leftOf(last)) - (await leftOf(first))) / (last.startTime - first.startTime);
    },
    notice: app.tells,
  };
}
