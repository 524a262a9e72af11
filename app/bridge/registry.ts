/*
 * Gathers the handlers of all parts of the program into one object and answers a page's request by
 * looking its name up there. The Handlers type demands an entry for each request in the table, so
 * leaving out a group whose names nothing else supplies stops compilation. Two groups giving the
 * same name would not: in an object spread the later one silently wins. A call then passes through
 * a name check and, except for the assistant and the outside-agent server, through askedByPage.
 */
import { accountHandlers } from '../accounts/accountHandlers.ts';
import { administrationHandlers } from '../accounts/administrationHandlers.ts';
import { passwordResetHandlers } from '../accounts/passwordReset.ts';
import { agentHandlers } from '../agent/host/index.ts';
import { craftHandlers } from '../ai/craftHandlers.ts';
import { filmTextHandlers } from '../ai/filmTextHandlers.ts';
import { shotTextHandlers } from '../ai/shotTextHandlers.ts';
import { storyboardHandlers } from '../ai/storyboardHandlers.ts';
import { catalogueHandlers } from '../film/catalogueHandlers.ts';
import { clipHandlers } from '../generation/clipHandlers.ts';
import { coverageHandlers } from '../generation/coverage/index.ts';
import { pictureOrders } from '../generation/pictureOrders.ts';
import { stillBatchHandlers } from '../generation/stillBatch.ts';
import { bibleHandlers } from '../generation/cast/bibleHandlers.ts';
import { castHandlers } from '../generation/cast/castHandlers.ts';
import { gradingHandlers } from '../generation/grading/index.ts';
import { sheetHandlers } from '../generation/sheets/sheetHandlers.ts';
import { stillHandlers } from '../generation/stillHandlers.ts';
import { versionHandlers } from '../generation/versionHandlers.ts';
import { compositeHandlers } from '../generation/videoTools/composite.ts';
import { matteHandlers } from '../generation/videoTools/matte.ts';
import { mergeHandlers } from '../generation/videoTools/merge.ts';
import { splitHandlers } from '../generation/videoTools/split.ts';
import { videoToolHandlers } from '../generation/videoTools/index.ts';
import { lineHandlers } from '../generation/voices/lineHandlers.ts';
import { voiceHandlers } from '../generation/voices/voiceHandlers.ts';
import { mediaHandlers } from '../intake/media/mediaHandlers.ts';
import { modelHandlers } from '../intake/models/modelHandlers.ts';
import { sceneHandlers } from '../intake/models/scenes3D.ts';
import { scriptPickHandlers } from '../intake/script/pickScript.ts';
import { soundHandlers } from '../intake/sounds.ts';
import { storyboardPdfHandlers } from '../intake/storyboardPdf/handlers.ts';
import { libraryHandlers } from '../library/libraryHandlers.ts';
import { storageHandlers } from '../library/storageHandlers.ts';
import { createMcpControl, type McpControl } from '../mcp/control.ts';
import { askedByPage } from '../project/outsideSaves.ts';
import { openHandlers } from '../project/openHandlers.ts';
import { underWayHandlers } from '../project/underWay.ts';
import { sharingHandlers } from '../project/sharingHandlers.ts';
import { animaticHandlers } from '../render/exports/animatic.ts';
import { boardPdfHandlers } from '../render/exports/boardPdf.ts';
import { filmFileHandlers } from '../render/exports/filmFiles.ts';
import { shotFileHandlers } from '../render/exports/shotFiles.ts';
import { probeMedia } from '../render/ffmpeg/probes.ts';
import { findLut } from '../render/luts.ts';
import { renderHandlers } from '../render/renderHandlers.ts';
import { modelListHandlers } from '../settings/modelLists.ts';
import { presetHandlers } from '../settings/presetHandlers.ts';
import { settingsHandlers } from '../settings/settingsHandlers.ts';
import { shellHandlers } from '../shell/handlers.ts';
import { updateHandlers } from '../shell/updateCheck.ts';
import type { Studio } from '../studio.ts';
import { REQUESTS, type Handlers, type Member } from './requests/index.ts';

/** Who answers each request. */
export const allHandlers = (studio: Studio, mcp = createMcpControl(studio)): Handlers => ({
  ...shellHandlers(studio),
  ...updateHandlers(studio),
  ...accountHandlers(studio),
  ...administrationHandlers(studio),
  ...passwordResetHandlers(studio),
  ...settingsHandlers(studio),
  ...mcp.handlers,
  ...modelListHandlers(studio),
  ...presetHandlers(studio),
  ...catalogueHandlers,
  ...openHandlers(studio),
  ...underWayHandlers(studio),
  ...libraryHandlers(studio),
  ...storageHandlers(studio),
  ...sharingHandlers(studio, (film, name) => findLut(studio, film, name)),
  ...mediaHandlers(studio),
  ...soundHandlers(studio, async (path) => (studio.ffmpeg ? (await probeMedia(studio.ffmpeg, path)).dur : 0)),
  ...modelHandlers(studio),
  ...sceneHandlers(studio),
  ...scriptPickHandlers(studio),
  ...storyboardHandlers(studio),
  ...storyboardPdfHandlers(studio),
  ...shotTextHandlers(studio),
  ...craftHandlers(studio),
  ...filmTextHandlers(studio),
  ...stillHandlers(studio),
  ...bibleHandlers(studio),
  ...castHandlers(studio),
  ...sheetHandlers(studio),
  ...voiceHandlers(studio),
  ...lineHandlers(studio),
  ...renderHandlers(studio),
  ...shotFileHandlers(studio),
  ...filmFileHandlers(studio),
  ...boardPdfHandlers(studio),
  ...animaticHandlers(studio),
  ...stillBatchHandlers(studio),
  ...clipHandlers(studio),
  ...pictureOrders(studio),
  ...versionHandlers(studio),
  ...videoToolHandlers(studio),
  ...splitHandlers(studio),
  ...compositeHandlers(studio),
  ...matteHandlers(studio),
  ...mergeHandlers(studio),
  ...coverageHandlers(studio),
  ...gradingHandlers(studio),
  ...agentHandlers(studio),
});

/**
 * Looks at the table's own keys, so inherited names such as 'constructor' or 'toString' are not
 * taken for requests. It also narrows the string to Member, which the lookup in handlers needs.
 */
const isMember = (name: string): name is Member => Object.hasOwn(REQUESTS, name);

/** What pages merely set going: the assistant, and the server for outside agents, write films on their own. */
const WRITES_UNASKED = /^(agent|mcp)[A-Z]/;

/** Answers requests by name, as they come from a page. */
export function createRegistry(studio: Studio, mcp?: McpControl): (member: string, args: unknown[]) => unknown {
  // Built once and shared by all calls, so whatever state the handlers keep lasts as long as the
  // registry. If mcp is undefined, the default parameter of allHandlers creates a control of its
  // own; a caller that needs the same control has to pass it in.
  const handlers = allHandlers(studio, mcp);
  return (member, args) => {
    // Thrown at once, not returned as a refusal or a rejected promise, so the caller has to expect
    // an exception from the call itself.
    if (!isMember(member)) throw new Error(`There is no request ${member}.`);
    // The cast gives up the argument types: args come from a page as unknown and are spread as
    // they are. The table's types bind at compile time only, so a handler that depends on the form
    // of an argument has to check it at run time.
    const answer = (): unknown => (handlers[member] as (...args: unknown[]) => unknown)(...args);
    // Taken before the handler starts. Read any later, it could already be the next page, and the
    // comparison below would then hold for a page that never asked.
    const page = studio.page();
    // For agentSend or mcpSetEnabled the handler runs directly. For the others, saveProject among
    // them, askedByPage gets the handler and a test to call when it needs to know whether the
    // asking page is still there. The test calls studio.page() anew each time; passing a ready
    // boolean would freeze the answer at the start.
    return WRITES_UNASKED.test(member) ? answer() : askedByPage(() => studio.page() === page, answer);
  };
}
