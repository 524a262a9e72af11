/*
 * Keeps one table of the requests a page can make and derives from it the types for both ends. An
 * entry joins the member's name, the channel as a string and, in the type alone, the signature of
 * the call. CallOf reads that signature back; Handler and Handlers turn it into what the main
 * process must supply, and RequestApi into what a page may call. Changing a signature in the table
 * therefore changes both ends at once, and the compiler points to the handlers and callers that no
 * longer fit.
 */
import type { Answer, Refusal } from '../core/answers.ts';
import type { Dict } from '../core/values.ts';
import type { NewAccount, ResetReply, Session, SignedInUser, SignIn, User } from '../accounts/types.ts';
import type { CrashLog, UpdateCheck } from '../shell/types.ts';
import type { KeyTest } from '../providers/types.ts';
import type { Project } from '../project/records.ts';
import type {
  BackupEntry, CollectedProject, CollectOptions, LinkedProject, NewProject, OpenOptions, Opening, OpenProject,
  PdfImageOptions, ProjectCard, ProjectMeta, RenamedProject, Saving, ScanResult, StorageChoice, StoragePaths,
  TemplateSummary,
} from '../project/types.ts';
import type { CopiedMedia } from '../render/types.ts';
import type { CustomShotType, McpStatus, SavedKey, SettingsSnapshot } from '../settings/types.ts';
import type {
  ImportedModels, ImportedPack, Lib3dItem, NewMoodBoardItems, PickedMedia, PickedScript, SavedImage, SavedModelThumb,
  SavedScene, SavedSound, ThumbWish,
} from '../intake/types.ts';
import type { CutTemplateChoice } from '../film/cutTemplates.ts';
import type { DirectorPreset, DirectorPresetDraft } from '../film/presetTypes.ts';
import type { StyleLook } from '../film/promptStyles.ts';

/**
 * Every request a page can make: the member of `api`, its channel, its arguments and its answer.
 * The pages' `api` and the main process's registry of handlers both come from this table.
 */
declare const CALL: unique symbol;
/**
 * A string at run time that carries the type of its call for the compiler. Call has to appear
 * somewhere in the type, or CallOf would have nothing to infer it from. The property is optional
 * because no such property exists on the string: that lets request return a plain string without a
 * cast. CALL is merely declared, so it has no value and must not be read by running code, and as
 * it is not exported, other modules cannot name the property.
 */
export type Channel<Call> = string & { readonly [CALL]?: Call };

/**
 * Returns the channel untouched; its purpose is to attach the signature. The signature must be
 * written out at each use, since the argument is a mere string and gives no hint of it. Left out,
 * Call would fall back to its constraint, whose parameters are of type never, and the member could
 * hardly be called. The constraint uses never[] because parameters are compared in reverse: never
 * fits a string or a number, so signatures with parameters of such types are accepted, which
 * unknown[] would not allow under strict function types.
 */
const request = <Call extends (...args: never[]) => unknown>(channel: string): Channel<Call> => channel;

/** The form of requests whose owners give no closer one. */
type Ask = (options?: Dict) => Answer<Dict>;

/**
 * To add a request, add a line here and a handler for it; without the handler the registry no
 * longer compiles. The key is what pages call and what createRegistry looks up. The channel need
 * not resemble it: compositeRender goes by 'video:composite'. A channel has the type Channel and
 * not that of its literal text, so the compiler will not notice one used twice. Answers are
 * written without Promise, as the derived types add it. Members typed with Ask promise no more
 * than a Dict, so their callers get no help with the names of fields.
 */
export const REQUESTS = Object.freeze({
  // Accounts and users
  isFirstRun: request<() => boolean>('auth:isFirstRun'),
  canSelfRegister: request<() => boolean>('auth:canSelfRegister'),
  setupAdmin: request<(username: string, password: string, email: string) => Answer<{ id: number; user: SignedInUser }>>('auth:setupAdmin'),
  register: request<(username: string, password: string, email: string) => SignIn>('auth:register'),
  login: request<(username: string, password: string, remember?: boolean) => SignIn>('auth:login'),
  logout: request<() => Answer>('auth:logout'),
  getSession: request<() => Session | null>('auth:session'),
  getSavedCreds: request<() => { username: string; hasSaved: true } | null>('auth:savedCredentials'),
  loginWithSaved: request<() => SignIn>('auth:loginWithSaved'),
  forgotPassword: request<(email: string) => ResetReply>('auth:forgotPassword'),
  changeOwnPassword: request<(password: string) => Answer>('auth:changeOwnPassword'),
  getUsers: request<() => User[]>('users:get'),
  createUser: request<(account: NewAccount) => Answer<{ id: number }>>('users:create'),
  deleteUser: request<(id: number) => Answer>('users:delete'),
  changePassword: request<(id: number, password: string) => Answer>('users:changePw'),
  setEmail: request<(id: number, email: string) => Answer>('users:setEmail'),
  signOutAndForget: request<() => Answer>('admin:signOutAndForget'),
  clearApiKeys: request<() => Answer>('admin:clearApiKeys'),
  fullReset: request<() => Answer>('admin:fullReset'),

  // Shell, navigation, crash logs, updates
  navigate: request<(page: string) => Refusal | undefined>('nav:go'),
  getAppVersion: request<() => string>('app:getVersion'),
  refocus: request<() => boolean>('ui:refocus'),
  openExternal: request<(url: string) => Answer>('shell:openExternal'),
  openProjectFolder: request<() => Answer>('shell:openProjectFolder'),
  listCrashLogs: request<() => CrashLog[]>('crash:listLogs'),
  openCrashFolder: request<() => string>('crash:openFolder'),
  readCrashLog: request<(name: string) => Answer<{ content: string; path: string }>>('crash:readLog'),
  updateCheck: request<() => UpdateCheck>('update:check'),
  updateOpenDownload: request<(url?: string) => Answer>('update:openDownload'),

  // Settings and keys
  getSettings: request<() => SettingsSnapshot>('settings:get'),
  saveApiKey: request<(key: string) => SavedKey>('settings:saveApiKey'),
  saveOpenaiKey: request<(key: string) => SavedKey>('settings:saveOpenaiKey'),
  saveAtlasKey: request<(key: string) => SavedKey>('settings:saveAtlasKey'),
  setDefault: request<(key: string, value: string | number | boolean) => Answer>('settings:setDefault'),
  getCustomShotTypes: request<() => CustomShotType[]>('settings:getCustomShotTypes'),
  setCustomShotTypes: request<(list: CustomShotType[]) => Answer<{ list: CustomShotType[] }>>('settings:setCustomShotTypes'),
  testApiKey: request<() => KeyTest>('settings:testApiKey'),
  testOpenaiKey: request<() => KeyTest>('settings:testOpenaiKey'),
  testAtlasKey: request<() => KeyTest>('settings:testAtlasKey'),
  saveProviderKey: request<(provider: string, key: string) => SavedKey>('settings:saveProviderKey'),
  testProviderKey: request<(provider: string) => KeyTest>('settings:testProviderKey'),
  testProviderKeyValue: request<(provider: string, key: string) => KeyTest>('settings:testProviderKeyValue'),
  mcpStatus: request<() => McpStatus>('settings:mcpStatus'),
  mcpSetEnabled: request<(on: boolean) => McpStatus>('settings:mcpSetEnabled'),
  mcpRotateToken: request<() => McpStatus>('settings:mcpRotateToken'),
  mcpConfig: request<(client: string) => string | Answer>('settings:mcpConfig'),

  // Project library, storage folders and the open project
  getStoragePaths: request<() => StoragePaths>('storage:getPaths'),
  pickStorageFolder: request<(current?: string) => string | null>('storage:pickFolder'),
  setDefaultProjectDir: request<(path: string) => StorageChoice>('storage:setDefaultProjectDir'),
  setLib3DDir: request<(path: string, migrate?: boolean) => StorageChoice>('storage:setLib3DDir'),
  listProjects: request<() => ProjectCard[]>('projects:list'),
  pickAndLink: request<() => Answer<LinkedProject>>('projects:pickAndLink'),
  createNewProject: request<(film: NewProject) => Answer<{ id: number; folderPath: string }>>('projects:createNew'),
  listProjectTemplates: request<() => TemplateSummary[]>('projects:listTemplates'),
  installSampleProject: request<() => Answer<{ id: number; folderPath: string }>>('projects:installSample'),
  openProject: request<(link: number, options?: OpenOptions) => Opening>('projects:open'),
  openProjectForce: request<(link: number, options?: OpenOptions) => Opening>('projects:openForce'),
  unlinkProject: request<(link: number) => Answer>('projects:unlink'),
  updateProjectMeta: request<(link: number, meta: ProjectMeta) => RenamedProject>('projects:updateMeta'),
  listDrives: request<() => string[]>('projects:listDrives'),
  scanDrives: request<(roots: string[], options?: { maxDepth?: number }) => Answer<ScanResult>>('projects:scanDrives'),
  linkExistingFolder: request<(folder: string) => Answer<LinkedProject>>('projects:linkExisting'),
  loadProject: request<() => OpenProject | { error: string }>('project:load'),
  /** A long film comes faster as the bytes of its JSON text. */
  saveProject: request<(project: (Project & { _folder?: string }) | Uint8Array, rev?: string) => Saving>('project:save'),
  listBackups: request<() => BackupEntry[]>('project:listBackups'),
  restoreBackup: request<(name: string) => Answer<{ data: OpenProject }>>('project:restoreBackup'),
  getProjectFolder: request<() => string | null>('file:getProjectFolder'),

  // Media intake, 3D library and scenes
  pickImage: request<() => PickedMedia | null>('file:pickImage'),
  pickImages: request<() => PickedMedia[]>('file:pickImages'),
  pickScript: request<() => PickedScript>('file:pickScript'),
  pickFolder: request<() => string[]>('file:pickFolder'),
  pickAudio: request<(shotId: string) => SavedSound | null>('file:pickAudio'),
  importAudio: request<(shotId: string, source: string) => SavedSound | null>('file:importAudio'),
  scanFolder: request<(folder: string, recursive?: boolean) => PickedMedia[]>('file:scanFolder'),
  pickMoodBoardImages: request<(options?: { paths?: string[] }) => NewMoodBoardItems>('moodboard:pickImages'),
  saveImageFromDataUrl: request<(dataUrl: string, baseName?: string, shotId?: string, subfolder?: string) => SavedImage>('image:saveFromDataUrl'),
  ensureThumbs: request<(items: ThumbWish[]) => Record<string, string>>('image:ensureThumbs'),
  list3DLib: request<() => Lib3dItem[]>('lib3d:list'),
  import3DLib: request<() => ImportedModels>('lib3d:import'),
  importPack3D: request<() => ImportedPack>('lib3d:importPack'),
  remove3DLib: request<(name: string) => Answer>('lib3d:remove'),
  save3DThumb: request<(name: string, dataUrl: string) => SavedModelThumb>('lib3d:saveThumb'),
  saveScene: request<(shotId: string, scene: unknown) => SavedScene>('scene:save'),
  loadScene: request<(shotId: string) => unknown>('scene:load'),

  // Director presets and AI writing
  listPrompts: request<() => DirectorPreset[]>('prompts:list'),
  getPrompt: request<(id: string) => DirectorPreset | null>('prompts:get'),
  savePrompt: request<(id: string | null, preset: DirectorPresetDraft) => Answer<{ id: string }>>('prompts:save'),
  deletePrompt: request<(id: string) => Answer>('prompts:delete'),
  generatePrompt: request<(style: string, model?: string) => Answer<Dict>>('prompts:generate'),
  suggestCameraType: request<(description: string) => Answer<Dict>>('ai:suggestCameraType'),
  refineShotDesc: request<Ask>('ai:refineShotDesc'),
  scriptBible: request<Ask>('ai:scriptBible'),
  describeShot: request<Ask>('ai:describeShot'),
  titleShots: request<Ask>('ai:titleShots'),
  videoPrompt: request<Ask>('ai:videoPrompt'),
  craftShotPrompt: request<(wish: { shotId: string; hint?: string }) => Answer<Dict>>('shot:craftPrompt'),
  placeInserts: request<(acts: unknown[]) => Answer<Dict>>('ai:placeInserts'),
  aiGenerateStoryboard: request<Ask>('ai:generateStoryboard'),
  aiApplyToProject: request<(storyboard: Dict, mode: string, script?: string) => Answer<Dict>>('ai:applyToProject'),
  aiCreateNewFromStoryboard: request<(storyboard: Dict, script?: string) => Answer<Dict>>('ai:createNewProjectFromStoryboard'),
  importStoryboardPdf: request<Ask>('storyboardPdf:import'),

  // Stills and clips
  listImageModels: request<Ask>('image:listModels'),
  generateImage: request<Ask>('image:generateForShot'),
  editImage: request<Ask>('image:editImage'),
  flipImage: request<Ask>('image:flip'),
  commitVariant: request<Ask>('image:commitVariant'),
  generateAsset: request<Ask>('image:generateAsset'),
  cancelImage: request<(shotId: string) => Answer<Dict>>('image:cancel'),
  generateBatch: request<Ask>('image:generateBatch'),
  cancelBatch: request<Ask>('image:cancelBatch'),
  listVideoModels: request<Ask>('video:listModels'),
  generateVideo: request<Ask>('video:generateForShot'),
  cancelVideo: request<(shotId: string) => Answer<Dict>>('video:cancel'),
  generateVideoBatch: request<Ask>('video:generateBatch'),
  cancelVideoBatch: request<Ask>('video:cancelBatch'),
  restoreVideoVersion: request<Ask>('video:restoreVersion'),
  pickVideo: request<Ask>('file:pickVideo'),
  extractFrame: request<Ask>('video:extractFrame'),
  splitClipToShots: request<Ask>('video:splitClipToShots'),
  compositePreview: request<Ask>('video:compositePreview'),
  compositeRender: request<Ask>('video:composite'),
  aiMatte: request<Ask>('video:aiMatte'),
  aiMerge: request<Ask>('video:aiMerge'),

  // Cast, sheets and grading
  listCharacters: request<Ask>('characters:list'),
  saveCharacter: request<(character: Dict) => Answer<Dict>>('characters:save'),
  deleteCharacter: request<(id: string) => Answer<Dict>>('characters:delete'),
  saveContextBible: request<(text: string) => Answer<Dict>>('context:saveBible'),
  pickCharacterRef: request<(id: string) => Answer<Dict>>('characters:pickReference'),
  pickCharSourceProject: request<Ask>('characters:pickSourceProject'),
  importCharsFromProject: request<Ask>('characters:importFromProject'),
  removeCharacterRef: request<(id: string, path: string) => Answer<Dict>>('characters:removeReference'),
  exportCharacterSheet: request<Ask>('characters:exportSheet'),
  generateCharacterSheet: request<Ask>('ai:generateCharacterSheet'),
  cancelCharacterSheet: request<Ask>('ai:cancelCharacterSheet'),
  generateCoverageAngles: request<Ask>('ai:generateCoverageAngles'),
  listLUTs: request<Ask>('luts:list'),
  importLUT: request<Ask>('luts:import'),
  previewLUT: request<Ask>('grade:previewLUT'),
  gradeAuto: request<Ask>('grade:auto'),
  gradeMatchReference: request<Ask>('grade:matchReference'),
  exportGradedImage: request<Ask>('shot:exportGradedImage'),

  // Exports
  collectProject: request<(options?: CollectOptions) => CollectedProject>('project:collectToFolder'),
  exportPDF: request<(html: string, options?: Dict) => Answer<Dict>>('project:exportPDF'),
  pdfPrepareImages: request<(paths: string[], options?: PdfImageOptions) => Record<string, string>>('pdf:prepareImages'),
  exportJSON: request<Ask>('project:exportJSON'),
  exportXML: request<Ask>('project:exportXML'),
  animaticBegin: request<Ask>('animatic:begin'),
  animaticFrame: request<(frame: Dict) => Answer<Dict>>('animatic:frame'),
  animaticFinish: request<Ask>('animatic:finish'),
  animaticCancel: request<Ask>('animatic:cancel'),
  exportShotImage: request<(shot: { src: string; shotCode: string }) => Answer<{ path: string }>>('shot:exportImage'),
  exportShotVideo: request<Ask>('shot:exportVideo'),
  exportShotsVideos: request<(items: { video: string; shotCode: string }[]) => Answer<CopiedMedia>>('shots:exportVideos'),
  exportShotsImages: request<(items: { image: string; shotCode: string }[]) => Answer<CopiedMedia>>('shots:exportImages'),

  // Cut, sound and voices
  assembleFinalCut: request<Ask>('project:assembleFinalCut'),
  assembleFromTimeline: request<Ask>('project:assembleFromTimeline'),
  cancelFinalCut: request<Ask>('project:cancelFinalCut'),
  listCutTemplates: request<() => Answer<{ templates: CutTemplateChoice[] }>>('cut:listTemplates'),
  listStyleLooks: request<() => Answer<{ looks: StyleLook[] }>>('styles:listLooks'),
  cutPlan: request<Ask>('cut:plan'),
  pickReferenceVideo: request<Ask>('file:pickReferenceVideo'),
  analyzeReferenceCut: request<(video: string) => Answer<Dict>>('cutlearn:analyzeReference'),
  listCutStyles: request<Ask>('cutlearn:listStyles'),
  deleteCutStyle: request<(id: string) => Answer<Dict>>('cutlearn:deleteStyle'),
  generateSubtitles: request<Ask>('subtitles:generate'),
  syncNarration: request<Ask>('script:syncNarration'),
  generateNarration: request<Ask>('audio:generateNarration'),
  generateLine: request<Ask>('audio:generateLine'),
  elevenlabsSaveKey: request<(key: string) => SavedKey>('elevenlabs:saveKey'),
  elevenlabsTestKey: request<() => KeyTest>('elevenlabs:testKey'),
  elevenlabsListVoices: request<Ask>('elevenlabs:listVoices'),
  estimateVO: request<Ask>('audio:estimateVO'),
  generateVoiceOvers: request<Ask>('audio:generateVoiceOvers'),
  generateBeatVO: request<Ask>('audio:generateBeatVO'),
  cancelVoiceOvers: request<Ask>('audio:cancelVoiceOvers'),

  // Assistant
  agentSend: request<(payload: Dict) => Answer<Dict>>('agent:send'),
  agentStop: request<Ask>('agent:stop'),
  agentReset: request<Ask>('agent:reset'),
  agentHistory: request<Ask>('agent:history'),
  agentConfirm: request<(answer: { reqId: string; approved: boolean }) => Answer<Dict>>('agent:confirm'),
  agentSpend: request<Ask>('agent:spend'),
  agentTranscribe: request<(recording: { buffer: ArrayBuffer; mime: string }) => Answer<Dict>>('agent:transcribe'),
  clipboardWrite: request<(text: string) => Answer<Dict>>('app:clipboardWrite'),
  clipboardRead: request<Ask>('app:clipboardRead'),
});

/**
 * The union of the table's keys, so it grows with the table and is never edited by hand. It exists
 * for the compiler alone: a name that arrives as a string at run time has to be tested against
 * REQUESTS itself, as the registry does.
 */
export type Member = keyof typeof REQUESTS;

/**
 * Takes the signature back out of a channel. For 'saveApiKey' the entry is a Channel of (key:
 * string) => SavedKey, so Call is inferred as that function; Parameters then gives [key: string]
 * and ReturnType gives SavedKey. The constraint on the inferred type is needed because both
 * helpers accept nothing but functions. The never branch is there because a conditional type must
 * have one: the entries are all made by request and match the first. An entry written as a bare
 * string would lose its signature, so keep using request.
 */
type CallOf<M extends Member> = (typeof REQUESTS)[M] extends Channel<infer Call extends (...args: never[]) => unknown> ? Call : never;

/** What answers a request: called with its arguments as the page passed them. */
export type Handler<M extends Member> = (
  ...args: Parameters<CallOf<M>>
) => ReturnType<CallOf<M>> | Promise<ReturnType<CallOf<M>>>;

/**
 * With no type argument this asks for a handler for every member, which is how the registry uses
 * it. A module that answers a few requests can name them, as in Handlers<'login' | 'logout'>, and
 * is then held to exactly those signatures. No key is optional, so a forgotten handler is a type
 * error. A surplus one that comes in through an object spread is not reported; it simply cannot be
 * reached through the registry, which admits the table's names alone.
 */
export type Handlers<M extends Member = Member> = { [Name in M]: Handler<Name> };

/**
 * The page's view of the same table. It differs from Handlers in one point: a handler may return
 * its answer directly or as a promise, while a page always gets a promise. getAppVersion shows it:
 * its handler may return a plain string, yet the page has to await a Promise<string>. Code that
 * forgets to await would test the promise, which is truthy even when isFirstRun answers false.
 */
export type RequestApi = {
  /**
   * Parameters keeps names and optional marks, so login may be called with two arguments or with
   * remember as a third. The promise is wrapped around the answer here, which is why an entry in
   * the table must not contain one itself. A refusal that is part of the answer type, such as the
   * one in Answer, arrives as an ordinary resolved value: the page has to look at ok, and catching
   * rejections does not replace that.
   */
  [Name in Member]: (...args: Parameters<CallOf<Name>>) => Promise<ReturnType<CallOf<Name>>>;
};
