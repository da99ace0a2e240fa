/*
 * Lets a file or a page be dragged out of the window as a file. A request first becomes a name and
 * a way to get the content; the window is then offered a path under that name, and only a drag
 * that has begun gets the content written there. Pages become HTML, diagram or text files by their
 * type and format.
 */
import type { Readable } from 'node:stream'
import type { AnswerOf, ParsedPayloadOf } from '../../shared/channels/channel'
import type { fileChannels } from '../../shared/channels/files'
import { detectCodeLanguage } from '../../shared/code/detection'
import {
  fileExtensionOf,
  isNoteCodeLanguage,
  LANG_FILE_EXT,
  TEXT_FILE_EXTENSIONS,
} from '../../shared/code/languages'
import { EXCALIDRAW_FILE_EXTENSION, parseDiagramItemBody } from '../../shared/pages/diagram-body'
import { shownFileName } from '../../shared/text/file-names'
import { type MessageKey, t } from '../../shared/translate'
import type { Basis } from '../basis'
import type { BlobFiles } from '../blobs/blob-files'
import { type ItemRow, isGated, readBody, requireItem } from '../items/rows'
import { readablePage } from '../print/readable-page'
import type { Sync } from '../sync/service/sync'
import { exportFileName } from './export-file-name'
import { contentOfCopy, requireCopy } from './hand-out'
import { lend, pathForCopy } from './lent'
import { standalonePage } from './standalone-page'

type Needs = Basis & { blobs: BlobFiles; sync: Sync }

type DragOut = (typeof fileChannels)['files:drag-out']
type ShownFile = Extract<ParsedPayloadOf<DragOut>, { kind: 'file' }>

// The mouse gets the name of a file at once, and the file its content when the drag has
// begun: most such presses are clicks.
export async function dragOut(
  request: ParsedPayloadOf<DragOut>,
  context: Needs,
): Promise<AnswerOf<DragOut>> {
  const { home, host, settings } = context
  const refusal = (key: MessageKey) => {
    const message = t(settings.onDevice().uiLocale, key)
    return { ok: false, reason: 'error', message } as const
  }
  const dragged =
    request.kind === 'file' ? fileToDrag(context, request) : itemToDrag(context, request.itemId)
  // Only a page can yield null here; an attached file that can't be had is left to requireCopy.
  if (!dragged) return refusal('refusal.pageLocked')
  const path = pathForCopy(home.dragged, dragged.name)

  const outcome = await host.window.dragOut(path)
  if (outcome === 'unable') return refusal('refusal.noDragOut')
  if (outcome === 'released') return { ok: false, reason: 'hidden' }
  // The content is first asked for here, so a mere click reads and renders nothing.
  await lend(context, path, dragged.itemId, await dragged.content())
  return { ok: true }
}

interface Dragged {
  name: string
  itemId: string | null
  /**
   * A function rather than a value, so that preparing a drag stays cheap.
   */
  content(): Content | Promise<Content>
}

type Content = string | AsyncIterable<string> | Readable

function fileToDrag(context: Needs, { fileId, itemId }: ShownFile): Dragged {
  const file = requireCopy(context, fileId)
  const name = exportFileName(file.name)
  // The page where the file was pressed goes before the one that owns it, as several pages can
  // show one file.
  return { name, itemId: itemId ?? file.item_id, content: () => contentOfCopy(context, file) }
}

// Null: it is locked.
function itemToDrag(context: Needs, itemId: string): Dragged | null {
  const item = requireItem(context.store, itemId)
  // Checked before name and content, as both would give away something of a locked page.
  if (isGated(context, item)) return null
  return { name: fileNameOf(context, item), itemId, content: () => contentOf(context, item) }
}

function fileNameOf({ settings, store }: Basis, item: ItemRow): string {
  const unnamed = t(settings.get().uiLocale, 'markdownExport.unnamedFile')
  const title = shownFileName(item.title, unnamed)
  if (item.type === 'diagram') return `${title}.${EXCALIDRAW_FILE_EXTENSION}`
  if (item.body_format === 'html') return `${title}.html`
  // A title that already ends like a text file keeps its ending: "Config.YAML" doesn't become
  // "Config.YAML.txt".
  if (TEXT_FILE_EXTENSIONS.has(fileExtensionOf(title))) return title
  // A language set on the page wins. Otherwise title and body decide, and an unknown language
  // gives "txt".
  const language = item.language ?? detectCodeLanguage(item.title, readBody(store, item.id))
  return `${title}.${isNoteCodeLanguage(language) ? LANG_FILE_EXT[language] : 'txt'}`
}

async function contentOf(context: Needs, item: ItemRow): Promise<Content> {
  // The type is asked before the format, in the same order as in fileNameOf, so that ending and
  // content agree.
  if (item.type !== 'diagram' && item.body_format === 'html') {
    return standalonePage(context, await readablePage(context, item))
  }
  const body = readBody(context.store, item.id)
  if (item.type !== 'diagram') return body
  const diagram = parseDiagramItemBody(body)
  // An old diagram goes out as its stored source, others as JSON indented by two spaces.
  return diagram.kind === 'legacy' ? diagram.source : JSON.stringify(diagram.payload, null, 2)
}
