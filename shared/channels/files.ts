import { z } from 'zod'
import { FOLDER_DROP_MAX_FILES, MAX_COPY_BYTES } from '../limits'
import type { MessageKey } from '../messages'
import type { Item } from '../records'
import { request } from './channel'

export type FileKind = 'copy' | 'link'

// A file attached to an item. What is kept in the store is a copy; a link leads to a file or
// folder on this device.
export interface AttachedFile {
  id: string
  item_id: string
  kind: FileKind
  name: string
  mime?: string
  size: number
  // On this device, now.
  local_size?: number
  // Of copies.
  hash?: string
  url?: string
  // Of links. "unbound": this device knows no path for it.
  link_status?: 'ok' | 'missing' | 'unbound'
  path?: string
}

export const FOLDER_MIME = 'inode/directory'

// A file that the backend will read by its token.
export interface PickedFile {
  name: string
  size: number
  token: string
}

export interface FolderScan {
  name: string
  // More files than a drop takes: none is listed.
  truncated: boolean
  // Folders are named from the dropped one on, with "/" between them.
  entries: (PickedFile & { relDir: string })[]
  skipped: { name: string; reason: string }[]
}

export interface SheetPreview {
  name: string
  rows: string[][]
  totalRows: number
  // Columns or text are missing; in a conversion anything at all.
  truncated: boolean
}

// A Word document as a page takes it in.
export interface ConvertedDocument {
  html: string
  // How many of them stay in the file alone.
  missing: Record<'pictures' | 'charts' | 'comments' | 'changes' | 'headers', number>
}

// A file as a page takes it in: read on disk by its token, or handed over.
export type ContainerSource = z.output<typeof containerSource>

export interface ContainerImport {
  item: Item
  file: AttachedFile
}

export type DragOutResult =
  | { ok: true }
  // "hidden": no drag came about, which needs no word.
  | { ok: false; reason: 'hidden' | 'bad-name' }
  | { ok: false; reason: 'error'; message: string }

const id = z.string().max(64)
const token = z.string().max(128)
const name = z.string().max(4096)
const mime = z.string().max(255)
const bytes = z
  .custom<Uint8Array>(value => value instanceof Uint8Array)
  .refine(
    ({ byteLength }) => byteLength <= MAX_COPY_BYTES,
    'refusal.fileOver25Mb' satisfies MessageKey,
  )
const onItem = request(z.object({ itemId: id }))
const onFile = request(z.object({ fileId: id }))
// `itemId`: the page that shows it to the user. Several can show the same file.
const onShownFile = request(z.object({ fileId: id, itemId: id.optional() }))
const fromGrant = request(z.object({ itemId: id, name, mime, token }))

const containerSource = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('token'), token, fileKind: z.enum(['copy', 'link']) }),
  z.object({ kind: z.literal('bytes'), name, mime, bytes }),
])

export const fileChannels = {
  // Those attached to the item, and those whose chips stand in its body.
  'files:list': onItem.answers<AttachedFile[]>(),
  'files:attach': request(z.object({ itemId: id, name, mime, bytes })).answers<AttachedFile>(),
  'files:attach-path': fromGrant.answers<AttachedFile>(),
  'files:link': fromGrant.answers<AttachedFile>(),
  // A new page that holds nothing but the file.
  'files:import-container': request(
    z.object({
      projectId: id,
      folderId: id.nullable(),
      source: containerSource,
    }),
  ).answers<ContainerImport>(),

  // The backend asks the user for a file. Null: he cancelled.
  'files:pickLink': onItem.answers<AttachedFile | null>(),
  'files:pickLinkFolder': onItem.answers<AttachedFile | null>(),
  'files:pickImport': request().answers<PickedFile | null>(),
  // The answer is another file where other pages go on with the former link.
  'files:relink': onShownFile.answers<AttachedFile | null>(),
  'files:export': onFile.answers<{ ok: true; path: string } | { ok: false }>(),
  // The user's answer to `files:replacing`. Null: nothing is written at all.
  'files:replace': request(
    z.object({ id, choice: z.enum(['replace', 'beside']).nullable() }),
  ).answers<void>(),

  // The link becomes a copy under the same id.
  'files:import-copy': onFile.answers<void>(),
  // `openedCopy`: the name of a copy that was made for another program.
  'files:open': onShownFile.answers<{ linkChanged?: true; openedCopy?: string }>(),
  // Blocked: no page shows the file any more, but an older version or a template does.
  'files:delete': request(z.object({ fileId: id, force: z.boolean().optional() })).answers<
    undefined | { blocked: true; shownBy: 'version' | 'template'; label: string }
  >(),
  // Asked when the button goes down; answered when the drag has begun or came to nothing.
  'files:drag-out': request(
    z.discriminatedUnion('kind', [
      z.object({ kind: z.literal('item'), itemId: id }),
      z.object({ kind: z.literal('file'), fileId: id, itemId: id.optional() }),
    ]),
  ).answers<DragOutResult>(),

  'files:readSpreadsheet': request(
    z.object({ fileId: id, mode: z.literal('convert').optional() }),
  ).answers<{ sheets: SheetPreview[] }>(),
  // As the search knows it.
  'files:readText': onFile.answers<{ text: string; truncated: boolean }>(),
  'files:convertDocx': onFile.answers<ConvertedDocument>(),

  'files:grant-read-path': request(z.object({ path: z.string().max(32_768) })).answers<string>(),
  'files:revoke-read-grants': request(
    z.object({ tokens: z.array(token).max(FOLDER_DROP_MAX_FILES) }),
  ).answers<void>(),
  'files:scan-drop-dir': request(z.object({ token })).answers<FolderScan>(),
  // `attachToken`: the file can still be attached when its text is no drawing.
  'files:readImportText': request(z.object({ token })).answers<{
    name: string
    content: string
    attachToken?: string
  }>(),

  // Once after items lost a link to a file on disk that older versions kept.
  'files:takeMirrorRemovalNotice': request().answers<{ unbound: number } | null>(),
}

// What the user writes would take the place of other content. In a folder it can go beside that, into a
// new one.
export type ReplaceQuestion =
  | { kind: 'file'; name: string }
  | { kind: 'files'; folder: string; count: number; hasBeside: boolean }

export type FileEvents = {
  'files:changed': { itemId: string }
  'files:replacing': ReplaceQuestion & { id: string }
}
