import assert from 'node:assert/strict';
import { test } from 'node:test';
import { frameOf, scaledFrame, stillSizeOf } from './shape.ts';

test('a film has the shape that was chosen for it, or else that of the user’s stills', () => {
  const cases: [aspect: string, usual: string, frame: string, still: string][] = [
    ['169', '2848*1600', '1920x1080', '2848*1600'],
    ['169', '1600*2848', '1080x1920', '1600*2848'],
    ['169', '2304*1728', '1440x1080', '2304*1728'],
    ['916', '4096*2304', '1080x1920', '1080x1920'],
    // In the film's shape already, and perhaps larger than others.
    ['916', '2304*4096', '1080x1920', '2304*4096'],
    ['185', '2848*1600', '1920x1038', '1920x1038'],
    ['169', '', '1920x1080', ''],
    ['constructor', '4K', '1920x1080', '4K'],
  ];
  for (const [aspect, usual, frame, still] of cases) {
    const film = { workspace: { view: 'grid', aspect, collapsedActs: [] } };
    assert.deepEqual([frameOf(film, usual).join('x'), stillSizeOf(film, usual)], [frame, still], `${aspect} ${usual}`);
  }
});

test('exports are scales of the film’s frame, in even numbers', () => {
  const frames = (['169', '916', '239'] as const).map((aspect) => frameOf({ workspace: { view: 'grid', aspect, collapsedActs: [] } }, ''));
  const sizes = frames.map((frame) => [480, 720, 1080].map((lines) => Object.values(scaledFrame(frame, lines)).join('×')).join(' '));
  assert.deepEqual(sizes, ['854×480 1280×720 1920×1080', '480×854 720×1280 1080×1920', '910×382 1366×572 2048×858']);
});
