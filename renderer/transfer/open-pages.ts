import type { AttachedFile, FileKind } from '../../shared/channels/files'
import { smallestHitAt } from './hit-at-point'

// Open pages take files where they are written, and tasks that were meant for them while they
// were closed.

export interface FileChipAttrs {
  fileId: string
  filename: string
  mime: string
  chipKind: FileKind
}

export type ArrivedBlock =
  { kind: 'insert-chip'; chip: FileChipAttrs } | { kind: 'insert-diagram'; diagramId: string }

export type PendingEditorTask =
  | ArrivedBlock
  // At the end of the page.
  | {
      kind: 'insert-into-body'
      chip: FileChipAttrs
      image?: { attachmentId: string; src: string; alt: string }
    }
  | { kind: 'offer-convert'; fileId: string; name: string; mime: string }
  // When the user has said yes.
  | { kind: 'convert'; fileId: string; name: string }

export interface ArrivingFile {
  file: File
  // Decided already, for all files of a drop.
  fileKind?: FileKind | undefined
}

export interface NoteEditorFileAttachEntry {
  getElements(): readonly (Element | null)[]
  // At its selection, in their order. False: the editor is gone.
  attachFiles(files: readonly ArrivingFile[]): boolean
  runTask(task: PendingEditorTask): boolean
}

const entries = new Map<string, NoteEditorFileAttachEntry>()
const queue = new Map<string, PendingEditorTask[]>()

export function registerNoteEditorFileAttach(
  itemId: string,
  entry: NoteEditorFileAttachEntry | null,
): void {
  if (entry) entries.set(itemId, entry)
  else entries.delete(itemId)
}

export function findNoteEditorFileAttachHitAtPoint(x: number, y: number) {
  return smallestHitAt(x, y, entries.values())
}

// False: no editor shows it.
export function runInOpenPage(itemId: string, task: PendingEditorTask): boolean {
  return entries.get(itemId)?.runTask(task) ?? false
}

// Runs in the open page, or when it opens.
export function queuePendingEditorTask(itemId: string, task: PendingEditorTask): void {
  if (runInOpenPage(itemId, task)) return
  queue.set(itemId, [...(queue.get(itemId) ?? []), task])
}

export function consumePendingEditorTasks(itemId: string): readonly PendingEditorTask[] {
  const tasks = queue.get(itemId) ?? []
  queue.delete(itemId)
  return tasks
}

// A new page that holds a spreadsheet or a Word document asks whether it shall become text.
export function offerConvertOnOpen({ id, item_id, name, mime = '', kind }: AttachedFile): void {
  if (kind !== 'copy') return
  queuePendingEditorTask(item_id, { kind: 'offer-convert', fileId: id, name, mime })
}
