/*
 * Checks when a board card may return to the tree: one drop that is accepted, then the refusals
 * with or without a reason. Each case changes only the facts it is about.
 */
import { expect, it } from 'vitest'
import { classifyCrossSurfaceZone, type DropIntentItemFacts } from '../../dnd'
import { resolveDropIntent, type TreeDropInput } from './drop-intents'

const onBoard: DropIntentItemFacts = { project_id: 'alpha', on_board: true, recurrence: null }

type Case = [
  name: string,
  zoneId: string,
  facts: Partial<TreeDropInput>,
  // An intent, a reason, or null for a refusal without one.
  verdict: object | string | null,
]

// The last case keeps all the default facts, so the zone alone must cause the refusal.
it.each<Case>([
  [
    'a card into a folder',
    'item-folder-target:alpha:docs',
    { item: onBoard },
    { kind: 'return-to-tree', itemId: 'x', projectId: 'alpha', folderId: 'docs' },
  ],
  [
    'a card of several',
    'project-row:alpha',
    { item: onBoard, selectedCardCount: 3 },
    'multiSelectTree',
  ],
  [
    'a card into an archived project',
    'project-row:alpha',
    { item: onBoard, targetProjectStatus: 'archived' },
    null,
  ],
  ['a card nobody knows', 'project-row:alpha', { item: null }, null],
  ['a card onto a folder of projects', 'folder-target:w', {}, null],
])('%s', (_name, zoneId, facts, expected) => {
  // The defaults describe a drop that is allowed. The facts are spread last to override them, and
  // an item of null replaces onBoard too.
  const verdict = resolveDropIntent({
    sourceKind: 'kanban-card',
    sourceId: 'x',
    item: onBoard,
    zone: classifyCrossSurfaceZone(zoneId, []),
    targetProjectStatus: 'active',
    selectedCardCount: 1,
    ...facts,
  })
  expect(verdict.kind === 'intent' ? verdict.intent : verdict.reasonKey).toEqual(expected)
})
