import { posix } from 'node:path';
import { fileURLToPath } from 'node:url';
import { escapeMarkup } from '../../core/escape.ts';
import type { FileKind } from './dialogs.ts';
import { isAnyFile, messageText, type DialogProgram } from './program.ts';

/** Both programs, the one that suits the desktop first. */
export function linuxDialogs(env: NodeJS.ProcessEnv): DialogProgram[] {
  const programs = [zenity, kdialog];
  return env.XDG_CURRENT_DESKTOP?.includes('KDE') ? programs.reverse() : programs;
}

/** A pattern of the letters in either case; what could itself be part of a pattern matches anything. */
const eitherCase = (extension: string): string =>
  extension.replace(/[^a-z0-9]/gi, '?').replace(/[a-z]/gi, (letter) => `[${letter.toLowerCase()}${letter.toUpperCase()}]`);

const patterns = ({ extensions }: FileKind, pattern: (extension: string) => string): string =>
  isAnyFile(extensions) ? '*' : extensions.map((extension) => `*.${pattern(extension)}`).join(' ');

const withoutLineEnd = (output: string): string => output.replace(/\n$/, '');

/** Zenity's own code for a dismissed dialog, and in newer ones for a second button, is that of any failure, so it is given another. */
const DISMISSED = 10;

export const zenity: DialogProgram = {
  command(question) {
    const args = [`--title=${question.title}`];
    if (question.ask === 'message') {
      const [first, second] = question.buttons;
      args.push(`--${question.kind}`, '--no-markup', `--text=${messageText(question)}`, `--ok-label=${first}`);
      if (second) args.push(`--extra-button=${second}`);
    } else {
      // No path holds two slashes in a row, so what is chosen can be told apart whatever its name.
      args.push('--file-selection', '--separator=//');
      if (question.ask === 'save') {
        args.push('--save', '--confirm-overwrite', `--filename=${question.suggested}`);
      } else {
        if (question.ask === 'folders') args.push('--directory');
        if (question.several) args.push('--multiple');
        if (question.startIn) args.push(`--filename=${posix.join(question.startIn, '/')}`);
      }
      const kinds = question.ask === 'folders' ? [] : (question.kinds ?? []);
      args.push(...kinds.map((kind) => `--file-filter=${kind.name} | ${patterns(kind, eitherCase)}`));
    }
    const dismissed = `${DISMISSED}`;
    // Without the character set, names lose their umlauts in a plain locale.
    return { program: 'zenity', args, env: { ZENITY_CANCEL: dismissed, ZENITY_ESC: dismissed, ZENITY_EXTRA: dismissed, CHARSET: 'UTF-8' } };
  },
  read({ code, output, errors }) {
    if (code !== 0 && code !== DISMISSED) throw new Error(errors);
    const answer = withoutLineEnd(output);
    return answer === '' ? [] : answer.split('//');
  },
};

export const kdialog: DialogProgram = {
  command(question) {
    const args = [`--title=${question.title}`];
    if (question.ask === 'message') {
      const [first, second] = question.buttons;
      // Markup either way: left to guess, it may take a part of the message for a tag.
      const text = escapeMarkup(messageText(question)).replaceAll('\\', '\\\\').replaceAll('\n', '<br>');
      if (second) args.push(`--yes-label=${first}`, `--no-label=${second}`, `--warningyesno=<qt>${text}</qt>`);
      else args.push(`--ok-label=${first}`, `--error=<qt>${text}</qt>`);
    } else if (question.ask === 'folders') {
      args.push('--getexistingdirectory', '--', question.startIn ?? '');
    } else {
      if (question.ask === 'save') args.push('--getsavefilename', '--', question.suggested);
      // Addresses come with their line breaks encoded, which keeps several files apart.
      else args.push('--getopenurl', ...(question.several ? ['--multiple', '--separate-output'] : []), '--', question.startIn ?? '');
      const plain = (extension: string): string => extension.replace(/[^\w-]/g, '?');
      args.push((question.kinds ?? []).map((kind) => `${kind.name} (${patterns(kind, plain)})`).join('\n'));
    }
    return { program: 'kdialog', args };
  },
  read({ code, output, errors }, question) {
    if (question.ask === 'message' && code === 1) return [question.buttons[1] ?? ''];
    if (code === null || code > 2) throw new Error(errors);
    const answer = withoutLineEnd(output);
    if (answer === '') return [];
    if (!answer.startsWith('file:')) return [answer];
    return answer.split('\n').map((address) => fileURLToPath(address.replaceAll(' ', '%20')));
  },
};
