/*
 * Checks, on the real list of models, how a wish for a clip is settled before anything is ordered.
 * The same wishes go through three questions: what exactly to order or why not, whether a ratio
 * turns clips away from their stills, and which model to pick among those that can. The cases are
 * tables, so a change to a model's durations, sizes, ratios or price can change the expected rows
 * without any change to the logic.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { allVideoModels } from '../providers/index.ts';
import { pickVideoModel } from '../providers/modelNames.ts';
import { canMake, isTurned, settleClip, type WantedClip } from './clipWish.ts';

const WIDE = '1920x1080';
const UPRIGHT = '1080x1920';

test('a clip is made as it was asked for, or refused with what could be made', () => {
  // An object is the exact order expected, a pattern is matched against the refusal. Ratios show
  // the difference best: 2048x858 is already about 2.39 to 1, so that wish adds no ratio to the
  // order, while from a 1920x1080 still the same wish becomes 21:9.
  const cases: [model: string, wanted: WantedClip, size: string, settled: WantedClip | RegExp][] = [
    ['seedance-2-i2v', {}, WIDE, { resolution: '720p' }],
    ['seedance-2-i2v', { duration: 10, resolution: ' 1080P', ratio: '9:16' }, WIDE, { duration: 10, resolution: '1080p', ratio: '9:16' }],
    ['seedance-2-i2v', { duration: 30, resolution: '4k' }, WIDE, /^Seedance 2\.0 · Image → Video can't make such a clip: its clips are 4, 5, .* 15 s long; its sizes are 480p, 720p, 1080p\. Nothing was ordered\. No model/],
    ['seedance-2-i2v', { resolution: '4K' }, WIDE, /Seedance 2\.0 · Image → Video \(kie\.ai\) could: pass "kie:seedance-2-i2v"/],
    ['kling-2.6-pro-i2v', { duration: 8 }, WIDE, /Kling 4\.0 Flash · Image → Video \(kie\.ai\) could/],
    ['seedance-2-i2v', { resolution: '1920x1080' }, WIDE, { resolution: '1080p' }],
    ['veo-3.1-i2v', { resolution: '2160' }, WIDE, { resolution: '4k' }],
    ['hailuo-2.3-pro-i2v', { duration: 10 }, WIDE, /it decides by itself how long a clip is/],
    // What a clip comes out in anyway may well be asked for.
    ['kling-2.6-pro-i2v', { ratio: '16:9' }, '1344x768', {}],
    ['kling-2.6-pro-i2v', { ratio: '9:16' }, WIDE, /have the shape of their still, which is another one, so leave .* could/],
    ['kling-2.6-pro-i2v', { ratio: 'adaptive' }, WIDE, {}],
    ['veo-3.1-i2v', { ratio: '1:1' }, '1024x1024', /its ratios are 16:9, 9:16/],
    ['seedance-2-i2v', { ratio: '2,39:1' }, '2048x858', { resolution: '720p' }],
    ['seedance-2-i2v', { ratio: '2.39' }, WIDE, { resolution: '720p', ratio: '21:9' }],
    ['seedance-2-i2v', { ratio: 'upright' }, WIDE, { resolution: '720p', ratio: '9:16' }],
    ['seedance-2-i2v', { ratio: 'like a film' }, UPRIGHT, /its ratios are 16:9/],
    ['hailuo-2.3-pro-t2v', { ratio: '16:9' }, WIDE, /it decides by itself in which shape/],
  ];
  const models = allVideoModels();
  for (const [key, wanted, size, expected] of cases) {
    // A refusal has no `settings`, so the `undefined` in front gives both kinds of answer the same
    // two fields to take apart.
    const { settings, error } = { settings: undefined, ...settleClip(models.find((model) => model.key === key)!, wanted, [size], models) };
    if (expected instanceof RegExp) assert.match(String(error), expected, key);
    else assert.deepEqual(settings, expected, `${key} ${JSON.stringify(wanted)} ${error}`);
  }
});

test('a ratio is told of that turns clips away from their stills', () => {
  // Only the direction counts. 16:9 from one upright still among wide ones is turned, a square
  // still has no direction and so can't be turned, and with no ratio or no stills there is nothing
  // to compare.
  const cases: [ratio: string | undefined, sizes: string[], turned: boolean][] = [
    ['16:9', [WIDE, UPRIGHT], true], ['9:16', [UPRIGHT], false], ['16:9', ['1536x1024', '1024x1024'], false], [undefined, [UPRIGHT], false], ['9:16', [], false],
  ];
  for (const [ratio, sizes, turned] of cases) assert.equal(isTurned(ratio, sizes), turned, `${ratio} ${sizes.join()}`);
});

test('the best, fastest and cheapest are chosen among the models that can make the clip', () => {
  // The wish narrows what the words may mean: plain "kling" with 8 seconds gives Kling 4, yet
  // naming 2.6 gives that model, although the first test shows it refusing 8 seconds.
  const cases: [want: string, wanted: WantedClip, key: string][] = [
    ['best', {}, 'hailuo-2.3-pro-i2v'],
    ['best', { duration: 10, ratio: 'upright' }, 'kie:kling-4-i2v'],
    ['cheapest', { resolution: '4k' }, 'kie:seedance-2-i2v'],
    ['das günstigste Seedance', { resolution: '1080p' }, 'seedance-2-i2v'],
    ['kling', { duration: 8 }, 'kie:kling-4-i2v'],
    ['kling 2.6', { duration: 8 }, 'kling-2.6-pro-i2v'],
    // None can: it is refused in the name of the one that was meant.
    ['das günstigste Veo', { duration: 10 }, 'veo-3.1-i2v'],
  ];
  for (const [want, wanted, key] of cases) {
    // The last argument asks `canMake` about a model with one wide still, so the upright wish has
    // to be met by a ratio and not by the still's own shape.
    assert.equal(pickVideoModel(allVideoModels(), want, 'atlas', (model) => canMake(model, wanted, [WIDE])), key, `${want} ${JSON.stringify(wanted)}`);
  }
});
