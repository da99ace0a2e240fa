/*
 * Turns the action blocks of a model's reply into stored proposals and later reads, marks or drops
 * them. In a Proposer, take parses a block, refuses sorts out new items meant for a project out of
 * reach, and settle resolves names and ids and records the values to be replaced; the result is
 * stored before tell passes it on. A row holds JSON while its proposal is open and NULL once it
 * was applied. What the model had read of a page is not in the row but in the assistant's memory,
 * under the action's id.
 */
import {
  ActionSchema,
  type AssistantAction,
  type PendingAction,
  type UpdateItemFields,
} from '../../../shared/assistant/schemas'
import { kanbanColumnLabel } from '../../../shared/board/column-labels'
import { ARCHIVED_STATUS } from '../../../shared/board/columns'
import { normalizePrioritySettings } from '../../../shared/board/priorities'
import { localizedPriorityLevelLabel } from '../../../shared/board/priority-labels'
import { type Translate, t } from '../../../shared/translate'
import type { Basis } from '../../basis'
import { UserError } from '../../errors'
import { randomId } from '../../ids'
import { itemColumns, type StoredFields } from '../../items/fields'
import type { ItemRow } from '../../items/rows'
import { boardsOf } from '../../kanban/boards'
import { Reach } from '../../mcp/reach'
import { listProjects } from '../../projects/store'
import type { Store } from '../../store/store'
import type { AssistantMemory } from '../llm/memory'
import { unquoted } from '../llm/quoting'
import type { Scope } from '../llm/scope'
import { parseAction } from './action-blocks'
import { dayOf, proposedSchedule, scheduleByProposal } from './schedule'

// What the assistant proposes is checked, bounded and stored here before the user sees it. Only he
// can have it carried out.

export interface StoredProposal extends PendingAction {
  // What the fields held that it replaces.
  before?: Partial<StoredFields>
}

export class Proposer {
  readonly actions: AssistantAction[] = []
  // For the user: proposals that this question can't have.
  readonly refusals: string[] = []
  /**
   * Set when a block was no usable proposal. One that ends up in refusals does not set it.
   */
  hasRefused = false
  /**
   * Shared by all proposals of this instance. Only proposals with the same batchId can be applied
   * together.
   */
  private readonly batchId = randomId(16)

  constructor(
    private readonly context: Basis & { assistant: AssistantMemory },
    private readonly scope: Scope,
    // Whole texts of pages that this reply rests on, by item.
    private readonly readBodies: ReadonlyMap<string, string>,
    private readonly tell: (action: PendingAction) => void,
  ) {}

  // False: it is no proposal that could be carried out.
  readonly take = (json: string): boolean => {
    const parsed = ActionSchema.safeParse(parseAction(unquoted(json)))
    // Asked before settle, which would look for a project to put the item in. The block counts as
    // dealt with, since refusals already holds the message for the user.
    if (parsed.success && this.refuses(parsed.data)) return true
    const proposal = parsed.success ? this.settle(parsed.data) : null
    if (!proposal) {
      this.hasRefused = true
      return false
    }
    // The former values are stored for the check on applying, but tell gets the action without
    // them.
    const { before, ...rest } = proposal
    const action: PendingAction = {
      actionId: `a_${randomId(16)}`,
      createdAt: this.context.now().toISOString(),
      allowedProjectIds: this.scope.reach.map(({ id }) => id),
      spaceId: this.scope.spaceId,
      batchId: this.batchId,
      ...rest,
    }
    storeProposal(this.context.store, { ...action, ...(before && { before }) })
    const { action: wanted } = action
    if (wanted.action === 'update_item' && wanted.fields.body !== undefined) {
      // This map goes by item, the assistant's memory by action. Applying looks under the action's
      // id, and without this copy it would report the text as forgotten.
      const read = this.readBodies.get(wanted.id)
      if (read !== undefined) this.context.assistant.readBodies.set(action.actionId, read)
    }
    this.actions.push(wanted)
    this.tell(action)
    return true
  }

  private settle(
    action: AssistantAction,
  ): Pick<StoredProposal, 'action' | 'projectId' | 'title' | 'before'> | null {
    if (action.action === 'create_project') {
      const { due, ...project } = action
      // If dayOf gives no day, the project is proposed without a due date. A name of nothing but
      // blanks makes the proposal null.
      const day = due && dayOf(due)
      return action.name.trim() ? { action: { ...project, ...(day && { due: day }) } } : null
    }
    if (action.action === 'create_item') {
      const projectId = this.targetOf(action.project_id)
      if (!projectId || !action.title.trim()) return null
      // Here it only matters that the dates make sense. The action keeps them as proposed, and the
      // schedule is worked out again on applying.
      if (proposedSchedule(action) === null) return null
      return { action: this.withKnownNames(action, projectId), projectId }
    }
    const { fields } = action
    const item = new Reach(this.context, this.scope.reach).item(action.id)
    if (!item) return null
    // The item's own id replaces what the model wrote, which may be an address or an id with #
    // before it.
    const { id } = item
    // A new body needs a page that this reply has read; otherwise words that the model never saw
    // would be replaced.
    if (fields.body !== undefined && (item.type === 'diagram' || !this.readBodies.has(id)))
      return null
    const schedule = scheduleByProposal(fields, datesOf(item), this.context.now())
    if (fields.title?.trim() === '' || schedule === null) return null
    const known = this.withKnownNames(fields, item.project_id)
    // If the only field was a status that means no column, nothing is left to propose.
    if (Object.keys(known).length === 0) return null
    return {
      action: { ...action, id, fields: known },
      projectId: item.project_id,
      title: item.title,
      before: fieldsBefore(item, known),
    }
  }

  // Made in another project than it was meant for, nobody would find it.
  private refuses(action: AssistantAction): boolean {
    if (action.action !== 'create_item') return false
    const wanted = action.project_id?.trim()
    if (!wanted || idNamed(this.projects, wanted)) return false
    const { settings, store } = this.context
    const projects = listProjects(store).map(({ id, name }) => ({ id, label: name }))
    // Searched among all projects, not only those in reach, to tell a project that exists
    // elsewhere from one that does not exist at all.
    const project = projects.find(({ id }) => id === idNamed(projects, wanted))?.label
    const { uiLocale } = settings.onDevice()
    const reason = project ? 'llmTrouble.outOfReach' : 'llmTrouble.noSuchProject'
    this.refusals.push(t(uiLocale, reason, { title: action.title, project: project ?? wanted }))
    return true
  }

  private targetOf(wanted: string | undefined): string | undefined {
    const { projectId, reach } = this.scope
    return (
      idNamed(this.projects, wanted) ?? projectId ?? (reach.length === 1 ? reach[0]?.id : undefined)
    )
  }

  private get projects() {
    return this.scope.reach.map(({ id, name }) => ({ id, label: name }))
  }

  // Models take the shown name of a column or priority for its id. What means neither is left out.
  private withKnownNames<Fields extends Pick<UpdateItemFields, 'status' | 'priority'>>(
    { priority, status, ...fields }: Fields,
    projectId: string,
  ): Fields {
    // Status and priority are taken out of the fields and put back only as ids. So 'In progress'
    // becomes in_progress even where the column's stored label is Russian.
    const { columns } = boardsOf(this.context).boardOf(projectId)
    const { levels } = normalizePrioritySettings(this.context.settings.get().priorities)
    const columnId = idNamed(columns, status, each => kanbanColumnLabel(each, inEnglish))
    // The archived status is let through as it is, without being looked up among the board's
    // columns.
    const knownStatus = status === ARCHIVED_STATUS ? status : columnId
    const knownPriority = idNamed(levels, priority, each =>
      localizedPriorityLevelLabel(each, inEnglish),
    )
    return {
      ...fields,
      ...(knownStatus && { status: knownStatus }),
      ...(knownPriority && { priority: knownPriority }),
    } as Fields
  }
}

// Columns and priorities that nobody has renamed are stored in Russian.
const inEnglish: Translate = key => t('en', key)

function idNamed<Named extends { id: string; label: string }>(
  list: readonly Named[],
  wanted: string | undefined,
  otherLabel?: (each: Named) => string,
): string | undefined {
  const name = wanted?.trim().toLowerCase()
  // An exact id wins over an equal label of another entry. Labels are compared in lower case, the
  // stored one before the other one.
  return (
    list.find(({ id }) => id === wanted) ??
    list.find(({ label }) => label.toLowerCase() === name) ??
    list.find(each => otherLabel?.(each).toLowerCase() === name)
  )?.id
}

/**
 * The row holds all_day as a number, 1 for yes; the schedule functions get a boolean.
 */
export function datesOf({ all_day, ...row }: ItemRow) {
  return { ...row, all_day: all_day === 1 }
}

const DATES = ['due_date', 'due_end_date', 'scheduled_at', 'scheduled_end_at', 'all_day'] as const

function fieldsBefore(item: ItemRow, fields: UpdateItemFields): Partial<StoredFields> {
  // Fields that are not proposed stay out, so that editing them later does not block the proposal.
  // A proposal with only due_date records all five date columns, so a scheduled_at changed since
  // is noticed too.
  const names = new Set<string>(Object.keys(fields))
  // The fields of a date only make sense together.
  if (DATES.some(name => names.has(name))) for (const name of DATES) names.add(name)
  return Object.fromEntries(
    itemColumns.filter(name => names.has(name)).map(name => [name, item[name]]),
  ) as Partial<StoredFields>
}

function storeProposal(store: Store, proposal: StoredProposal): void {
  store.run(
    'INSERT INTO proposals (id, record) VALUES (?, ?)',
    proposal.actionId,
    JSON.stringify(proposal),
  )
}

// Null: it was carried out before.
export function requireProposal(store: Store, id: string): StoredProposal | null {
  // There are three outcomes: no row is an error, a row with an empty record was applied, and any
  // other gives the proposal back.
  const row = store.get<{ record: string | null }>('SELECT record FROM proposals WHERE id = ?', id)
  if (!row) throw new UserError('llmTrouble.noProposal')
  return row.record === null ? null : (JSON.parse(row.record) as StoredProposal)
}

/**
 * The row itself stays, so that a repeated call is not taken for one with an unknown id.
 */
export function markApplied(store: Store, id: string): void {
  store.run('UPDATE proposals SET record = NULL WHERE id = ?', id)
}

export function dropProposals(store: Store, ids: readonly string[]): void {
  // Applied ones keep their rows, whatever ids are passed. The ids go in as one JSON array, so a
  // single parameter serves a list of any length, an empty one included.
  store.run(
    'DELETE FROM proposals WHERE record IS NOT NULL AND id IN (SELECT value FROM json_each(?))',
    JSON.stringify(ids),
  )
}
