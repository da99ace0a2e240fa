import type { AttachedFile, ConvertedDocument, SheetPreview } from '../../../shared/channels/files'
import { itemById, subscribeItemFilesChanged, useItemsStore } from '../../items'
import { commandOf, workspacePorts } from '../../shell'
import { offerDragOut, openAttachedFile, relinkAttachedFile } from '../../transfer'
import { invoke } from '../../ui'

// What a chip may ask for. It leaves out whatever needs a hook that isn't there.
export interface FileChipHooks {
  openFile?(fileId: string): void
  readSpreadsheet?(fileId: string, mode?: 'convert'): Promise<{ sheets: SheetPreview[] }>
  convertDocx?(fileId: string): Promise<ConvertedDocument>
  findInFile?(fileId: string, filename: string, anchor: DOMRect): void
  getFileMeta?(fileId: string): Promise<AttachedFile | null>
  // Answers how to stop it.
  onFilesChanged?(listener: () => void): () => void
  // No page has it any more.
  isFileGone?(fileId: string): Promise<boolean>
  // The page has a lock, also while it is open.
  extractHidden?(): boolean
  dragOutFile?(fileId: string, chip: HTMLElement): void
  // Null: cancelled, or failed with a message.
  relinkFile?(fileId: string): Promise<AttachedFile | null>
  // After a chip was taken out of the text.
  savePage?(): void
}

export function fileChipHooks(itemId: string): FileChipHooks {
  const findInFile = commandOf('findInFile')
  return {
    ...(findInFile && { findInFile }),
    openFile: fileId => void openAttachedFile(fileId, itemId),
    readSpreadsheet: (fileId, mode) => invoke('files:readSpreadsheet', { fileId, mode }),
    convertDocx: fileId => invoke('files:convertDocx', { fileId }),
    getFileMeta: async fileId =>
      (await listTogether(itemId)).find(({ id }) => id === fileId) ?? null,
    onFilesChanged: listener => subscribeItemFilesChanged(id => id === itemId && listener()),
    isFileGone: async fileId =>
      (await invoke('attachments:find-missing', { names: [fileId] })).length > 0,
    extractHidden: () => itemById(useItemsStore.getState().items, itemId)?.locked ?? false,
    dragOutFile: (fileId, chip) => offerDragOut(chip, { kind: 'file', fileId, itemId }),
    relinkFile: fileId => relinkAttachedFile(fileId, itemId),
    savePage: () => void workspacePorts.saveTab(itemId),
  }
}

let shared: { itemId: string; files: Promise<AttachedFile[]> } | null = null

// All chips of a page ask when it opens: once for all of them.
function listTogether(itemId: string): Promise<AttachedFile[]> {
  if (shared?.itemId !== itemId) {
    shared = { itemId, files: invoke('files:list', { itemId }) }
    queueMicrotask(() => {
      shared = null
    })
  }
  return shared.files
}
