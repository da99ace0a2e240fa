/*
 * Builds the graph of links around one item, and the rows of the items that link to it. linkGraph
 * widens from the focus in two steps and records each item's distance in one map, which then
 * decides what counts as new, which edges are drawn and where there is more to open. Links are
 * looked up through two functions that hold back what a gated item refers to. Their results are
 * kept for the length of one call, since the same item is asked about several times.
 */
import { detectCodeLanguage } from '../../shared/code/detection'
import type { ItemLinkRow, LinkGraph, LinkGraphNode, LinkListRow } from '../../shared/items/lists'
import type { Basis } from '../basis'
import { textOfHtml } from '../texts/body-text'
import { linkedIds, linkingIds } from './links'
import { findItem, type ItemRow, isGated, readBody } from './rows'

const NEAR_MAX = 40
const FAR_MAX = 80
const SNIPPET_CHARS = 160

export function itemLinkRows(context: Basis, id: string): ItemLinkRow[] {
  return openLinkingIds(context, id).flatMap(source => {
    const row = context.store.get<ItemLinkRow>(
      `SELECT items.id, slug, title, type, project_id, projects.name AS project_name
       FROM items JOIN projects ON projects.id = items.project_id WHERE items.id = ?`,
      source,
    )
    // A source without a row or a project gives nothing and leaves no hole in the list.
    return row ? [row] : []
  })
}

// The focus, what it is linked with in either direction, and one step beyond.
export function linkGraph(context: Basis, id: string): LinkGraph | null {
  const focus = findItem(context.store, id)
  if (!focus) return null

  const links = new Map<string, { out: string[]; in: string[] }>()
  function linksOf(itemId: string) {
    let found = links.get(itemId)
    if (!found) {
      found = { out: openLinkedIds(context, itemId), in: openLinkingIds(context, itemId) }
      links.set(itemId, found)
    }
    return found
  }
  const neighbours = (itemId: string) => [...linksOf(itemId).out, ...linksOf(itemId).in]

  const depths = new Map([[id, 0]])
  // The focus is already in depths, so it can't come back as its own neighbour. No limit is given,
  // since the outbound and backlink lists need all linked items; only the drawn nodes are cut to
  // 40.
  const linked = newest(context, neighbours(id), depths)
  const near = linked.slice(0, NEAR_MAX)
  for (const row of near) depths.set(row.id, 1)
  // Depth 1 must be recorded before this, or the near items would come back as second-step ones.
  const far = newest(
    context,
    near.flatMap(row => neighbours(row.id)),
    depths,
    FAR_MAX,
  )
  for (const row of far) depths.set(row.id, 2)

  // An item linked in both directions stands twice in neighbours, so it adds 2 to beyond.
  const list = linked.map(row => ({
    ...listed(context, row),
    beyond: neighbours(row.id).filter(other => other !== id).length,
  }))
  const among = (ids: string[]) => {
    const wanted = new Set(ids)
    return list.filter(row => wanted.has(row.id))
  }

  const rows = [focus, ...near, ...far]
  return {
    center: id,
    nodes: rows.map(row => {
      // With 45 linked items, those cut off are missing from depths unless the second step brings
      // them in, and they keep has_more true on the focus.
      const own = linksOf(row.id)
      return {
        ...nodeOf(context, row),
        depth: depths.get(row.id) ?? 0,
        out_count: own.out.length,
        in_count: own.in.length,
        has_more: neighbours(row.id).some(other => !depths.has(other)),
      }
    }),
    edges: rows.flatMap(row =>
      linksOf(row.id)
        .out.filter(target => depths.has(target))
        .map(target => ({ source: row.id, target })),
    ),
    outbound: among(linksOf(id).out),
    backlinks: among(linksOf(id).in),
  }
}

// What a page with a lock refers to is content of its hidden body.
function openLinkedIds(context: Basis, id: string): string[] {
  const row = findItem(context.store, id)
  return row && !isGated(context, row) ? linkedIds(context.store, id) : []
}

function openLinkingIds(context: Basis, id: string): string[] {
  return linkingIds(context.store, id).filter(source => {
    const row = findItem(context.store, source)
    return row !== undefined && !isGated(context, row)
  })
}

function newest(
  context: Basis,
  ids: string[],
  known: ReadonlyMap<string, number>,
  most = -1,
): ItemRow[] {
  // SQLite takes a negative LIMIT as none. The ids may repeat, as IN still gives each row once.
  return context.store.all<ItemRow>(
    `SELECT * FROM items WHERE deleted_at IS NULL AND id IN (SELECT value FROM json_each(?))
     ORDER BY updated_at DESC, id LIMIT ?`,
    JSON.stringify(ids.filter(id => !known.has(id))),
    most,
  )
}

function listed(context: Basis, row: ItemRow): Omit<LinkListRow, 'beyond'> {
  const project = context.store.get<{ name: string }>(
    'SELECT name FROM projects WHERE id = ?',
    row.project_id,
  )
  const { id, type, body_format, title } = row
  return { id, type, body_format, title, project_name: project?.name ?? '' }
}

function nodeOf(
  context: Basis,
  row: ItemRow,
): Omit<LinkGraphNode, 'depth' | 'out_count' | 'in_count' | 'has_more'> {
  const node = {
    ...listed(context, row),
    language: row.language ?? 'plain',
    locked: row.locked === 1,
    updated_at: row.updated_at,
  }
  // A gated row leaves before its body is read, so neither a snippet nor a detected language gives
  // its content away.
  if (row.type === 'diagram' || isGated(context, row)) return node
  const body = readBody(context.store, row.id)
  if (row.body_format === 'text') {
    node.language = row.language ?? detectCodeLanguage(row.title, body) ?? 'plain'
  }
  // A snippet needs the beginning only.
  const start = body.slice(0, 20_000)
  const text = row.body_format === 'text' ? start : textOfHtml(start)
  const snippet = text.replace(/\s+/g, ' ').trim().slice(0, SNIPPET_CHARS)
  return snippet ? { ...node, snippet } : node
}
