import type { EditorView } from 'prosemirror-view'
import type { FileKind } from '../../../shared/channels/files'
import { workspacePorts } from '../../shell'
import {
  type AttachOptions,
  attachFileRaw,
  consumePendingEditorTasks,
  type FileChipAttrs,
  type PendingEditorTask,
  queuePendingEditorTask,
  registerNoteEditorFileAttach,
} from '../../transfer'
import { insertFileChipAt, insertImageFigureAt } from '../commands'
import type { EditorSession } from '../core/editor-session'
import { keepPlace } from './awaited-places'
import { findFileChipPos, offerConvert } from './chip-convert'

// Attaches a file to the page and puts its chip where it was dropped or pasted, wherever that
// place has moved to by then. The answer is the place behind it; null: there is no chip.
export async function attachFileToEditor(
  view: EditorView,
  file: File,
  itemId: string,
  from = view.state.selection.from,
  to = view.state.selection.to,
  options: AttachOptions = {},
): Promise<number | null> {
  const takePlace = view.isDestroyed ? () => null : keepPlace(view, from, to, file.name)
  const attached = await attachFileRaw(file, itemId, options)
  const place = takePlace()
  if (!attached) return null
  const { saved, kind } = attached
  const chip: FileChipAttrs = {
    fileId: saved.id,
    filename: saved.name,
    mime: saved.mime ?? '',
    chipKind: kind,
  }
  if (!place) {
    // The page was closed meanwhile, or shows in another pane.
    queuePendingEditorTask(itemId, { kind: 'insert-chip', chip })
    return null
  }
  insertChip(view, chip, place)
  const inserted = findFileChipPos(view.state.doc, saved.id)
  savePage(itemId)
  if (kind === 'copy') offerConvert(view, saved.id, saved.name)
  return inserted && inserted.pos + inserted.node.nodeSize
}

// Takes files that are dropped around the text, and what waited for the page to be opened.
export function takePageFiles({ view, itemId }: EditorSession): (() => void) | undefined {
  if (!itemId) return
  const whenAlive = (act: () => void) => {
    if (view.isDestroyed) return false
    act()
    return true
  }
  // One after the other, so that they stand in the page as they were dropped.
  let waiting = 0
  let last: Promise<number | null> = Promise.resolve(null)
  const attachNext = (file: File, fileKind?: FileKind) => {
    waiting += 1
    const attach = async (behind: number | null) => {
      const place = behind ?? undefined
      const next = await attachFileToEditor(view, file, itemId, place, place, { fileKind })
      return waiting > 1 ? next : null
    }
    last = last
      .then(attach)
      .catch(() => null)
      .finally(() => {
        waiting -= 1
      })
  }
  registerNoteEditorFileAttach(itemId, {
    getElements: () => [view.dom.closest('[data-note-editor-surface]'), view.dom],
    attachFile: (file, fileKind) => whenAlive(() => attachNext(file, fileKind)),
    runTask: task => whenAlive(() => runPendingEditorTask(view, itemId, task)),
  })
  for (const task of consumePendingEditorTasks(itemId)) runPendingEditorTask(view, itemId, task)
  return () => registerNoteEditorFileAttach(itemId, null)
}

function runPendingEditorTask(view: EditorView, itemId: string, task: PendingEditorTask): void {
  switch (task.kind) {
    case 'attach-file': {
      const { file, fileKind } = task
      void attachFileToEditor(view, file, itemId, undefined, undefined, { fileKind })
      return
    }
    case 'insert-chip':
      insertChip(view, task.chip, view.state.selection)
      break
    case 'insert-into-body': {
      const end = view.state.doc.content.size
      if (task.image) insertImageFigureAt(view, end, end, task.image)
      else insertChip(view, task.chip, { from: end, to: end })
      break
    }
    case 'offer-convert':
      offerConvert(view, task.fileId, task.name)
      return
  }
  savePage(itemId)
}

function insertChip(
  view: EditorView,
  { chipKind: kind, ...file }: FileChipAttrs,
  { from, to }: { from: number; to: number },
): void {
  insertFileChipAt(view, from, to, { ...file, kind })
}

// The strip below the page lists what the stored text does not show.
function savePage(itemId: string): void {
  void workspacePorts.saveTab(itemId)
}
