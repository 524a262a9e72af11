import assert from 'node:assert/strict';
import { test } from 'node:test';
import { mergeGradeForBake } from '../../film/looks/gradeBake.ts';
import { AMOUNTS } from '../../project/gradeAmounts.ts';
import type { Grade } from '../../project/records.ts';
import { buildChromaCompositeArgs } from './chromaComposite.ts';
import { atempoChain, opacityFilter, volumeEnvelopeExpr } from './envelopes.ts';
import { gradeVideoFilter } from './grade.ts';

test('a grade becomes the filters that give its picture', () => {
  const blended = 'split=2[gA][gB];[gB]lut3d=a.cube[gL];[gL][gA]blend=all_mode=normal:all_opacity=0.500';
  const match = { a: [], b: [], lut: 'm.cube' };
  const inColours = 'scale=out_color_matrix=bt709:out_range=tv,setparams=colorspace=bt709';
  const cases: [Partial<Grade> | null, string][] = [
    [null, ''],
    [{ exposure: 0, vhs: false, lut: '' }, ''],
    [{ lut: 'a.cube' }, 'lut3d=a.cube'],
    [{ lut: 'a.cube', lutAmount: 50, grain: 100 }, `${blended},${inColours},format=yuv444p,noise=alls=22:allf=t`],
    [{ lut: 'a.cube', lutAmount: 0 }, ''],
    [{ lut: 'a b.cube' }, ''],
    [{ lut: '', match }, 'lut3d=m.cube'],
    [{ exposure: 50 }, `${inColours},eq=brightness=0.200:contrast=1.000`],
    [{ saturation: -100 }, `${inColours},hue=s=0.000`],
    [{ temperature: -100, tint: 100 }, 'colortemperature=temperature=9500,colorbalance=gs=-0.250:gm=-0.250:gh=-0.250'],
    [{ vhs: true, dirt: 100 }, `curves=preset=vintage,${inColours},format=yuv444p,noise=alls=12:allf=t,noise=alls=14:allf=t+u`],
  ];
  for (const [grade, expected] of cases) assert.equal(gradeVideoFilter(grade, 1920), expected);
  assert.deepEqual(AMOUNTS.filter((name) => !gradeVideoFilter({ [name]: 50 }, 1920)), [], 'without effect on a film');
  // Twice as many points, each of which has to be twice as noisy to look the same from afar.
  assert.equal(gradeVideoFilter({ blur: 50, grain: 50 }, 3840), `gblur=sigma=4.00,${inColours},format=yuv444p,noise=alls=22:allf=t`);
});

test("a shot's grade is added to the film's, and its LUT wins", () => {
  const film = { exposure: 80, grain: 20, lut: 'film.cube', lutAmount: 40 };
  const merged = mergeGradeForBake(film, { exposure: 60, grain: 10, saturation: '-5' });
  assert.deepEqual(
    [merged?.exposure, merged?.grain, merged?.saturation, merged?.lut, merged?.lutAmount],
    [100, 20, -5, 'film.cube', 40],
  );
  assert.deepEqual(mergeGradeForBake(film, { lut: 'shot.cube' })?.lutAmount, 100);
  assert.equal(mergeGradeForBake({ exposure: 0 }, undefined), null);
});

test('opacity, volume and speed become fades, envelopes and tempo', () => {
  const keys = (...pairs: [number, number][]) => pairs.map(([time, value]) => ({ time, value }));
  const both = keys([0, 0], [1, 1], [4, 1], [5, 0]);
  assert.equal(opacityFilter(both, 5, 24), 'fade=t=in:st=0:d=1:c=black,fade=t=out:st=4:d=1:c=black');
  assert.equal(opacityFilter(keys([0, 0], [5, 0.5]), 5, 24, 'alpha=1'), 'fade=t=in:st=0:d=5:alpha=1');
  assert.equal(opacityFilter(keys([0, 0], [0.02, 1]), 5, 24), '');
  assert.equal(volumeEnvelopeExpr(keys([2, 0], [0, 1]), 1), 'if(lt(t,0),1,if(lt(t,2),(1+(-0.5)*(t-0)),0))');
  assert.equal(volumeEnvelopeExpr([], 0.8), '0.8');
  const tempi: [number, string][] = [
    [1, ''], [4, 'atempo=2,atempo=2'], [3, 'atempo=2,atempo=1.5'], [0.1, 'atempo=0.5,atempo=0.5,atempo=0.5,atempo=0.8'],
  ];
  for (const [speed, expected] of tempi) assert.equal(atempoChain(speed), expected);
});

test('nothing of a composite request enters the filters unread', () => {
  const [background, foreground] = [{ path: 'b.mp4' }, { path: 'f.mp4' }];
  const request = {
    background, foreground, color: 'green,evil', similarity: 0, blend: -1, W: '1921px', H: 'abc', spillType: ';', despill: true,
    previewOut: 'p.jpg', previewSec: 2.5,
  };
  const args = buildChromaCompositeArgs(request);
  assert.deepEqual(args.slice(0, 9), ['-y', '-ss', '2.5', '-i', 'b.mp4', '-ss', '2.5', '-i', 'f.mp4']);
  assert.match(args.join(' '), /scale=1920:720:.*chromakey=color=0x80372a:yuv=1:similarity=0.01:blend=0,despill=type=green,/);
  const still = buildChromaCompositeArgs({ ...request, background: { path: 'b.png', isImage: true }, preKeyed: true });
  assert.deepEqual(still.slice(0, 7), ['-y', '-i', 'b.png', '-ss', '2.5', '-i', 'f.mp4']);
  assert.ok(!still.join(' ').includes('chromakey'));
});
