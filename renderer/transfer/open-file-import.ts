import type { ContainerImport, ContainerSource, PickedFile } from '../../shared/channels/files'
import { excalidrawBodyFromSceneJson } from '../../shared/pages/diagram-body'
import type { Item } from '../../shared/records'
import { classifyIngest, createOperations, formatFileSize } from '../items'
import { confirmAction } from '../shell'
import { invoke, localizeIpcError, translateCached as t, useToastStore } from '../ui'
import { readPromptBytes, resolveOperationTransferKinds } from './large-files'
import { offerConvertOnOpen } from './open-pages'

// Where what comes of a file is put.
export interface IngestTarget {
  create(
    type: 'note' | 'diagram',
    options: { title: string; templateBody: string; bodyFormat?: 'text' },
  ): Promise<Item | null>
  importContainer(source: ContainerSource): Promise<ContainerImport | null>
}

const toast = useToastStore.getState().push

// Makes a page of a file that the user chooses.
export async function openFileImport(place?: {
  projectId: string
  folderId: string | null
}): Promise<void> {
  try {
    const picked = await invoke('files:pickImport')
    if (picked) await ingestPickedFile(picked, place ? targetIn(place) : targetInScope())
  } catch (error) {
    reportOpenFailure(error)
  }
}

export function targetInScope(options: { atProjectRoot?: boolean } = {}): IngestTarget {
  return {
    create: (type, page) => createOperations.requestCreate(type, { ...page, ...options }),
    importContainer: source => createOperations.requestImportContainer(source, options),
  }
}

function targetIn({
  projectId,
  folderId,
}: {
  projectId: string
  folderId: string | null
}): IngestTarget {
  return {
    create: (type, page) => createOperations.createInProject(type, projectId, folderId, page),
    importContainer: source =>
      createOperations.importContainerInProject(source, projectId, folderId),
  }
}

// A text becomes a page, a drawing a diagram, and anything else a page that it is attached to.
export async function ingestPickedFile(picked: PickedFile, target: IngestTarget): Promise<void> {
  const source = { zone: 'window', source: 'disk-grant', multi: false } as const
  try {
    const { kind, reason } = classifyIngest(picked, source)
    switch (kind) {
      case 'new-text-page':
        return await openAsText(picked, target)
      case 'new-diagram':
        return await openAsDiagram(picked, target)
      default:
        return await openAsContainer(picked, target, reason === 'oversized')
    }
  } catch (error) {
    reportOpenFailure(error)
  }
}

async function openAsText({ token }: PickedFile, { create }: IngestTarget): Promise<void> {
  const { name, content } = await invoke('files:readImportText', { token })
  const page = await create('note', { title: name, templateBody: content, bodyFormat: 'text' })
  if (page) toast(t('fileTransfer.openedCopy', { name }))
}

async function openAsDiagram(
  { token, name }: PickedFile,
  { create, importContainer }: IngestTarget,
): Promise<void> {
  const { content, attachToken } = await invoke('files:readImportText', { token })
  const templateBody = excalidrawBodyFromSceneJson(content)
  if (templateBody) {
    await create('diagram', { title: nameWithoutExtension(name), templateBody })
    if (attachToken) invoke('files:revoke-read-grants', { tokens: [attachToken] }).catch(() => {})
    return
  }
  if (!attachToken) {
    toast(t('openFileImport.notASceneAttachFailed', { name }), 'error')
    return
  }
  const imported = await importContainer({ kind: 'token', token: attachToken, fileKind: 'copy' })
  if (!imported) return
  offerConvertOnOpen(imported.file)
  toast(t('openFileImport.notAScene', { name }), 'warn')
}

async function openAsContainer(
  picked: PickedFile,
  { importContainer }: IngestTarget,
  isTooBigText: boolean,
): Promise<void> {
  const { name, size, token } = picked
  const promptBytes = await readPromptBytes()
  let fileKind: 'copy' | 'link' = 'copy'
  if (size >= promptBytes) {
    const kindOf = await resolveOperationTransferKinds([{ name, size, hasPath: true }], promptBytes)
    if (!kindOf) return
    fileKind = kindOf(picked)
  } else if (isTooBigText) {
    const isWanted = await confirmAction({
      title: t('fileTransfer.tooBigTitle'),
      message: t('fileTransfer.tooBigMessage', { name, size: formatFileSize(size) }),
      confirmLabel: t('fileTransfer.addCopy'),
    })
    if (!isWanted) return
  }
  const imported = await importContainer({ kind: 'token', token, fileKind })
  if (imported) offerConvertOnOpen(imported.file)
}

export function nameWithoutExtension(name: string): string {
  const dot = name.lastIndexOf('.')
  return dot > 0 ? name.slice(0, dot) : name
}

function reportOpenFailure(error: unknown): void {
  toast(localizeIpcError(error, t('openFileImport.failed')), 'error')
}
