/*
 * Offers the model a few lookups and runs the ones it calls. The descriptions, with JSON schemas
 * made from the zod inputs, are built once when the module loads. A call then goes by its name
 * either to the reader defined here or to a shared tool, both bound to the reach of the scope. The
 * result holds a quoted and size-limited answer for the model, a summary for the user and the ids
 * of the items whose text was given.
 */
import { z } from 'zod'
import type { Basis } from '../../basis'
import type { OutsideDocuments } from '../../local-server/outside-documents'
import { Reach } from '../../mcp/reach'
import { tools as reading, summaryOf, type Tool } from '../../mcp/tools'
import type { Search } from '../../search/search'
import type { ToolCall, ToolDescription } from './completion'
import { quoted } from './quoting'
import { wholeText } from './read-text'
import type { Scope } from './scope'

type Needs = Basis & { outsideDocuments: OutsideDocuments; search: Search }

// What the model can look up by itself, in the projects of its question alone.

// Of a page in one answer.
const PART_CHARS = 30_000
// Of a list.
const LIST_CHARS = 30_000

const ReadItemSchema = z.object({
  id: z.string().min(1).max(2000).describe('id элемента или его адрес zelkora://'),
  offset: z.int().min(0).default(0).describe('с какого знака читать, если текст длинный'),
})

const READ_ITEM = {
  name: 'read_item',
  description:
    'Читает страницу, задачу или схему целиком, текст в Markdown. Нужен перед тем, как менять её текст. Длинный текст приходит частями: next_offset в ответе.',
  input: ReadItemSchema,
}

const DESCRIPTIONS: Readonly<Record<string, string>> = {
  search_items: 'Ищет страницы, задачи и схемы по словам в названиях, текстах и вложенных файлах.',
  project_outline:
    'Без project_id — список проектов. С ним — папки и элементы проекта, недавно изменённые первыми.',
  get_backlinks: 'Показывает, какие страницы, задачи и схемы ссылаются на элемент.',
}

/**
 * Each name in DESCRIPTIONS must exist among the shared tools: the cast hides a missing one from
 * the compiler, and loading the module would throw.
 */
export const toolDescriptions: readonly ToolDescription[] = [
  READ_ITEM,
  ...Object.entries(DESCRIPTIONS).map(([name, description]) => ({
    name,
    description,
    input: (reading.get(name) as Tool).input,
  })),
].map(({ description, input, name }) => {
  // The input side of a schema leaves fields with a default optional, so the model may omit
  // offset.
  const { $schema: _, ...parameters } = z.toJSONSchema(input, { io: 'input' })
  return { name, description, parameters }
})

export interface Looked {
  // For the model.
  answer: string
  // For the user: what was done.
  summary: string
  // Items of whose text something was given.
  sources: readonly string[]
  // The one that was read, not only found.
  readId?: string
}

export class Lookup {
  private readonly reach: Reach

  constructor(
    private readonly context: Needs,
    scope: Scope,
    // Gets the whole texts that were read.
    private readonly readBodies: Map<string, string>,
  ) {
    this.reach = new Reach(context, scope.reach)
  }

  /**
   * An unknown tool or input that doesn't fit is not thrown but told to the model as the answer,
   * so the turn goes on and it can call again.
   */
  async run({ input, name }: ToolCall): Promise<Looked> {
    const tool = name === READ_ITEM.name ? READ_ITEM : reading.get(name)
    if (!tool) return failed(summaryOf(this.context, 'lookup.noTool', name.slice(0, 50)))
    const given = tool.input.safeParse(parse(input))
    if (!given.success) return failed(summaryOf(this.context, 'lookup.unclear', name))
    if (tool === READ_ITEM) return this.read(ReadItemSchema.parse(given.data))
    const { found, summary } = await (tool as Tool).run(given.data, this.context, this.reach)
    // Items without an excerpt gave only their listing, so they don't become sources.
    const items = listIn(found)
    return {
      answer: quoted(found === null ? 'Ничего не найдено' : JSON.stringify(fitting(found, items))),
      summary,
      sources: items.flatMap(item => (item.excerpt ? item.id : [])),
    }
  }

  private async read({ id, offset }: z.output<typeof ReadItemSchema>): Promise<Looked> {
    const row = this.reach.item(id)
    const missing = (title: string) => failed(summaryOf(this.context, 'lookup.readMissing', title))
    if (!row) return missing(id.slice(0, 50))
    const text = await wholeText(this.context, row, this.readBodies, offset === 0 ? PART_CHARS : 0)
    // That took its time, and the page may have got a lock.
    if (!this.reach.item(row.id)) return missing(row.title)
    // A text of 70,000 characters comes in three parts: offset 0 gives next_offset 30,000, that
    // gives 60,000, and the last 10,000 come without next_offset.
    const end = offset + PART_CHARS
    const { status, title, type } = row
    const found = {
      ...{ id: row.id, type, title, status, text: text.slice(offset, end) },
      ...(text.length > end && { next_offset: end }),
    }
    return {
      answer: quoted(JSON.stringify(found)),
      summary: summaryOf(this.context, 'lookup.read', title),
      sources: [row.id],
      readId: row.id,
    }
  }
}

/**
 * The model and the user get the same words.
 */
function failed(summary: string): Looked {
  return { answer: summary, summary, sources: [] }
}

interface FoundItem {
  id: string
  excerpt?: string
}

function listIn(found: unknown): FoundItem[] {
  if (typeof found !== 'object' || found === null || !('items' in found)) return []
  return found.items as FoundItem[]
}

// A model reads only so much.
function fitting(found: unknown, items: readonly FoundItem[]): unknown {
  let chars = 0
  const count = items.findIndex(item => {
    chars += JSON.stringify(item).length
    return chars > LIST_CHARS
  })
  // Three items of 12,000 characters reach 36,000 at the third, so count is 2 and two are kept
  // with has_more. A first item that is too long by itself leaves an empty list.
  if (count < 0) return found
  return { ...(found as object), items: items.slice(0, count), has_more: true }
}

/**
 * A call without arguments counts as an empty object. Unreadable JSON becomes undefined, which an
 * object schema rejects, so run reports it as unclear.
 */
function parse(input: string): unknown {
  try {
    return JSON.parse(input || '{}')
  } catch {
    return undefined
  }
}
