/*
 * Handles files dropped on an open text page. A single file is classified first: it is refused,
 * attached, or read as text. Text goes straight into an empty page; otherwise it waits in the
 * store until the replacement is confirmed, and a version of the old text is stored before the new
 * one is loaded. Several files are attached one by one and summed up in one toast.
 */
import { create } from 'zustand'
import { classifyIngest, formatFileSize, itemById, useItemsStore } from '../../items'
import { flushPendingEditorSaves } from '../../shell'
import { invoke, localizeIpcError, translateCached as t, userError, useToastStore } from '../../ui'
import { bumpVersionEpoch } from '../../versions'
import { attachFileRaw, hasDroppedFilePath, pushOverCopyCapToast } from '../attach-file'
import { resolveOperationTransferKinds } from '../large-files'
import { type DropPayload, InvalidUtf8Error, readFileTextStrict } from './drop-payload'
import { failedNamesTail } from './drop-summary'
import type { TextPageFileDropTarget } from './text-page-targets'

// One text file becomes the text of the page; whatever else is dropped there is attached to it.

interface Replacement {
  target: TextPageFileDropTarget
  text: string
  name: string
}

// Waits for the user's word.
export const useReplacementStore = create<{ pending: Replacement | null }>(() => ({
  pending: null,
}))

/**
 * Taken once, when the module loads, and used by all the functions here.
 */
const toast = useToastStore.getState().push

export async function dropOnTextPage(
  { files, dirs }: DropPayload,
  target: TextPageFileDropTarget,
): Promise<void> {
  // Folders end in a warning, but files dropped along with them are still handled.
  if (dirs.length > 0) toast(t('fileTransfer.folderIntoPage'), 'warn')
  const [file, ...others] = files
  if (!file) return
  // With several files none can be the text of the page, so even text files are attached.
  if (others.length > 0) return attachAll(files, target)
  const decision = classifyIngest(file, {
    zone: 'text-page',
    source: hasDroppedFilePath(file) ? 'disk-grant' : 'bytes',
    multi: false,
    pageEmpty: target.isEmpty(),
  })
  if (decision.kind === 'refuse-over-copy-cap') return pushOverCopyCapToast(file)
  // Comes after the size check: a file over the cap gets that message even on a locked page.
  if (isLocked(target)) return
  if (decision.kind !== 'attach-to-page') return dropTextOnTextPage(file, target)
  // Without a truthy answer nothing was attached, so the message of success is left out.
  if (!(await attachFileRaw(file, target.itemId))) return
  const names = { name: file.name, page: titleOf(target), size: formatFileSize(file.size) }
  const isOversized = decision.reason === 'oversized'
  toast(t(isOversized ? 'fileTransfer.attachedOversized' : 'fileTransfer.attachedOne', names))
}

/**
 * The order matters: save what is pending, store a version, then load. If saving or storing fails,
 * the user is told and the page keeps its text, because loading can't be taken back without that
 * version.
 */
export async function replaceWithSnapshot({ target, text }: Replacement): Promise<void> {
  if (isLocked(target)) return
  const failure = t('fileTransfer.replaceFailed')
  try {
    // The version is made of what is stored: it has to be all that the user sees.
    if (!(await flushPendingEditorSaves())) throw userError(failure)
    await invoke('versions:create', {
      itemId: target.itemId,
      label: t('fileTransfer.beforeReplace'),
    })
  } catch (error) {
    toast(localizeIpcError(error, failure), 'error')
    return
  }
  bumpVersionEpoch()
  target.loadContent(text)
}

async function dropTextOnTextPage(file: File, target: TextPageFileDropTarget): Promise<void> {
  const { name } = file
  let text: string
  try {
    text = await readFileTextStrict(file)
  } catch (error) {
    // A wrong encoding is a plain warning with the name of the file. Other failures are logged and
    // shown as errors.
    if (error instanceof InvalidUtf8Error)
      return void toast(t('fileTransfer.notUtf8', { name }), 'warn')
    console.error('Failed to read dropped file', error)
    return void toast(t('fileTransfer.readFailed'), 'error')
  }
  if (isLocked(target)) return
  // Asked now and not before the reading: the user may have typed in the meantime, and that text
  // must not be lost without a question.
  if (target.isEmpty()) target.loadContent(text)
  else useReplacementStore.setState({ pending: { target, text, name } })
}

async function attachAll(files: readonly File[], target: TextPageFileDropTarget): Promise<void> {
  if (target.isLocked()) return void toast(t('fileTransfer.lockedFiles'), 'warn')
  // Classified before anything is attached. Refused files are kept in this list, so that the loop
  // can report them, but are left out of the candidates below.
  const incoming = files.map(file => {
    const hasPath = hasDroppedFilePath(file)
    const source = hasPath ? 'disk-grant' : 'bytes'
    const decision = classifyIngest(file, { zone: 'text-page', source, multi: true })
    return { file, hasPath, isRefused: decision.kind === 'refuse-over-copy-cap' }
  })
  const candidates = incoming.flatMap(({ file: { name, size }, hasPath, isRefused }) =>
    isRefused ? [] : { name, size, hasPath },
  )
  const kindOf = await resolveOperationTransferKinds(candidates)
  // Without an answer the whole drop ends here, before the first file is attached.
  if (!kindOf) return

  let attached = 0
  const failed: string[] = []
  // Logs the reason but keeps only the name, which is all that the closing toast shows.
  const fail = (name: string, reason: string) => {
    console.error('[drop]', name, reason)
    failed.push(name)
  }
  // One at a time. A refused or failed file doesn't keep the later ones from being attached.
  for (const { file, hasPath, isRefused } of incoming) {
    const { name } = file
    if (isRefused) {
      fail(name, t('fileTransfer.overCopyCapReason'))
      continue
    }
    // The choice of kind is asked for only when the file has a path on disk; bytes alone go
    // without one.
    const fileKind = hasPath ? kindOf(file) : undefined
    const onError = (message: string) => fail(name, message)
    if (await attachFileRaw(file, target.itemId, { fileKind, onError })) attached += 1
  }
  const parts = [
    ...(attached > 0
      ? [t('fileTransfer.attachedMany', { page: titleOf(target), count: attached })]
      : []),
    ...(failed.length > 0 ? [failedNamesTail(failed)] : []),
  ]
  // Three files of which one is refused: the toast tells of 2 attached and names the third, as
  // info. It is an error only if nothing was attached.
  if (parts.length > 0) toast(parts.join('; '), attached > 0 ? 'info' : 'error')
}

// Asked again after every wait: the user can lock the page meanwhile.
function isLocked(target: TextPageFileDropTarget): boolean {
  if (!target.isLocked()) return false
  toast(t('fileTransfer.lockedFile'), 'warn')
  return true
}

function titleOf({ itemId }: TextPageFileDropTarget): string {
  // Looked up when the message is made. An unknown item or an empty title gives the general words
  // for a page.
  const item = itemById(useItemsStore.getState().items, itemId)
  return item?.title || t('fileTransfer.thePage')
}
