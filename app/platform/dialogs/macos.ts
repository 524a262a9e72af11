/*
 * Turns a question into one command of the system's scripting additions, hands it to osascript as
 * JSON and reads JSON back. callFor picks the command and its options; the fixed script runs it
 * and prints a list of strings, which read parses. The question travels as an argument, so its
 * text never becomes part of the script's source.
 */
import { posix } from 'node:path';
import { isAnyFile, messageText, type DialogProgram, type Question } from './program.ts';

/** One of the system's scripting commands, with its text if it takes one. */
type Call = { command: string; text?: string; options: Record<string, unknown> };

function callFor(question: Question): Call {
  if (question.ask === 'message') {
    // The last button stands where the system puts the default.
    const buttons = question.buttons.filter((button) => button !== undefined).reverse();
    const as = question.kind === 'error' ? 'critical' : 'warning';
    // The default goes by caption, so reversing the list does not change it: ['Save', 'Discard']
    // is shown as ['Discard', 'Save'], with 'Save' still the default.
    const options = { message: messageText(question), as, buttons, defaultButton: question.buttons[0] };
    return { command: 'displayAlert', text: question.title, options };
  }
  if (question.ask === 'save') {
    const { dir, base } = posix.parse(question.suggested);
    // A bare name has an empty dir; as undefined it drops out of the JSON, and the script sets no
    // location.
    const options = { withPrompt: question.title, defaultName: base, defaultLocation: dir || undefined };
    return { command: 'chooseFileName', options };
  }
  const options = {
    withPrompt: question.title,
    defaultLocation: question.startIn,
    multipleSelectionsAllowed: question.several ?? false,
  };
  if (question.ask === 'folders') return { command: 'chooseFolder', options };
  const extensions = question.kinds?.flatMap((kind) => kind.extensions) ?? [];
  // Undefined likewise leaves the key out, so no type is ruled out. The Set drops extensions that
  // several kinds share.
  const ofType = extensions.length === 0 || isAnyFile(extensions) ? undefined : [...new Set(extensions)];
  return { command: 'chooseFile', options: { ...options, ofType } };
}

/**
 * The script answers this error number with an empty list and a normal exit, so read does not take
 * a dismissed dialog for a failure.
 */
const CANCELLED_BY_USER = -128;

const SCRIPT = `
function run(given) {
  const app = Application.currentApplication();
  app.includeStandardAdditions = true;
  const { command, text, options } = JSON.parse(given[0]);
  if (options.defaultLocation) options.defaultLocation = Path(options.defaultLocation);
  try {
    app.activate();
    if (text !== undefined) return JSON.stringify([app[command](text, options).buttonReturned]);
    return JSON.stringify([].concat(app[command](options)).map(String));
  } catch (error) {
    if (error.errorNumber === ${CANCELLED_BY_USER}) return '[]';
    throw error;
  }
}`;

export const osascript: DialogProgram = {
  command: (question) => ({
    program: '/usr/bin/osascript',
    args: ['-l', 'JavaScript', '-e', SCRIPT, JSON.stringify(callFor(question))],
  }),
  read({ code, output, errors }) {
    if (code !== 0) throw new Error(errors);
    return JSON.parse(output) as string[];
  },
};
