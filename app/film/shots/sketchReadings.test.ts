import assert from 'node:assert/strict';
import { test } from 'node:test';
import { SKETCH_READINGS, withReading } from './sketchReadings.ts';

test('a sketch that is read as the composition leads the references of its shot', () => {
  const [composition, plan] = SKETCH_READINGS.map(({ note }) => note);
  const cases: [references: string[], note: string, expected: string[]][] = [
    [['lamp.png'], `${composition} She stands left.`, ['new.png', 'lamp.png']],
    [['lamp.png', 'new.png'], composition!, ['new.png', 'lamp.png']],
    [['lamp.png'], plan!, ['lamp.png', 'new.png']],
    [['new.png', 'lamp.png'], '', ['new.png', 'lamp.png']],
  ];
  for (const [references, note, expected] of cases) assert.deepEqual(withReading(references, 'new.png', note), expected);
});
