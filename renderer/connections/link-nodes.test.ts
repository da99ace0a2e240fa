/*
 * Checks how a graph is turned into the two lists of links, and how these are counted, on a small
 * graph built by hand.
 */
import { expect, it } from 'vitest'
import type { LinkGraphNode } from '../../shared/items/lists'
import { countLinks, deriveListSections } from './link-nodes'

/**
 * Fills in a page one step from the centre; a test names only the fields that matter to it.
 */
function node(id: string, fields: Partial<LinkGraphNode>): LinkGraphNode {
  return {
    id,
    depth: 1,
    type: 'note',
    body_format: 'html',
    language: 'plain',
    title: id,
    project_name: '',
    locked: false,
    updated_at: '2026-01-01T00:00:00.000Z',
    out_count: 0,
    in_count: 0,
    has_more: false,
    ...fields,
  }
}

it('lists a page that refers back in both sections, and counts what leads on from it', () => {
  const sections = deriveListSections({
    center: 'a',
    nodes: [
      node('a', { depth: 0 }),
      node('both', { out_count: 2, in_count: 4 }),
      node('to', { in_count: 1 }),
      node('far', { depth: 2 }),
    ],
    edges: [
      { source: 'a', target: 'both' },
      { source: 'both', target: 'a' },
      { source: 'a', target: 'to' },
      { source: 'both', target: 'far' },
    ],
  })
  // "both" has 2 + 4 links, less the two that join it to "a": 4 lead on. "to" has 1 - 1 = 0. "far"
  // doesn't touch the centre and is in neither list.
  const rows = (list: typeof sections.outbound) => list.map(row => [row.id, row.beyond])
  expect(rows(sections.outbound)).toEqual([
    ['both', 4],
    ['to', 0],
  ])
  expect(rows(sections.backlinks)).toEqual([['both', 4]])
  expect(countLinks(sections)).toBe(3)
})
