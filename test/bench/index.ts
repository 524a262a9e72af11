/*
 * Runs the benchmarks named on the command line, or the whole table when none is named. They run
 * one after another, so that they do not compete for the machine, and an error in one ends the
 * run.
 */
import { batchDialog } from './batchDialog.ts';
import { board } from './board.ts';
import { desk } from './desk.ts';
import { film } from './film.ts';
import { filmFile } from './filmFile.ts';
import { outsideAgents } from './outsideAgents.ts';
import { paper } from './paper.ts';
import { scene } from './scene.ts';
import { grading } from './grading.ts';
import { startUp } from './startUp.ts';
import { stills } from './stills.ts';
import { timeline } from './timeline.ts';
import { storyboardPdf } from './storyboardPdf.ts';
import { undo } from './undo.ts';
import { thumbnails } from './thumbnails.ts';

/** A measure prints its own figures; it asserts nothing. */
const MEASURES: Readonly<Record<string, () => Promise<void>>> = Object.freeze({
  start: startUp,
  board,
  desk,
  film: filmFile,
  undo,
  batch: batchDialog,
  thumbnails,
  stills,
  scene,
  grading,
  render: film,
  timeline,
  paper,
  storyboard: storyboardPdf,
  agents: outsideAgents,
});

/**
 * The first two arguments are the Node program and the script.
 */
const wanted = process.argv.slice(2);
for (const [name, measure] of Object.entries(MEASURES)) {
  // The table sets the order, not the command line: asking for undo and board runs board first.
  if (wanted.length && !wanted.includes(name)) continue;
  console.log(`\n${name}`);
  await measure();
}
