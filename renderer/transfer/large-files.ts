import { create } from 'zustand'
import type { FileKind } from '../../shared/channels/files'
import { DEFAULT_LARGE_FILE_PROMPT_MB } from '../../shared/limits'
import { type LargeFilePlan, operationFileKind, planLargeFileOperation } from '../items'
import { workspacePorts } from '../shell'
import { invoke } from '../ui'

// Whether large files are copied into the store or linked. Whatever the user does with
// several files at once asks him once.

export interface TransferCandidate {
  name: string
  size: number
  // Stands on disk, where the backend can read it.
  hasPath: boolean
}

export interface LargeFileChoiceRequest extends LargeFilePlan {
  // The only file of the operation.
  single: { name: string; size: number } | null
}

// "proceed": there was nothing to choose.
export type LargeFileChoice = 'copy' | 'link' | 'proceed' | 'cancel'

interface LargeFileChoiceStore {
  open: boolean
  info: LargeFileChoiceRequest | null
  request(info: LargeFileChoiceRequest): Promise<LargeFileChoice>
  choose(choice: LargeFileChoice): void
}

let answer: ((choice: LargeFileChoice) => void) | null = null

export const useLargeFileChoiceStore = create<LargeFileChoiceStore>(set => ({
  open: false,
  info: null,
  request(info) {
    // A newer question takes the place of the older one.
    answer?.('cancel')
    return new Promise(resolve => {
      answer = resolve
      set({ open: true, info })
    })
  },
  choose(choice) {
    answer?.(choice)
    answer = null
    set({ open: false, info: null })
  },
}))

// Says for each file on disk how it comes in. Null: the user cancelled, and nothing does.
export async function resolveOperationTransferKinds(
  candidates: readonly TransferCandidate[],
  knownPromptBytes?: number,
): Promise<((file: { size: number }) => FileKind) | null> {
  if (!candidates.some(({ hasPath }) => hasPath)) return () => 'copy'
  const promptBytes = knownPromptBytes ?? (await readPromptBytes())
  const plan = planLargeFileOperation(candidates, promptBytes)
  let chosen: FileKind | null = null
  if (plan) {
    const [first, ...others] = candidates
    const single = first && others.length === 0 ? { name: first.name, size: first.size } : null
    const writeHeldKeys = workspacePorts.holdKeysOfQuestion()
    const choice = await useLargeFileChoiceStore.getState().request({ single, ...plan })
    await writeHeldKeys()
    if (choice === 'cancel') return null
    if (choice !== 'proceed') chosen = choice
  }
  return ({ size }) => operationFileKind(size, promptBytes, chosen)
}

// The same for one file that stands on disk.
export async function chooseFileTransferKind(file: {
  name: string
  size: number
}): Promise<FileKind | null> {
  const kindOf = await resolveOperationTransferKinds([{ ...file, hasPath: true }])
  return kindOf?.(file) ?? null
}

export async function readPromptBytes(): Promise<number> {
  const { files } = await invoke('settings:get')
  return (files?.largeFilePromptMb ?? DEFAULT_LARGE_FILE_PROMPT_MB) * 1024 * 1024
}
