/*
 * Builds the HTML of the site's index pages and the line of facts for a card's own page. A project
 * index splits its entries into cards, listed by board column, and the rest, listed by sidebar
 * folder; the root index lists the projects by space. Hrefs are relative to the page that holds
 * them, which is why its relPath is passed down to the sections.
 */
import { ARCHIVED_STATUS, type KanbanColumn } from '../../../shared/board/columns'
import { sortBoardItems } from '../../../shared/board/order-keys'
import { escapeText } from '../../../shared/editor/html-text'
import type { Item, ItemSummary, Project } from '../../../shared/records'
import { buildItemFolderTree, type ItemFolderNode } from '../../projects'
import { translateCached as t } from '../../ui'
import { hrefBetween } from '../file-names'
import { type Boards, columnLabel, columnsOf, dateLabel, isCard, repeatLabel } from '../task-facts'
import { heading, link, metaLine } from './site-document'
import type { SiteExportEntry, SiteExportInput } from './site-plan'

// What leads to the pages of the site, and what their cards say.

export function pageMetaLine(
  item: Item | ItemSummary,
  place: (Boards & { project: Project }) | null,
): string {
  if (!isCard(item) || !place) return ''
  const column = columnLabel(item.status, columnsOf(place.project, place))
  // Empty labels are filtered out, so a card without a date shows just its column, with no loose
  // separator.
  return metaLine([column, dueLabel(item)].filter(Boolean).join(' · '))
}

export function projectIndexBody(
  project: Project,
  relPath: string,
  entries: readonly SiteExportEntry[],
  content: SiteExportInput,
): string {
  const cards = entries.filter(({ item }) => isCard(item))
  const others = entries.filter(({ item }) => !isCard(item))
  const folders = buildItemFolderTree([...(content.foldersByProject.get(project.id) ?? [])])
  return [
    heading(project.name, archivedSuffix(project)),
    cards.length > 0 && boardSectionHtml(cards, relPath, columnsOf(project, content)),
    others.length > 0 && treeSectionHtml(others, relPath, folders),
  ]
    .filter(Boolean)
    .join('\n')
}

export function rootIndexBody(
  projects: readonly Project[],
  indexes: ReadonlyMap<string, string>,
  { exportedAt, spaces }: SiteExportInput,
  notes: readonly string[],
): string {
  const entry = (project: Project) => {
    const href = hrefBetween('index.html', indexes.get(project.id) ?? '')
    return `<li>${link(href, project.name)}${archivedSuffix(project)}</li>`
  }
  const spaceIds = new Set(spaces.map(({ id }) => id))
  // A project whose folder_id names no known space is listed here, otherwise it would appear
  // nowhere on the index.
  const outside = projects.filter(({ folder_id }) => !folder_id || !spaceIds.has(folder_id))
  // Sorted on a copy, because sort changes the array it is called on. Spaces without projects give
  // an empty string and so no entry.
  const groups = [...spaces]
    .sort((a, b) => a.sort_order - b.sort_order)
    .map(({ id, name }) => {
      const inside = projects.filter(({ folder_id }) => folder_id === id)
      return inside.length > 0 ? folderEntry(name, inside.map(entry).join('')) : ''
    })
  return [
    heading(t('siteExport.indexTitle')),
    metaLine(t('siteExport.exportedAt', { date: exportedAt })),
    ...notes.map(metaLine),
    tree(outside.map(entry).join('') + groups.join('')),
  ].join('\n')
}

function boardSectionHtml(
  cards: readonly SiteExportEntry[],
  relPath: string,
  columns: readonly KanbanColumn[],
): string {
  const entries = new Map(cards.map(entry => [entry.item.id, entry]))
  const sorted = sortBoardItems(cards.map(({ item }) => item))
  const statuses = new Set(sorted.map(({ status }) => status ?? ''))
  const known = columns.map(({ id }) => id).filter(id => statuses.has(id))
  const others = [...statuses].filter(id => !known.includes(id) && id !== ARCHIVED_STATUS)
  const archived = statuses.has(ARCHIVED_STATUS) ? [ARCHIVED_STATUS] : []
  const lists = [...known, ...others, ...archived].map(status => {
    const inside = sorted.filter(item => (item.status ?? '') === status)
    const rows = inside.map(item => {
      const due = dueLabel(item)
      // An empty due stays an empty string here, so the row gets no marker.
      const marker = due && ` <span class="site-marker">— ${escapeText(due)}</span>`
      const target = entries.get(item.id)?.relPath ?? ''
      return `<li>${link(hrefBetween(relPath, target), item.title)}${marker}</li>`
    })
    const caption = escapeText(columnLabel(status, columns))
    return `<div class="site-board-col">${caption}</div>\n<ul class="site-board">${rows.join('')}</ul>`
  })
  return `<h2>${escapeText(t('siteExport.board'))}</h2>\n${lists.join('\n')}`
}

function treeSectionHtml(
  entries: readonly SiteExportEntry[],
  relPath: string,
  folders: readonly ItemFolderNode[],
): string {
  const inFolder = (id: string) => entries.filter(({ item }) => item.sidebar_folder_id === id)
  const rows = (inside: readonly SiteExportEntry[]) =>
    inside
      .map(({ item, picture, relPath: target }) => {
        return `<li>${picture ? '◇ ' : ''}${link(hrefBetween(relPath, target), item.title)}</li>`
      })
      .join('')
  // Filled by folderRows as it walks the tree, so the rows below must be built before the pages at
  // the top are picked. If a page names folder f9 and the tree has no f9, that id never enters the
  // set and the page lands at the top, as does a page without a folder.
  const shown = new Set<string>()
  const folderRows = (nodes: readonly ItemFolderNode[]): string =>
    nodes
      .map(({ id, name, children }) => {
        shown.add(id)
        return folderEntry(name, rows(inFolder(id)) + folderRows(children))
      })
      .join('')
  const below = folderRows(folders)
  // Pages whose folder is gone stand at the top too.
  const atTop = entries.filter(({ item }) => !shown.has(item.sidebar_folder_id ?? ''))
  return `<h2>${escapeText(t('siteExport.pagesTree'))}</h2>\n${tree(rows(atTop) + below)}`
}

function folderEntry(name: string, inside: string): string {
  return `<li><span class="site-folder">${escapeText(name)}</span>${tree(inside)}</li>`
}

function tree(rows: string): string {
  return `<ul class="site-tree">${rows}</ul>`
}

/**
 * Returned as finished markup with its text already escaped, so callers append it as it is.
 */
function archivedSuffix({ status }: Project): string {
  if (status !== 'archived') return ''
  return ` <span class="site-project-suffix">${escapeText(t('siteExport.archivedSuffix'))}</span>`
}

function dueLabel(item: ItemSummary): string {
  const date = dateLabel(item)
  // No date, no label, even if the item repeats. With both, the result reads like срок 05.03.2026,
  // 14:00–15:00 · Каждые 2 недели: чт.
  return date && [t('siteExport.due', { date }), repeatLabel(item)].filter(Boolean).join(' · ')
}
