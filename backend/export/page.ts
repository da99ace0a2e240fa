/*
 * Exports one page to a file that the user chooses, in the wanted format. The item is checked, the
 * path is chosen, the item is checked again, and then the content is made and written. The answer
 * carries the path and, if it is above zero, the number of attached files left out.
 */
import type { AnswerOf, ParsedPayloadOf } from '../../shared/channels/channel'
import type { exportChannels } from '../../shared/channels/export'
import type { Basis, Sender } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { writeWhole } from '../disk/write-whole'
import { UserError } from '../errors'
import { chooseFile } from '../files/choose-file'
import { filesOf } from '../files/records'
import type { ReplaceQuestions } from '../files/replace-questions'
import { standalonePage } from '../files/standalone-page'
import { type ItemRow, isGated, readBody, requireItem } from '../items/rows'
import { panelOf, paperPage, readablePage, withNamesOfEmbeds } from '../print/readable-page'
import type { Sync } from '../sync/service/sync'
import { documentText } from './document-text'

type Needs = Basis & { blobs: BlobFiles; sync: Sync }

type PageExport = (typeof exportChannels)['export:page']

export async function exportPage(
  { itemId, format, suggestedName, drawings }: ParsedPayloadOf<PageExport>,
  context: Needs & { replaceQuestions: ReplaceQuestions },
  sender: Sender,
): Promise<AnswerOf<PageExport>> {
  // Refuses before the dialog opens, so nobody picks a path for an export that can't happen. The
  // row is not kept: the one read after the dialog is written.
  requireExportable(context, itemId)
  const destPath = await chooseFile(context, sender, suggestedName)
  if (!destPath) return null
  // The user chose for minutes perhaps.
  const item = requireExportable(context, itemId)
  // Comes after the choice, so a cancelled dialog announces nothing. It goes with the two formats
  // that the host draws.
  if (format === 'pdf' || format === 'png') context.emit('export:page-begun', {}, sender.id)
  const droppedAttachments = await write(context, item, { format, drawings }, destPath)
  return { destPath, ...(droppedAttachments > 0 && { droppedAttachments }) }
}

/**
 * Throws for a diagram or a gated page, so callers get a row that may be exported at that moment.
 */
function requireExportable(context: Basis, itemId: string): ItemRow {
  const item = requireItem(context.store, itemId)
  if (item.type === 'diagram') throw new UserError('mdExport.onlyPages')
  if (isGated(context, item)) throw new UserError('markdownExport.pageLocked')
  return item
}

// Answers how many attached files are not in it.
async function write(
  context: Needs,
  item: ItemRow,
  { format, drawings }: Pick<ParsedPayloadOf<PageExport>, 'format' | 'drawings'>,
  path: string,
): Promise<number> {
  if (format === 'native' || format === 'txt') {
    const body = readBody(context.store, item.id)
    // Only an HTML body asked for as "txt" is converted. "native", and "txt" of another body
    // format, write the body as it is stored.
    const isDocument = format === 'txt' && item.body_format === 'html'
    // A function, so that the panel and the names of embeds are worked out for the converted text
    // alone.
    const page = () => withNamesOfEmbeds(context, body + panelOf(context, item, body))
    await writeWhole(path, isDocument ? documentText(page()) : body)
    // A body written as stored takes no attached file along, so all of them count.
    return isDocument ? 0 : filesOf(context.store, item.id).length
  }
  const page = await readablePage(context, item, { drawings, isPaper: format !== 'html' })
  await writeWhole(
    path,
    format === 'html'
      ? standalonePage(context, page)
      : await context.host.paper.draw(paperPage(page), format),
  )
  return page.fileCount
}
