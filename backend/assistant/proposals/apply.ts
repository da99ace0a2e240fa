import type { AssistantAction } from '../../../shared/assistant/schemas'
import { ItemCreatePayload, ItemUpdatePayload } from '../../../shared/channels/item-payloads'
import { DEFAULT_SPACE_ID } from '../../../shared/projects/spaces'
import type { ItemChange, Label } from '../../../shared/records'
import type { Basis } from '../../basis'
import { UserError } from '../../errors'
import { createItem } from '../../items/create'
import { findItem, type ItemRow, readBody, requireItem } from '../../items/rows'
import { changeItem } from '../../items/write'
import type { OutsideDocuments } from '../../local-server/outside-documents'
import { createProject } from '../../projects/create'
import { hasProject } from '../../projects/store'
import { closeVersion } from '../../versions/keep'
import { labelsNamed } from '../llm/labels'
import type { AssistantMemory } from '../llm/memory'
import { datesOf, hashOfBody, markApplied, requireProposal, type StoredProposal } from './proposals'
import { proposedSchedule } from './schedule'
import { keepUndo, type Step } from './undo'

type Needs = Basis & { assistant: AssistantMemory; outsideDocuments: OutsideDocuments }

export async function applyAction(context: Needs, id: string): Promise<void> {
  const proposal = requireProposal(context.store, id)
  if (!proposal) return
  const body = await bodyOf(context, proposal)
  // That took its time: all is looked at again.
  context.store.write(() => {
    if (!requireProposal(context.store, id)) return
    check(context, proposal)
    carryOut(context, proposal, body)
    markApplied(context.store, id)
  })
  context.assistant.readBodies.delete(id)
  context.emit('items:changed', {})
}

// All or none, and all can be taken back at once.
export async function applyActions(
  context: Needs,
  ids: readonly string[],
): Promise<{ appliedCount: number; undoToken: string }> {
  const { assistant, store } = context
  const key = JSON.stringify(ids)
  const readAll = () => ids.flatMap(id => requireProposal(store, id) ?? [])
  const proposals = readAll()
  if (new Set(proposals.map(({ batchId }) => batchId)).size > 1 || !proposals.every(isBatchable)) {
    throw new UserError('llmTrouble.notTogether')
  }
  const bodies = new Map<string, string | undefined>()
  for (const each of proposals) bodies.set(each.actionId, await bodyOf(context, each))

  const steps = store.write(() => {
    const left = readAll()
    // Two of them may change the same item.
    for (const each of left) check(context, each)
    return left.map(each => {
      const step = carryOut(context, each, bodies.get(each.actionId))
      markApplied(store, each.actionId)
      return step
    })
  })
  if (steps.length === 0) {
    const known = assistant.appliedBatches.get(key)
    // After a restart nothing can be taken back any more.
    return known ?? { appliedCount: ids.length, undoToken: 'expired' }
  }
  context.emit('items:changed', {})
  const answer = { appliedCount: steps.length, undoToken: keepUndo(context, steps) }
  assistant.appliedBatches.set(key, answer)
  return answer
}

function isBatchable({ action }: StoredProposal): boolean {
  if (action.action === 'create_project') return false
  return action.action === 'create_item' || !('body' in action.fields)
}

// Whether it may still be carried out, and means what it meant.
function check(context: Basis & { assistant: AssistantMemory }, proposal: StoredProposal): void {
  const { action, actionId, allowedProjectIds = [], before = {}, projectId } = proposal
  const { assistant, store } = context
  if (action.action === 'create_project') return
  const item = action.action === 'update_item' ? findItem(store, action.id) : undefined
  const target = item?.project_id ?? projectId
  if (action.action === 'update_item' && !item) throw new UserError('llmTrouble.gone')
  if (!target || !hasProject(store, target)) throw new UserError('llmTrouble.gone')
  if (!allowedProjectIds.includes(target)) {
    throw new UserError('llmTrouble.otherProject')
  }
  if (action.action !== 'update_item' || !item) return
  if (item.locked === 1) throw new UserError('refusal.pageLocked')
  const isChanged = Object.entries(before).some(
    ([name, value]) => item[name as keyof ItemRow] !== value,
  )
  const isOtherBody =
    action.fields.body !== undefined &&
    assistant.readBodies.get(actionId) !== hashOfBody(readBody(store, item.id))
  if (isChanged || isOtherBody) throw new UserError('llmTrouble.changed')
}

// As it will be stored.
async function bodyOf(context: Needs, proposal: StoredProposal): Promise<string | undefined> {
  const { action } = proposal
  if (action.action === 'create_project') return undefined
  if (action.action === 'create_item') {
    const { body, body_format, type } = action
    if (!body || type === 'diagram') return undefined
    return body_format === 'text' ? body : convert(context, body, null)
  }
  const { body } = action.fields
  if (body === undefined) return undefined
  check(context, proposal)
  const item = requireItem(context.store, action.id)
  if (!body || item.body_format === 'text') return body ?? ''
  return convert(context, body, readBody(context.store, item.id))
}

function convert(
  context: Basis & { outsideDocuments: OutsideDocuments },
  text: string,
  former: string | null,
): Promise<string> {
  return context.outsideDocuments.convert({ to: 'rewritten', text, former })
}

// Inside a write.
function carryOut(context: Basis, proposal: StoredProposal, body: string | undefined): Step {
  const { action, projectId = '', spaceId = DEFAULT_SPACE_ID } = proposal
  switch (action.action) {
    case 'create_project': {
      const { color, due, goal, name } = action
      const folder_id = spaceId === DEFAULT_SPACE_ID ? null : spaceId
      createProject(context, { name, folder_id, goal, due, color })
      return { kind: 'none' }
    }
    case 'create_item':
      return { kind: 'created', row: createFrom(context, action, projectId, body) }
    case 'update_item': {
      const before = requireItem(context.store, action.id)
      if (body !== undefined) closeVersion(context, before)
      const change = changeOf(context, action, before, body)
      const { row } = changeItem(context, action.id, change)
      return { kind: 'changed', before, after: row }
    }
  }
}

type Creation = Extract<AssistantAction, { action: 'create_item' }>
type Update = Extract<AssistantAction, { action: 'update_item' }>

function createFrom(
  context: Basis,
  action: Creation,
  project_id: string,
  body: string | undefined,
): ItemRow {
  const { body_format, labels, priority, status, title, type } = action
  const payload = ItemCreatePayload.parse({
    ...{ type, project_id, title: title.trim(), status, priority, body },
    ...(type !== 'diagram' && { body_format }),
    ...withoutNulls(proposedSchedule(action) ?? {}),
    ...(labels && { labels: labelsNamed(context, project_id, labels) }),
    prepend_note_date: false,
  })
  return requireItem(context.store, createItem(context, payload).id)
}

function withoutNulls(change: ItemChange): object {
  return Object.fromEntries(Object.entries(change).filter(([, value]) => value !== null))
}

function changeOf(
  context: Basis,
  { fields, id }: Update,
  item: ItemRow,
  body: string | undefined,
): ItemChange {
  const { labels, priority, status, title } = fields
  const own = JSON.parse(item.labels) as Label[]
  const { id: _, ...change } = ItemUpdatePayload.parse({
    id,
    ...(title !== undefined && { title: title.trim() }),
    ...{ status, priority, body },
    ...proposedSchedule(fields, datesOf(item)),
    ...(labels && { labels: labelsNamed(context, item.project_id, labels, own) }),
  })
  return change
}
