import { html, type Markup } from '../../../core/escape.ts';
import { openDialog, topDialog } from './dialog.ts';
import { publish } from './operations.ts';
import { readPreference, writePreference } from './preferences.ts';

/** Questions that wait for their answer, in place of the browser's own boxes. */

type Words = { title: string; message?: string | Markup };

type Question = Words & {
  yes: string;
  no?: string;
  /** Something is lost by a yes. */
  danger?: boolean;
  /** Offers to ask no more on this computer, and remembers it under this name. */
  skipKey?: string;
};

type Asked = { answer(isSo: boolean): void };

const words = (message: Words['message']): Markup | '' => message ? html`<div class="question">${message}</div>` : '';

/** Has the focus: whoever answers in haste loses nothing. */
const safeAnswer = (caption: string): Markup => html`<button class="button" data-click="closeDialog" autofocus>${caption}</button>`;

/** Answers false as well when the question is closed. */
export function ask({ title, message, yes, no = 'Cancel', danger, skipKey }: Question): Promise<boolean> {
  if (skipKey && readPreference(skipKey) === '1') return Promise.resolve(true);
  return new Promise((resolve) => {
    const dialog = openDialog<Asked>({
      title,
      body: html`${words(message)}
        ${skipKey && html`<label class="tick"><input type="checkbox"> Don't ask me again on this computer</label>`}`,
      footer: html`${safeAnswer(no)}
        <button class="button ${danger ? 'danger' : 'accent'}" data-click="answerQuestion">${yes}</button>`,
      size: 'small',
      data: {
        answer() {
          if (skipKey && dialog.element.querySelector('input')!.checked) writePreference(skipKey, '1');
          resolve(true);
        },
      },
      onClose: () => resolve(false),
    });
  });
}

type Either = Words & { yes: string; other: string };

/** For a choice of two ways; nothing when the user thinks better of both. */
export const askEither = ({ title, message, yes, other }: Either): Promise<boolean | undefined> =>
  new Promise((resolve) => {
    openDialog<Asked>({
      title,
      body: html`${words(message)}`,
      footer: html`${safeAnswer('Cancel')}
        <button class="button" data-click="answerQuestion" data-a0="b:false">${other}</button>
        <button class="button accent" data-click="answerQuestion" data-a0="b:true">${yes}</button>`,
      size: 'small',
      data: { answer: resolve },
      onClose: () => resolve(undefined),
    });
  });

/** Tells what must be read before anything goes on. */
export const tell = ({ title, message }: Words): Promise<void> =>
  new Promise((resolve) => {
    openDialog({ title, body: html`${words(message)}`, footer: safeAnswer('OK'), size: 'small', onClose: resolve });
  });

type TextQuestion = Words & { label: string; value?: string; yes: string; longest?: number };

/** A line of text without the blanks around it, or undefined when the user thinks better of it. */
export const askText = ({ title, message, label, value = '', yes, longest = 200 }: TextQuestion): Promise<string | undefined> =>
  new Promise((resolve) => {
    const dialog = openDialog<Asked>({
      title,
      body: html`${words(message)}
        <label class="field"><span>${label}</span>
          <input class="input" value="${value}" maxlength="${longest}" autofocus data-keydown="answerQuestion" data-key="Enter"></label>`,
      footer: html`<button class="button" data-click="closeDialog">Cancel</button>
        <button class="button accent" data-click="answerQuestion">${yes}</button>`,
      size: 'small',
      data: { answer: () => resolve(dialog.element.querySelector('input')!.value.trim()) },
      onClose: () => resolve(undefined),
    });
  });

publish({
  answerQuestion(isSo: boolean) {
    const question = topDialog<Asked>();
    question?.data.answer(isSo);
    question?.close();
  },
});
