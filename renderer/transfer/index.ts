export {
  type AttachOptions,
  attachFileRaw,
  hasDroppedFilePath,
  pushOverCopyCapToast,
} from './attach-file'
export {
  attachmentActions,
  canOpenFolder,
  canOpenInApp,
  canRelink,
  extractAvailability,
  imageChipConvertible,
  isImageChipFile,
  isLinkBroken,
} from './attachment-actions'
export { offerDragOut } from './drag-out'
export { registerTextPageFileDrop } from './drops/text-page-targets'
export { openAttachedFile, relinkAttachedFile } from './file-requests'
export { FilesBelowPage } from './files-below-page'
export { isMailToImport, offerMailImport } from './import/offer-mail'
export { resolveOperationTransferKinds } from './large-files'
export { followArrival } from './on-its-way'
export {
  type ArrivedBlock,
  type ArrivingFile,
  consumePendingEditorTasks,
  type PendingEditorTask,
  queuePendingEditorTask,
  registerNoteEditorFileAttach,
  runInOpenPage,
} from './open-pages'
