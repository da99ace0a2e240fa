/*
 * Tells from a page's type and stored body which formats it can be exported to, how many pages it
 * embeds and whether it shows diagrams. The body is searched as a string, and a missing one counts
 * as empty.
 */
import type { PageExportFormat } from '../../shared/channels/export'
import { type Item, isPage, isTextPage } from '../../shared/records'

export type ExportFormat = PageExportFormat | 'md' | 'xlsx'

const PAGE_TABLE = /<table[\s>]/i
const DIAGRAM_EMBED = /data-diagram-id=|\[\[diagram:/

export function exportFormatsFor(
  item: Pick<Item, 'type' | 'body_format' | 'body'>,
): ExportFormat[] {
  if (!isPage(item)) return []
  if (isTextPage(item)) return ['native', 'html', 'pdf', 'png']
  const hasTable = PAGE_TABLE.test(item.body ?? '')
  return ['md', 'html', 'pdf', 'png', 'txt', ...(hasTable ? (['xlsx'] as const) : [])]
}

export function countPageEmbeds(item: Item): number {
  // Splitting gives one piece more than there are markers: two embeds make three pieces, so 2.
  return isTextPage(item) ? 0 : (item.body ?? '').split('class="note-page-embed"').length - 1
}

export function showsDiagrams(item: Item): boolean {
  return !isTextPage(item) && DIAGRAM_EMBED.test(item.body ?? '')
}
