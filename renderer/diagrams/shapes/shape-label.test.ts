/*
 * Checks which placed shape would take a label, first from a point in the scene and then from a
 * set of chosen elements. Each scene is an array in stacking order, the last element on top, so an
 * element listed later can hide the shape below it. A found target is the base together with its
 * innermost group; otherwise null is expected.
 */
import { expect, it } from 'vitest'
import { commonLabelTarget, shapeLabelTarget } from './shape-label'
import type { SceneElement } from './shape-mark'

const element = (id: string, changes: Partial<SceneElement> = {}): SceneElement => ({
  id,
  type: 'rectangle',
  x: 0,
  y: 0,
  width: 100,
  height: 40,
  groupIds: ['g'],
  customData: { zelkoraShape: { id: 'basic.triangle' } },
  ...changes,
})
const base = element('base')
const outline = element('outline', {
  type: 'line',
  points: [
    [0, 0],
    [100, 40],
  ],
})
/**
 * Carries no mark of its own, so the shape is found only through containerId.
 */
const label = element('label', { type: 'text', containerId: 'base', customData: undefined })
const drawn = element('drawn', { customData: undefined, groupIds: [] })
/**
 * A quarter turn about the middle (50, 20) makes the 100 by 40 box cover x from 30 to 70 and y
 * from -30 to 70. So (50, 65) now hits and (5, 20) no longer does.
 */
const turned = { angle: Math.PI / 2 }

it.each<[name: string, scene: SceneElement[], isShape: boolean, at?: [number, number]]>([
  ['the outline of a shape', [base, outline], true],
  ['its label', [base, outline, label], true],
  ['beside it', [base, outline], false, [101, 20]],
  ['what was drawn by hand', [drawn], false],
  ['what was drawn over it', [base, outline, drawn], false],
  ['what is locked over it', [base, { ...drawn, locked: true }], true],
  ['what was deleted over it', [base, { ...drawn, isDeleted: true }], true],
  ['a shape that has lost its base', [outline], false],
  ['a turned shape', [{ ...base, ...turned }], true, [50, 65]],
  ['where a shape lay before it was turned', [{ ...base, ...turned }], false, [5, 20]],
])('%s', (_name, scene, isShape, [x, y] = [50, 20]) => {
  const target = isShape ? { baseId: 'base', groupId: 'g' } : null
  expect(shapeLabelTarget(scene, { x, y })).toEqual(target)
})

/**
 * Marked like the base but in another group: two different group ids give no common target.
 */
const other = element('other', { groupIds: ['h'] })

it.each<[name: string, chosen: SceneElement[], hasLabel: boolean]>([
  ['one shape has a label', [base, outline, label], true],
  ['two shapes have none', [base, outline, other], false],
  ['nor have two that were drawn by hand', [drawn, { ...drawn, id: 'another' }], false],
])('chosen together, %s', (_name, chosen, hasLabel) => {
  const target = hasLabel ? { baseId: 'base', groupId: 'g' } : null
  expect(commonLabelTarget(chosen)).toEqual(target)
})
