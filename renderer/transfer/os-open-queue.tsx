import { useEffect, useSyncExternalStore } from 'react'
import type { OsOpenEntry } from '../../shared/channels/os-open'
import type { MessageKey } from '../../shared/messages'
import { useProjectsStore } from '../projects'
import {
  claimStartupLanding,
  isSessionRestorePending,
  subscribeSessionRestore,
  useAppStore,
} from '../shell'
import { invoke, on, translateCached as t, useToastStore } from '../ui'
import { ingestPickedFile, targetInScope } from './open-file-import'

// Files that the system asked the program to open wait in the backend. They come in one after
// the other; whoever calls meanwhile causes one more look.
let isRunning = false
let isWantedAgain = false

// Shows nothing itself. Before the projects are known, nobody can say where a page belongs.
export function OsOpenQueue() {
  const isRestoring = useSyncExternalStore(subscribeSessionRestore, isSessionRestorePending)
  const hasProjects = useProjectsStore(state => state.bootstrapped)
  const isReady = useAppStore(
    state => state.storageOpen && state.activeSpaceProjectIds !== null && hasProjects,
  )
  useEffect(() => {
    if (!isReady || isRestoring) return
    void drainOpenQueue()
    return on('osOpen:pending', () => void drainOpenQueue())
  }, [isReady, isRestoring])
  return null
}

async function drainOpenQueue(): Promise<void> {
  if (isRunning) {
    isWantedAgain = true
    return
  }
  isRunning = true
  try {
    do {
      isWantedAgain = false
      await takeAll()
    } while (isWantedAgain)
  } finally {
    isRunning = false
  }
}

async function takeAll(): Promise<void> {
  for (;;) {
    let entry: OsOpenEntry | null
    try {
      entry = await invoke('osOpen:take-next')
    } catch (error) {
      console.error('osOpen:take-next failed', error)
      return
    }
    if (!entry) return
    if ('kind' in entry) {
      useToastStore.getState().push(rejectMessage(entry.reason, entry.name), 'warn')
      continue
    }
    claimStartupLanding()
    // The tree may show no folder as chosen yet: a page must not land in one unseen.
    await ingestPickedFile(entry, targetInScope({ atProjectRoot: true })).catch(error =>
      console.error('os-open ingest failed', error),
    )
  }
}

function rejectMessage(reason: keyof typeof rejections, name: string): string {
  return t(rejections[reason] ?? rejections.unsupported, { name })
}

const rejections = {
  'network-path': 'fileTransfer.rejected.network-path',
  unsupported: 'fileTransfer.rejected.unsupported',
  missing: 'fileTransfer.rejected.missing',
  directory: 'fileTransfer.rejected.directory',
} as const satisfies Record<string, MessageKey>
