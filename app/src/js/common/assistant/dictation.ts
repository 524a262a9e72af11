/*
 * Runs the microphone button as a small state machine around one variable, the function that ends
 * the current attempt. It is set while the system is asked for the microphone and while sound is
 * recorded, and empty otherwise, so its presence decides whether a click stops or starts. A
 * finished recording is transcribed through the main process, and its words join the field or a
 * row tells why there are none.
 */
import { answering, messageOf } from '../../../../core/answers.ts';
import { api } from '../api.ts';
import { byId, isTyping } from '../elements.ts';
import { ic } from '../icons.ts';
import { addRow } from './log.ts';

/** Speaks into the field what would else be typed. Nothing is sent before the user has read it. */

type State = 'idle' | 'starting' | 'recording' | 'transcribing';

const LOOKS = Object.freeze({
  idle: [ic('mic'), 'Dictate (microphone)'],
  starting: ['…', 'Stop recording'],
  recording: [ic('stop'), 'Stop recording'],
  transcribing: [ic('clock'), 'Transcribing …'],
} as const);

/** Ends what is being recorded, or being readied for it. */
let end: (() => void) | undefined;

function show(state: State): void {
  const button = byId<HTMLButtonElement>('agent-mic');
  const [face, tip] = LOOKS[state];
  button.innerHTML = String(face);
  button.dataset.tip = button.ariaLabel = tip;
  button.disabled = state === 'transcribing';
  button.classList.toggle('recording', state === 'recording');
}

const complain = (words: string): void => void addRow('system', `⚠️ ${words}`);

function type(text: string): void {
  const input = byId<HTMLTextAreaElement>('agent-input');
  // A field with " a cat " and the words "on a roof" gives "a cat on a roof"; an empty field drops
  // out, so no space leads.
  input.value = [input.value.trim(), text].filter(Boolean).join(' ');
  // Somebody who types elsewhere by now goes on there.
  if (!isTyping()) input.focus();
  input.setSelectionRange(input.value.length, input.value.length);
}

async function transcribe(recording: Blob): Promise<void> {
  if (!recording.size) return complain('Keine Audiodaten aufgenommen.');
  show('transcribing');
  const answer = await answering(async () => api.agentTranscribe({ buffer: await recording.arrayBuffer(), mime: recording.type }));
  show('idle');
  const text = answer.ok ? answer.text.trim() : '';
  if (text) type(text);
  else complain((!answer.ok && answer.error) || 'Nothing recognised.');
}

function record(stream: MediaStream): void {
  const release = (): void => stream.getTracks().forEach((track) => track.stop());
  const pieces: Blob[] = [];
  try {
    const recorder = new MediaRecorder(stream);
    recorder.addEventListener('dataavailable', ({ data }) => pieces.push(data));
    recorder.addEventListener('stop', () => {
      release();
      end = undefined;
      show('idle');
      // The recorder hands over its last data before it fires stop, so the pieces are complete
      // only here.
      void transcribe(new Blob(pieces, { type: recorder.mimeType || 'audio/webm' }));
    });
    recorder.start();
    // This merely asks for the end: the stop handler frees the microphone and clears the variable.
    // A second call in between finds the recorder inactive and does nothing.
    end = () => recorder.state === 'recording' && recorder.stop();
    show('recording');
  } catch (error) {
    release();
    end = undefined;
    show('idle');
    complain(`Recording failed: ${messageOf(error)}`);
  }
}

async function start(): Promise<void> {
  // Other than the types say, a page may have neither.
  const devices = navigator.mediaDevices as MediaDevices | undefined;
  if (!devices || !('MediaRecorder' in window)) return complain('This environment does not allow microphone recording.');
  let isWanted = true;
  end = () => {
    isWanted = false;
    end = undefined;
    show('idle');
  };
  show('starting');
  try {
    const stream = await devices.getUserMedia({ audio: true });
    // Given up while the system was still asking for leave.
    if (isWanted) record(stream);
    else stream.getTracks().forEach((track) => track.stop());
  } catch (error) {
    // Giving up has already reset the button, and a newer attempt may own the variable by now; a
    // late refusal must not end that one.
    if (!isWanted) return;
    end();
    complain(`No microphone access: ${messageOf(error)}`);
  }
}

export const stopDictation = (): void => end?.();

export function agentMicToggle(): Promise<void> | void {
  return end ? end() : start();
}
