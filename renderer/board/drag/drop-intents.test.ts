import { expect, it } from 'vitest'
import { classifyCrossSurfaceZone, type DropIntentItemFacts } from '../../dnd'
import { type BoardDropInput, resolveDropIntent } from './drop-intents'

const inTree: DropIntentItemFacts = { project_id: 'alpha', on_board: false, recurrence: null }
/**
 * Differs in `on_board` alone, so the refusal in its case can have no other cause.
 */
const onBoard = { ...inTree, on_board: true }
const toBoard = { kind: 'move-to-board', itemId: 'x', columnId: 'todo' }

type Case = [
  name: string,
  sourceKind: BoardDropInput['sourceKind'],
  zoneId: string,
  facts: Partial<BoardDropInput>,
  // An intent, a reason, or null for a refusal without one.
  verdict: object | string | null,
]

it.each<Case>([
  ['a page onto a column', 'note', 'todo', {}, toBoard],
  ['onto another project', 'note', 'todo', { scopeProjectId: 'beta' }, 'foreignProjectBoard'],
  ['a page that is there already', 'note', 'todo', { item: onBoard }, null],
  ['a page nobody knows', 'note', 'todo', { item: null }, null],
  ['a diagram onto a column', 'diagram-root', 'todo', {}, null],
  ['a project onto a column', 'project', 'todo', {}, null],
  ['a page beside the columns', 'note', 'board-columns', {}, null],
])('%s', (_name, sourceKind, zoneId, facts, expected) => {
  // `facts` is spread last and so overrides the defaults: with the scope `beta`, a page of `alpha`
  // is refused.
  const verdict = resolveDropIntent({
    sourceKind,
    sourceId: 'x',
    item: inTree,
    zone: classifyCrossSurfaceZone(zoneId, ['todo', 'done']),
    scopeProjectId: null,
    ...facts,
  })
  expect(verdict.kind === 'intent' ? verdict.intent : verdict.reasonKey).toEqual(expected)
})
