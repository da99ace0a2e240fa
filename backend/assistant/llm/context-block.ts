import type { ChatContextFill } from '../../../shared/assistant/schemas'
import type { Label } from '../../../shared/records'
import { localDateString, localTimeString, safeParseISO } from '../../../shared/schedule/days'
import { resolveOccurrenceSchedule } from '../../../shared/schedule/occurrence-schedule'
import type { Basis } from '../../basis'

import { findItem, type ItemRow, readBody } from '../../items/rows'
import type { OutsideDocuments } from '../../local-server/outside-documents'
import type { Search } from '../../search/search'
import { bodyText } from '../../texts/body-text'
import { datesOf } from '../proposals/proposals'
import { attribute, quoted } from './quoting'
import { wholeText } from './read-text'
import type { Scope } from './scope'

type Needs = Basis & { outsideDocuments: OutsideDocuments; search: Search }

// What the model gets to read with a question, within the user's limit: the pinned items, one that
// the question names, the open one, those that know its words, then the newest. What doesn't fit is
// named by its title alone.

export interface ContextBlock {
  text: string
  fill: ChatContextFill
  // Items of whose text something was given.
  sources: ReadonlySet<string>
  // Those of them that the question is about. The others only go along.
  subjects: ReadonlySet<string>
}

export const CHARS_PER_TOKEN = 4
// Kept free for titles.
const TITLES_SHARE = 0.15
const RELATED_MAX = 12
// After so many texts that were too long the rest is named only: reading all would take too long.
const MISFITS_MAX = 10

export async function buildContext(
  context: Needs,
  scope: Scope,
  question: string,
  readBodies: Map<string, string>,
): Promise<ContextBlock> {
  const { contextTokenBudget } = context.settings.onDevice().llm
  const block = new Block(contextTokenBudget * CHARS_PER_TOKEN, context.now())

  // These can be asked to be changed, so their texts come in a form for that.
  const open = scope.open ? [scope.open] : []
  for (const { id } of [...scope.pinned, ...namedItems(context, scope, question), ...open]) {
    const row = findItem(context.store, id)
    if (!row || block.has(id)) continue
    const text = row.locked ? '' : await wholeText(context, row, readBodies, block.room)
    // The page may have got a lock meanwhile.
    const now = findItem(context.store, id)
    if (now) block.add(now, now.locked ? '' : text)
    if (!block.sources.has(id)) readBodies.delete(id)
  }

  const subjects = new Set(block.sources)
  const projectIds = scope.projects.map(project => project.id)
  const related = await context.search.ask({
    kind: 'related',
    ...{ question, projectIds, limit: RELATED_MAX },
  })
  for (const id of related) {
    const row = findItem(context.store, id)
    if (row) block.add(row, textOf(context, row))
  }
  for (const row of newestItems(context, projectIds)) {
    if (!block.hasRoom) break
    block.add(row, block.takesTexts ? textOf(context, row) : null)
  }
  return { ...block.done(contextTokenBudget), subjects }
}

function textOf({ store }: Basis, row: ItemRow): string {
  return row.locked ? '' : bodyText(row.type, row.body_format, readBody(store, row.id))
}

function namedItems({ store }: Basis, { reach }: Scope, question: string): ItemRow[] {
  const ids = [...question.matchAll(/#([tnmd]_[a-z0-9]+)/gi)].map(([, id = '']) => id.toLowerCase())
  return [...new Set(ids)].slice(0, RELATED_MAX).flatMap(id => {
    const row = findItem(store, id)
    return row && reach.some(project => project.id === row.project_id) ? row : []
  })
}

const ROWS_AT_ONCE = 100

function* newestItems({ store }: Basis, projectIds: readonly string[]): Generator<ItemRow> {
  for (let read = 0; ; read += ROWS_AT_ONCE) {
    const rows = store.all<ItemRow>(
      `SELECT * FROM items INDEXED BY items_by_change
       WHERE deleted_at IS NULL AND +project_id IN (SELECT value FROM json_each(?))
       ORDER BY updated_at DESC, id LIMIT ? OFFSET ?`,
      ...[JSON.stringify(projectIds), ROWS_AT_ONCE, read],
    )
    yield* rows
    if (rows.length < ROWS_AT_ONCE) return
  }
}

class Block {
  private readonly parts = new Map<string, string>()
  readonly sources = new Set<string>()
  private used = 0
  private truncated = 0
  private misfits = 0

  constructor(
    private readonly maxChars: number,
    private readonly now: Date,
  ) {}

  has(id: string): boolean {
    return this.parts.has(id)
  }

  get hasRoom(): boolean {
    return this.used < this.maxChars
  }

  // How many letters there is room for, in one more text.
  get room(): number {
    return this.maxChars * (1 - TITLES_SHARE) - this.used
  }

  get takesTexts(): boolean {
    return this.misfits < MISFITS_MAX && this.room > 0
  }

  // Null: the text was not even read.
  add(row: ItemRow, text: string | null): void {
    if (this.has(row.id)) return
    const head = headOf(row, this.now)
    const whole = text && `<item ${head}>\n${quoted(text)}\n</item>`
    if (whole && whole.length <= this.room) {
      this.put(row.id, whole)
      this.sources.add(row.id)
      return
    }
    const title = `<item ${head}/>`
    if (this.used + title.length > this.maxChars) {
      this.used = this.maxChars
      return
    }
    if (text) this.misfits += 1
    if (text !== '') this.truncated += 1
    this.put(row.id, title)
  }

  done(budgetTokens: number): Omit<ContextBlock, 'subjects'> {
    const text = [...this.parts.values()].join('\n')
    return {
      text,
      sources: this.sources,
      fill: {
        contextTokens: Math.ceil(text.length / CHARS_PER_TOKEN),
        budgetTokens,
        budgetApplied: true,
        truncatedItems: this.truncated,
        totalItems: this.parts.size,
      },
    }
  }

  private put(id: string, part: string): void {
    this.parts.set(id, part)
    this.used += part.length + 1
  }
}

// The model knows the user's time, but not how far it is from the stored one.
function localMoment(text: string | null | undefined): string {
  const moment = safeParseISO(text)
  return moment ? `${localDateString(moment)}T${localTimeString(moment)}` : ''
}

function headOf(row: ItemRow, now: Date): string {
  const { id, priority, project_id: project, status, title, type } = row
  const fields: Record<string, string> = { id, type, title, project }
  if (row.locked) fields.locked = 'yes'
  else {
    if (type === 'task') Object.assign(fields, { status, priority })
    const { schedule } = resolveOccurrenceSchedule(datesOf(row), now)
    fields.due = schedule.due_date ?? localMoment(schedule.scheduled_at)
    fields.labels = (JSON.parse(row.labels) as Label[]).map(({ name }) => name).join(', ')
  }
  return Object.entries(fields)
    .filter(([, value]) => value !== '')
    .map(([name, value]) => `${name}="${attribute(value)}"`)
    .join(' ')
}
