import { fileExtensionOf, TEXT_FILE_EXTENSIONS } from '../../../shared/code/languages'
import {
  LARGE_FILE_COPY_CEILING_BYTES,
  MAX_COPY_BYTES,
  MAX_EDIT_TEXT_BYTES,
} from '../../../shared/limits'
import { DIAGRAM_DROP_MAX_BYTES, isExcalidrawFileName } from '../../../shared/pages/diagram-body'
import { type FileGroup, IMAGE_FILE_EXTENSIONS, toGroup } from './item-files'

// What a file becomes that is dropped on the window or opened, and how it is taken in.
// Only decisions: whoever took the file acts on them.

export interface IngestContext {
  // "window" is all of it outside the editors, and the command that opens a file.
  zone: 'window' | 'sidebar' | 'doc-body' | 'text-page'
  // Whether the backend can read the file on disk, or only its bytes are at hand.
  source: 'bytes' | 'disk-grant'
  // One of several files.
  multi: boolean
  // Of a text page: it holds nothing that could be overwritten.
  pageEmpty?: boolean
}

export interface IngestDecision {
  kind:
    | 'refuse-over-copy-cap'
    | 'chip'
    | 'image-insert'
    | 'attach-to-page'
    | 'load'
    | 'confirm-replace'
    | 'new-diagram'
    | 'new-text-page'
    | 'new-container'
  reason?: 'unknown-type' | 'oversized' | 'multi'
}

export function classifyIngest(
  file: { name: string; size: number },
  context: IngestContext,
): IngestDecision {
  if (context.source === 'bytes' && file.size > MAX_COPY_BYTES) {
    return { kind: 'refuse-over-copy-cap' }
  }
  const type = fileTypeOf(file.name)
  switch (context.zone) {
    case 'doc-body':
      return intoDocument(type, file.size)
    case 'text-page':
      return intoTextPage(type, file.size, context)
    case 'window':
    case 'sidebar':
      return intoNewItem(type, file.size)
  }
}

// What is being dragged, as far as the browser tells before the drop.
export function classifyIngestPreview(items: readonly { kind: string; type: string }[]) {
  const preview = { fileCount: 0, images: 0, textLike: 0, other: 0 }
  for (const { kind, type } of items) {
    if (kind !== 'file') continue
    preview.fileCount += 1
    if (type.startsWith('image/')) preview.images += 1
    else if (type.startsWith('text/') || TEXT_LIKE_TYPES.has(type)) preview.textLike += 1
    else preview.other += 1
  }
  return preview
}

export interface LargeFilePlan {
  // Taken without a question.
  info: FileGroup | null
  // Copied or linked, as the user answers.
  choice: FileGroup | null
  linkOnly: FileGroup | null
}

// Null: nothing to ask, every file is copied.
export function planLargeFileOperation(
  files: readonly { name: string; size: number; hasPath: boolean }[],
  promptBytes: number,
): LargeFilePlan | null {
  const groupOf = (file: { size: number; hasPath: boolean }) => {
    if (file.hasPath && file.size > LARGE_FILE_COPY_CEILING_BYTES) return 'linkOnly'
    return file.hasPath && file.size >= promptBytes ? 'choice' : 'info'
  }
  const group = (name: keyof LargeFilePlan) => toGroup(files.filter(file => groupOf(file) === name))
  const plan = { info: group('info'), choice: group('choice'), linkOnly: group('linkOnly') }
  return plan.choice || plan.linkOnly ? plan : null
}

// For files with a path; the others are always copied.
export function operationFileKind(
  size: number,
  promptBytes: number,
  choiceKind: 'copy' | 'link' | null,
): 'copy' | 'link' {
  if (size > LARGE_FILE_COPY_CEILING_BYTES) return 'link'
  if (size < promptBytes) return 'copy'
  if (!choiceKind) throw new Error('operationFileKind: файл группы выбора без решения операции')
  return choiceKind
}

type FileType = 'scene' | 'image' | 'text' | 'unknown'

function fileTypeOf(name: string): FileType {
  if (isExcalidrawFileName(name)) return 'scene'
  const extension = fileExtensionOf(name)
  if (IMAGE_FILE_EXTENSIONS.has(extension)) return 'image'
  return TEXT_FILE_EXTENSIONS.has(extension) ? 'text' : 'unknown'
}

function intoDocument(type: FileType, size: number): IngestDecision {
  if (type === 'unknown') return { kind: 'chip', reason: 'unknown-type' }
  if (type !== 'image') return { kind: 'chip' }
  return size <= MAX_COPY_BYTES ? { kind: 'image-insert' } : { kind: 'chip', reason: 'oversized' }
}

function intoTextPage(type: FileType, size: number, context: IngestContext): IngestDecision {
  if (type === 'unknown') return { kind: 'attach-to-page', reason: 'unknown-type' }
  if (context.multi) return { kind: 'attach-to-page', reason: 'multi' }
  if (type !== 'text') return { kind: 'attach-to-page' }
  if (size > MAX_EDIT_TEXT_BYTES) return { kind: 'attach-to-page', reason: 'oversized' }
  return { kind: context.pageEmpty ? 'load' : 'confirm-replace' }
}

function intoNewItem(type: FileType, size: number): IngestDecision {
  if (type === 'unknown') return { kind: 'new-container', reason: 'unknown-type' }
  if (type === 'image') return { kind: 'new-container' }
  const [max, kind] =
    type === 'scene'
      ? ([DIAGRAM_DROP_MAX_BYTES, 'new-diagram'] as const)
      : ([MAX_EDIT_TEXT_BYTES, 'new-text-page'] as const)
  return size <= max ? { kind } : { kind: 'new-container', reason: 'oversized' }
}

const TEXT_LIKE_TYPES: ReadonlySet<string> = new Set(['application/json', 'application/xml'])
