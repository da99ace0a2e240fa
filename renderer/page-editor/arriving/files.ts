import type { Transaction } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { workspacePorts } from '../../shell'
import {
  type ArrivingFile,
  type AttachOptions,
  attachFileRaw,
  consumePendingEditorTasks,
  followArrival,
  type PendingEditorTask,
  queuePendingEditorTask,
  registerNoteEditorFileAttach,
} from '../../transfer'
import { insertAt } from '../commands'
import { FILES_TR } from '../core/transaction-metas'
import { forLines } from '../core/whole-lines'
import type { EditorSession } from '../editor/editor-session'
import { convertFileChip, findFileChipPos, offerConvert } from '../files/chip-convert'
import { bringBlockToLeftPage, nodeOf } from './left-pages'
import { keepPlace, type Place } from './places'

interface FileToPlace extends ArrivingFile {
  // Puts it into the page at once, and answers the place behind it.
  insertAt?: (view: EditorView, pos: number) => number
}

// Files that come together stand in the page in their order: each is put behind the one before
// it, however long that took.
export async function placeInOrder(
  page: EditorView,
  itemId: string,
  files: readonly FileToPlace[],
  start: Place | null,
): Promise<void> {
  const { view, end } = inOneStep(page)
  let place = start
  for (const { file, fileKind, insertAt } of files) {
    // A page that was left takes a picture as a file.
    if (place && insertAt && !view.isDestroyed) {
      const behind = insertAt(view, place.to)
      place = { from: behind, to: behind }
      continue
    }
    const range = place ?? behindSelection(view)
    const next = keepPlace(view, range.to, range.to)
    const behind = await attachFileToEditor(view, file, itemId, range, { fileKind })
    const after = next.take() ?? next.whenLeft()
    place = behind === null ? after : { from: behind, to: behind }
  }
  end()
}

// What is done by this view until the end is undone together.
function inOneStep(page: EditorView): { view: EditorView; end(): void } {
  let key: string | null = crypto.randomUUID()
  const dispatch = (tr: Transaction) => page.dispatch(key ? tr.setMeta(FILES_TR, key) : tr)
  const view: EditorView = Object.create(page, {
    dispatch: { value: dispatch },
    focus: { value: () => page.focus() },
  })
  return {
    view,
    end() {
      key = null
    },
  }
}

// What nobody pasted over it costs no selected word.
function behindSelection({ state }: EditorView): Place {
  const { to } = forLines(state).selection
  return { from: to, to }
}

// Attaches a file to the page and puts its chip where it was dropped or pasted, wherever that
// place has moved to by then. The answer is the place behind it; null: there is no chip.
export function attachFileToEditor(
  view: EditorView,
  file: File,
  itemId: string,
  place: Place = behindSelection(view),
  options: AttachOptions = {},
): Promise<number | null> {
  return followArrival(attach(view, file, itemId, place, options))
}

async function attach(
  view: EditorView,
  file: File,
  itemId: string,
  { from, to }: Place,
  options: AttachOptions,
): Promise<number | null> {
  const kept = keepPlace(view, from, to, file.name)
  const attached = await attachFileRaw(file, itemId, options)
  const place = kept.take()
  if (!attached) return null
  const { saved, kind } = attached
  const chip = { fileId: saved.id, filename: saved.name, mime: saved.mime ?? '', chipKind: kind }
  const block = { kind: 'insert-chip' as const, chip }
  if (!place) {
    await bringBlockToLeftPage(itemId, kept.whenLeft(), block)
    return null
  }
  insertAt(view, place, nodeOf(block))
  const inserted = findFileChipPos(view.state.doc, saved.id)
  savePage(itemId)
  if (kind === 'copy') offerToConvert(itemId, saved.id, saved.name)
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
  registerNoteEditorFileAttach(itemId, {
    getElements: () => [view.dom.closest('[data-note-editor-surface]'), view.dom],
    attachFiles: files =>
      whenAlive(() => void placeInOrder(view, itemId, files, behindSelection(view))),
    runTask: task => whenAlive(() => runPendingEditorTask(view, itemId, task)),
  })
  for (const task of consumePendingEditorTasks(itemId)) runPendingEditorTask(view, itemId, task)
  return () => registerNoteEditorFileAttach(itemId, null)
}

function runPendingEditorTask(view: EditorView, itemId: string, task: PendingEditorTask): void {
  switch (task.kind) {
    case 'insert-chip':
    case 'insert-diagram':
      insertAt(view, behindSelection(view), nodeOf(task))
      break
    case 'insert-into-body': {
      const { schema, doc } = view.state
      const { image, chip } = task
      const end = { from: doc.content.size, to: doc.content.size }
      // As large as it is, as long as it has room.
      const picture = image && schema.node('image_figure', image)
      insertAt(view, end, picture ?? nodeOf({ kind: 'insert-chip', chip }))
      break
    }
    case 'offer-convert':
      offerToConvert(itemId, task.fileId, task.name)
      return
    case 'convert':
      void convertFileChip(view, task.fileId, task.name)
      return
  }
  savePage(itemId)
}

function offerToConvert(itemId: string, fileId: string, name: string): void {
  offerConvert(fileId, name, () =>
    queuePendingEditorTask(itemId, { kind: 'convert', fileId, name }),
  )
}

// The strip below the page lists what the stored text does not show.
function savePage(itemId: string): void {
  void workspacePorts.saveTab(itemId)
}
