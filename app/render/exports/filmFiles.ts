/*
 * Answers two requests that hand over the whole film, as JSON or as XML for editing programs. Both
 * take the folder of the open film, load the project from it, ask for a path and write the file in
 * one go. Every reason to stop returns a refusal before that write, so a cancelled dialog leaves
 * the disk untouched.
 */
import { join } from 'node:path';
import { filmFolder } from '../../session.ts';
import type { Handlers } from '../../bridge/requests/index.ts';
import { answering, CANCELLED, refuse } from '../../core/answers.ts';
import { allowedInNames, dayStamp, exportName } from '../../core/fileNames.ts';
import { textOrEmpty } from '../../core/values.ts';
import { atomicWrite } from '../../files/atomicWrite.ts';
import { inSlices } from '../../project/projectFile/inSlices.ts';
import { loadProject } from '../../project/projectFile/index.ts';
import { storedForm } from '../../project/projectFile/storedForm.ts';
import type { Studio } from '../../studio.ts';
import { editingXml } from './editingXml.ts';

const NO_PROJECT = 'No project';

/** The film as it is on disk, in the forms other programs read. */
export const filmFileHandlers = ({ session, platform: { dialogs } }: Studio): Handlers<'exportJSON' | 'exportXML'> => ({
  exportJSON: (options) =>
    answering(async () => {
      const folder = filmFolder(session);
      if (!folder) return refuse(NO_PROJECT);
      const project = await loadProject(folder);
      // An empty stamp also drops the underscore before it. Café & Co with 2026-12-21 is suggested
      // as Café_Co_2026-12-21.json.
      const stamp = textOrEmpty(options?.stamp);
      const name = exportName(project.name || 'project') + (stamp && `_${stamp}`);
      const path = await dialogs.saveFile({
        title: 'Export project as JSON',
        suggested: join(folder, `${allowedInNames(name)}.json`),
        kinds: [{ name: 'JSON', extensions: ['json'] }],
      });
      if (!path) return refuse(CANCELLED);
      await atomicWrite(path, await inSlices(storedForm(project)));
      return { ok: true, path };
    }),

  exportXML: (options) =>
    answering(async () => {
      const folder = filmFolder(session);
      if (!folder) return refuse(NO_PROJECT);
      const project = await loadProject(folder);
      // Made before the dialog opens, so that a film without pictures is refused without first
      // asking for a name.
      const timeline = editingXml(project, folder, options ?? {});
      if (!timeline) return refuse('No shots with images to export');
      // The text goes into the file; the counts of shots and audio tracks go back with the answer.
      const { text, ...counts } = timeline;
      const path = await dialogs.saveFile({
        title: 'Export Final Cut Pro XML',
        suggested: join(folder, `${allowedInNames(project.name || 'Storyboard')}_${dayStamp()}.xml`),
        kinds: [{ name: 'Final Cut Pro XML', extensions: ['xml'] }],
      });
      if (!path) return refuse(CANCELLED);
      await atomicWrite(path, text);
      return { ok: true, path, ...counts };
    }),
});
