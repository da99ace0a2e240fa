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
export {
  type ArrivingFile,
  consumePendingEditorTasks,
  type FileChipAttrs,
  type PendingEditorTask,
  queuePendingEditorTask,
  registerNoteEditorFileAttach,
} from './editor-attach'
export { openAttachedFile, relinkAttachedFile } from './file-requests'
export { isMailToImport, offerMailImport } from './import/offer-mail'
export { resolveOperationTransferKinds } from './large-files'
export { TextPageAttachments } from './text-page-attachments'
