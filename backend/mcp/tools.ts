/*
 * Defines the tools that an assistant can call: search, reading one item, the outline of a
 * project, and backlinks. Each gets parsed input, the backend's context and the `reach` of the
 * client, and answers with what it found and a line for the log. Items and projects are looked up
 * through `reach`, and bodies pass `withoutOthers` before their text is given out, so a new tool
 * has to take the same way. `shortForm` gives items the same shape in each answer, which lets an
 * id from one tool be used in the next.
 */
import { z } from 'zod'
import type { LinkTarget } from '../../shared/editor'
import { uriOfItem } from '../../shared/items/uri'
import { foldCase } from '../../shared/text/fold-letters'
import { type MessageKey, t } from '../../shared/translate'
import type { Basis } from '../basis'
import { listItemFolders } from '../item-folders/store'
import { linkingIds } from '../items/links'
import { type ItemRow, readBody } from '../items/rows'
import type { OutsideDocuments } from '../local-server/outside-documents'
import { criteriaOf } from '../search/criteria'
import { excerptOf, findWord } from '../search/excerpt'
import type { Search } from '../search/search'
import { searchedWords, tellingWords } from '../search/words'
import { asTyped, bodyText } from '../texts/body-text'
import type { Reach } from './reach'

// What assistants can ask for. Nothing here writes.

export interface ReadingNeeds extends Basis {
  outsideDocuments: OutsideDocuments
  search: Search
}

export interface ToolAnswer {
  // Null: nothing within its reach.
  found: unknown
  // For the log.
  summary: string
}

export interface Tool<Input extends z.ZodObject = z.ZodObject> {
  description: string
  input: Input
  run(input: z.output<Input>, context: ReadingNeeds, reach: Reach): ToolAnswer | Promise<ToolAnswer>
}

/**
 * The words are in the language of the user's interface, not of the client, because they go to the
 * log.
 */
export function summaryOf({ settings }: Basis, key: MessageKey, name: string, count = 0): string {
  return t(settings.onDevice().uiLocale, key, { name, count })
}

const ref = z.string().min(1).max(2000).describe('The id of an item, or its zelkora:// address')
const SEARCH_MAX = 50
// Of a page in one answer. The rest can be asked for.
const PART_CHARS = 50_000
/**
 * More rows than this are cut off, and `has_more` tells the client so.
 */
const OUTLINE_MAX = 2000

const searchItems = tool({
  description:
    'Finds pages, tasks and diagrams by words in their titles, texts and attached files. The best matches come first.',
  input: z.object({
    query: z.string().min(1).max(1000),
    project_id: z.string().max(128).optional(),
    limit: z.int().min(1).max(SEARCH_MAX).default(20),
  }),
  async run({ limit, project_id, query }, context, reach) {
    // Without a `project_id` each id is compared with itself, so every project within reach stays.
    // An unknown one leaves an empty list, and the search isn't asked at all.
    const projects = reach.projects.filter(({ id }) => id === (project_id ?? id))
    const criteria = criteriaOf(
      context,
      { query, scope: 'all', sort: 'relevance', limit },
      projects,
    )
    // A query can itself ask for locked items. Those aren't given out here, so the answer is empty
    // rather than a search with that wish dropped.
    const isHopeless = projects.length === 0 || criteria.locked === true
    const hits = isHopeless
      ? []
      : await context.search.ask({
          kind: 'items',
          criteria: {
            ...criteria,
            projectIds: criteria.projectIds ?? projects.map(({ id }) => id),
            locked: false,
          },
        })
    // The same words serve to check a hit again and to cut its excerpt below.
    const words = tellingWords(searchedWords(criteria.text))
    const items = hits.flatMap(({ id, excerpt }) => {
      // The item may have changed since.
      const row = reach.item(id)
      // Dropped without a word, so the number in the summary counts what is really given out.
      if (!row) return []
      const body = readBody(context.store, id)
      const shown = reach.withoutOthers(row, body)
      // An unchanged body means that nothing was hidden, so the excerpt from the search can be
      // passed on as it is.
      if (shown === body) return [{ ...shortForm(row, reach), ...(excerpt && { excerpt }) }]
      // Found by the title of an item out of reach, it would tell that title.
      const visible = asTyped(bodyText(row.type, row.body_format, shown))
      // Title and text are joined by a line break, so that no word is found across the border of
      // the two. Both are folded because `findWord` gets folded text here.
      const folded = foldCase(`${asTyped(row.title)}\n${visible}`)
      // Every word must still be found in what is left. If one stood only in a removed title, the
      // hit itself would give it away.
      if (!words.every(word => findWord(folded, word))) return []
      // The excerpt is cut anew from the visible text, since the one from the search may contain
      // what was removed.
      const text = excerptOf(visible, words)
      return [{ ...shortForm(row, reach), ...(text && { excerpt: text }) }]
    })
    // No items become null rather than an empty list: the client reads "Not found", and the log
    // notes no hit.
    return {
      found: items.length > 0 ? { items } : null,
      summary: summaryOf(context, 'lookup.found', query, items.length),
    }
  },
})

const readItem = tool({
  description:
    'Reads one page, task or diagram. Pages are given as Markdown. A long text comes in parts: ask again with the `next_offset` of the answer.',
  input: z.object({ id: ref, offset: z.int().min(0).default(0) }),
  async run({ id, offset }, context, reach) {
    const row = reach.item(id)
    // An item that is gone and one out of reach get the same answer, so the client can't tell them
    // apart.
    if (!row) return { found: null, summary: summaryOf(context, 'lookup.readMissing', id) }
    const text = await textOf(context, reach, row)
    // For a text of 120,000 characters the answers start at 0, 50,000 and 100,000. The first two
    // carry `next_offset`, the last doesn't. An offset beyond the end gives an empty text. The
    // text is made anew for each part, so a change in between can shift the borders.
    const end = offset + PART_CHARS
    return {
      found: {
        ...shortForm(row, reach),
        priority: row.priority,
        labels: (JSON.parse(row.labels) as { name: string }[]).map(({ name }) => name),
        ...given('due_date', row.due_date),
        ...given('scheduled_at', row.scheduled_at),
        checklist: JSON.parse(row.checklist),
        created_at: row.created_at,
        text: text.slice(offset, end),
        ...(text.length > end && { next_offset: end }),
      },
      summary: summaryOf(context, 'lookup.read', row.title),
    }
  },
})

const projectOutline = tool({
  description:
    'Without `project_id` lists the projects. With it lists the folders and items of one project, the newest changes first.',
  input: z.object({ project_id: z.string().max(128).optional() }),
  run({ project_id }, context, reach) {
    const { store } = context
    // Only a missing id asks for the list. An empty string is taken as an id and looked up.
    if (project_id === undefined) {
      const projects = reach.projects.map(({ goal, id, name, status }) => ({
        ...{ id, name, status },
        ...given('goal', goal),
      }))
      return {
        found: projects.length > 0 ? { projects } : null,
        summary: summaryOf(context, 'lookup.projects', '', projects.length),
      }
    }
    // Looked up through `reach` before the query below, which itself knows nothing of the client's
    // reach and filters by project alone.
    const project = reach.project(project_id)
    if (!project)
      return { found: null, summary: summaryOf(context, 'lookup.outlineMissing', project_id) }
    // One row more than is shown: row 2001 isn't given out but proves that there are more. The id
    // as second key keeps the order stable for items changed at the same moment.
    const rows = store.all<ItemRow>(
      `SELECT * FROM items WHERE project_id = ? AND deleted_at IS NULL AND locked = 0
       ORDER BY updated_at DESC, id LIMIT ?`,
      project.id,
      OUTLINE_MAX + 1,
    )
    return {
      found: {
        project: { id: project.id, name: project.name },
        folders: listItemFolders(store, project.id).map(({ id, name, parent_id }) => ({
          ...{ id, name },
          ...given('parent_id', parent_id),
        })),
        items: rows.slice(0, OUTLINE_MAX).map(row => ({
          ...shortForm(row, reach),
          ...given('folder_id', row.sidebar_folder_id),
        })),
        ...(rows.length > OUTLINE_MAX && { has_more: true }),
      },
      summary: summaryOf(context, 'lookup.outline', project.name),
    }
  },
})

const getBacklinks = tool({
  description: 'Lists the pages, tasks and diagrams that link to an item.',
  input: z.object({ id: ref }),
  run({ id }, context, reach) {
    const { store } = context
    const row = reach.item(id)
    if (!row) return { found: null, summary: summaryOf(context, 'lookup.linksMissing', id) }
    // Sources out of reach are left out of the list and of the count, so neither tells that they
    // exist.
    const items = linkingIds(store, row.id).flatMap(source => {
      const linking = reach.item(source)
      return linking ? [shortForm(linking, reach)] : []
    })
    // An item that nothing links to gives an empty list, not null: the item itself was found.
    return {
      found: { items },
      summary: summaryOf(context, 'lookup.links', row.title, items.length),
    }
  },
})

export const tools: ReadonlyMap<string, Tool> = new Map([
  ['search_items', searchItems],
  ['read_item', readItem],
  ['project_outline', projectOutline],
  ['get_backlinks', getBacklinks],
])

// The input is parsed by the tool's own schema before it runs.
function tool<Input extends z.ZodObject>(definition: Tool<Input>): Tool {
  // Each tool's `run` takes its own input type, so the tools don't fit one map by type. The cast
  // gives up that check, and callers must parse with `input` of the same tool before they call
  // `run`.
  return definition as unknown as Tool
}

/**
 * For a project without a name in reach, `name` is undefined and drops out when the answer becomes
 * JSON.
 */
function shortForm(row: ItemRow, reach: Reach) {
  const { id, project_id, status, title, type, updated_at } = row
  return {
    ...{ id, type, title, status, updated_at },
    project: { id: project_id, name: reach.project(project_id)?.name },
    url: uriOfItem(row),
  }
}

/**
 * Made to be spread into an answer: an empty value adds no key at all, which keeps answers short.
 * Zero and false are kept.
 */
function given<Name extends string, Value>(name: Name, value: Value | null | undefined) {
  return value === null || value === undefined || value === '' ? {} : { [name]: value }
}

/**
 * Diagrams and plain texts are turned into text directly; other bodies are converted from HTML to
 * Markdown.
 */
async function textOf(context: ReadingNeeds, reach: Reach, row: ItemRow): Promise<string> {
  // Comes before both ways out, so neither a diagram nor a page can be given out with its hidden
  // parts.
  const body = reach.withoutOthers(row, readBody(context.store, row.id))
  if (row.type === 'diagram' || row.body_format === 'text') {
    return bodyText(row.type, row.body_format, body)
  }
  const items = new Map<string, LinkTarget>()
  // Collects the address and current title of each item that the body names. Those out of reach
  // don't get into the map, so the converter isn't given their titles.
  for (const [, id = ''] of body.matchAll(NAMED_ITEM)) {
    const linked = reach.item(id)
    if (linked) items.set(id, { href: uriOfItem(linked), title: linked.title })
  }
  return context.outsideDocuments.convert({ to: 'markdown', html: body, items })
}

/**
 * Takes the id up to the next double quote from any of the three attributes. The leading space
 * keeps it from matching the end of a longer attribute name.
 */
const NAMED_ITEM = / data-(?:diagram|page|zelkora-item)-id="([^"]*)"/g
