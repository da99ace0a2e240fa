/*
 * Keeps the storage status and the news about attachments for a component. It asks once on mount
 * and again whenever the caller runs `load`, while two events update the attachments in between.
 */
import { useCallback, useEffect, useState } from 'react'
import type {
  AttachmentsEncryptionOutcome,
  AttachmentsEncryptionProgress,
  StorageStatus,
} from '../../../shared/channels/storage'
import { invoke, on } from '../../ui'

// The encryption of attachments runs in the background: the last that was heard of it.
export interface AttachmentsEncryption {
  progress: AttachmentsEncryptionProgress | null
  outcome: AttachmentsEncryptionOutcome | null
}

/**
 * Stands in when the status can't be read, so that a failed request ends as 'unknown' instead of
 * staying null.
 */
const UNREADABLE: StorageStatus = {
  protection: 'unknown',
  locked: false,
  hasRecovery: false,
  isRecoverySaved: false,
  safeStorageAvailable: false,
}

export function useStorageStatus() {
  // Null until it is known.
  const [status, setStatus] = useState<StorageStatus | null>(null)
  const [attachments, setAttachments] = useState<AttachmentsEncryption>({
    progress: null,
    outcome: null,
  })

  // A progress already heard is kept, as the answer carries only an outcome. Its identity is
  // stable, so the effect below subscribes once for each mount.
  const load = useCallback(async () => {
    try {
      const answer = await invoke('storage:status')
      setStatus(answer)
      setAttachments(({ progress }) => ({ progress, outcome: answer.attachments ?? null }))
    } catch {
      setStatus(UNREADABLE)
    }
  }, [])

  useEffect(() => {
    void load()
    const stops = [
      on('storage:attachments-progress', progress => setAttachments({ progress, outcome: null })),
      on('storage:attachments-outcome', outcome => setAttachments({ progress: null, outcome })),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }, [load])

  return { status, attachments, load }
}
