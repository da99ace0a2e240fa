/*
 * Carries out stored proposals of the assistant, one alone or several of one batch. Both ways take
 * the same path: textOf prepares a new body before the store's write, because converting it is
 * asynchronous; check judges the proposal against the store as it is inside the write; carryOut
 * changes the store and returns a Step. markApplied follows in the same write, so a repeated call
 * finds nothing left to do. Only the batch hands its steps to keepUndo.
 */
import type { AppliedBatch, AssistantAction } from '../../../shared/assistant/schemas'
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
import { hashOfText, rewritableText } from '../llm/read-text'
import { datesOf, markApplied, requireProposal, type StoredProposal } from './proposals'
import { proposedSchedule, scheduleByProposal } from './schedule'
import { keepUndo, type Step } from './undo'

type Needs = Basis & { assistant: AssistantMemory; outsideDocuments: OutsideDocuments }

export async function applyAction(context: Needs, id: string): Promise<void> {
  const proposal = requireProposal(context.store, id)
  // Null means it was carried out before, so a repeated request ends here without an error. An
  // unknown id throws inside requireProposal.
  if (!proposal) return
  const text = await textOf(context, proposal)
  // That took its time: all is looked at again.
  context.store.write(() => {
    // While textOf was awaited, another call may have applied the same proposal. Without this
    // second look it would be carried out twice.
    if (!requireProposal(context.store, id)) return
    check(context, proposal, text)
    carryOut(context, proposal, text?.body)
    markApplied(context.store, id)
  })
  // What the model had read is needed only until then. A failed check throws before this line, so
  // a later try still finds it.
  context.assistant.readBodies.delete(id)
  context.emit('items:changed', {})
}

// All at once, and all can be taken back at once. A proposal whose item or project was deleted
// meanwhile holds up nothing else.
export async function applyActions(context: Needs, ids: readonly string[]): Promise<AppliedBatch> {
  const { assistant, store } = context
  // The ids in their given order name the batch: the same ids in another order would not find the
  // former answer.
  const key = JSON.stringify(ids)
  const readAll = () => ids.flatMap(id => requireProposal(store, id) ?? [])
  const proposals = readAll()
  if (new Set(proposals.map(({ batchId }) => batchId)).size > 1 || !proposals.every(isBatchable)) {
    throw new UserError('llmTrouble.notTogether')
  }
  const texts = new Map<string, NewText | undefined>()
  for (const each of proposals) texts.set(each.actionId, await textOf(context, each))

  const { gone, steps } = store.write(() => {
    const left = readAll()
    const gone = left.filter(each => isGone(context, each))
    const there = left.filter(each => !gone.includes(each))
    // Two of them may change the same item.
    for (const each of there.length > 0 ? there : gone) check(context, each)
    const steps = there.map(each => carryOut(context, each, texts.get(each.actionId)?.body))
    // Gone ones are marked too, so a repeated call does not bring them up again.
    for (const { actionId } of left) markApplied(store, actionId)
    return { gone: gone.map(titleOf), steps }
  })
  // No steps and no error means that all were applied before: had only gone ones been left, check
  // would have thrown. The remembered answer is then given again, with the same undo token.
  if (steps.length === 0) {
    const known = assistant.appliedBatches.get(key)
    // After a restart nothing can be taken back any more.
    return known ?? { appliedCount: ids.length, undoToken: 'expired', gone }
  }
  context.emit('items:changed', {})
  const answer = { appliedCount: steps.length, undoToken: keepUndo(context, steps), gone }
  assistant.appliedBatches.set(key, answer)
  return answer
}

function isBatchable({ action }: StoredProposal): boolean {
  if (action.action === 'create_project') return false
  return action.action === 'create_item' || !('body' in action.fields)
}

function isGone({ store }: Basis, { action, projectId = '' }: StoredProposal): boolean {
  if (action.action === 'update_item') return !findItem(store, action.id)
  return action.action === 'create_item' && !hasProject(store, projectId)
}

/**
 * An update takes the title kept with the proposal, since a deleted item can no longer be asked
 * for its own.
 */
function titleOf({ action, title = '' }: StoredProposal): string {
  return action.action === 'create_item' ? action.title : title
}

// Whether it may still be carried out, and means what it meant.
function check(context: Basis, proposal: StoredProposal, text?: NewText): void {
  const { action, allowedProjectIds = [], before = {}, projectId } = proposal
  const { store } = context
  if (action.action === 'create_project') return
  const item = action.action === 'update_item' ? findItem(store, action.id) : undefined
  const title = item?.title ?? titleOf(proposal)
  if (action.action === 'update_item' && !item) throw new UserError('llmTrouble.gone', { title })
  // For an update the item's present project counts, not the one it had when proposed. An item
  // that was moved to a project outside allowedProjectIds is refused.
  const target = item?.project_id ?? projectId
  if (!target || !hasProject(store, target))
    throw new UserError('llmTrouble.projectGone', { title })
  if (!allowedProjectIds.includes(target)) throw new UserError('llmTrouble.otherProject', { title })
  if (!item) return
  if (item.locked === 1) throw new UserError('llmTrouble.locked', { title })
  // Only fields that the proposal replaces are in before, so edits elsewhere in the item do not
  // stand in its way. The second part catches a body that was edited while the new one was being
  // converted.
  const isChanged =
    Object.entries(before).some(
      ([name, value]) => !isSame(name, item[name as keyof ItemRow], value),
    ) ||
    (text?.former !== undefined && text.former !== readBody(store, item.id))
  if (isChanged) throw new UserError('llmTrouble.changed', { title })
}

// Another colour makes no other label.
function isSame(name: string, value: unknown, former: unknown): boolean {
  if (name !== 'labels') return value === former
  // Names are compared in their order, and the separator keeps ['a', 'b'] apart from ['ab'].
  const namesOf = (labels: unknown) =>
    (JSON.parse(String(labels)) as Label[]).map(({ name }) => name)
  return namesOf(value).join('\0') === namesOf(former).join('\0')
}

// As it will be stored.
interface NewText {
  body: string
  // What it was made of.
  former?: string
}

async function textOf(context: Needs, proposal: StoredProposal): Promise<NewText | undefined> {
  const { action, actionId } = proposal
  if (action.action === 'create_project') return undefined
  if (action.action === 'create_item') {
    const { body, body_format, type } = action
    if (!body || type === 'diagram') return undefined
    return { body: body_format === 'text' ? body : await rewritten(context, body, null) }
  }
  const { body } = action.fields
  if (body === undefined) return undefined
  // Checked before any work on the text, so a deleted or locked item is reported at once.
  check(context, proposal)
  const item = requireItem(context.store, action.id)
  const { title } = item
  // Kept in memory under the action's id, so it is missing after a restart. Then nobody can tell
  // whether the page still has the words that the model rewrote.
  const read = context.assistant.readBodies.get(actionId)
  if (read === undefined) throw new UserError('llmTrouble.forgotten', { title })
  const former = readBody(context.store, item.id)
  // Opening a page can change how it is stored, folding a section too: the words count.
  if (read !== hashOfText(await rewritableText(context, item, former))) {
    throw new UserError('llmTrouble.changed', { title })
  }
  // An empty text needs no conversion, and an item stored as plain text takes the words as they
  // are.
  if (!body || item.body_format === 'text') return { body: body ?? '', former }
  return { body: await rewritten(context, body, former), former }
}

async function rewritten(
  { outsideDocuments }: Needs,
  text: string,
  former: string | null,
): Promise<string> {
  // With former the conversion can put back what the text only marks, such as an embedded page. A
  // new item has none.
  const answer = await outsideDocuments.convert({ to: 'rewritten', text, former })
  if ('refusal' in answer) throw new UserError(answer.refusal)
  return answer.body
}

// Inside a write.
function carryOut(context: Basis, proposal: StoredProposal, body: string | undefined): Step {
  const { action, createdAt, projectId = '', spaceId = DEFAULT_SPACE_ID } = proposal
  switch (action.action) {
    case 'create_project': {
      const { color, due, goal, name } = action
      // The default space means no folder; any other space id is used as the folder's id.
      const folder_id = spaceId === DEFAULT_SPACE_ID ? null : spaceId
      createProject(context, { name, folder_id, goal, due, color })
      return { kind: 'none' }
    }
    case 'create_item':
      return { kind: 'created', row: createFrom(context, action, projectId, body) }
    case 'update_item': {
      // Read before anything changes: the undo step needs this row.
      const before = requireItem(context.store, action.id)
      if (body !== undefined) closeVersion(context, before)
      // The time of the proposal, not the present one, decides which event of a series was meant.
      // If it is applied a week later, its dates still refer to the event that was current for the
      // model.
      const schedule = scheduleByProposal(action.fields, datesOf(before), new Date(createdAt))
      const change = { ...changeOf(context, action, before, body), ...schedule }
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
  // A diagram gets no body_format, and empty dates are left out rather than passed as null.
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
  // The item's own labels go along so that a name it already has keeps its colour. An empty list
  // counts as given and removes all labels.
  const own = JSON.parse(item.labels) as Label[]
  const { id: _, ...change } = ItemUpdatePayload.parse({
    id,
    ...(title !== undefined && { title: title.trim() }),
    ...{ status, priority, body },
    ...(labels && { labels: labelsNamed(context, item.project_id, labels, own) }),
  })
  return change
}
