/*
 * Gathers a snapshot of the device's settings, the storage protection and a rough item count. Only
 * the count reads the store, so the rest is still answered when the store is locked or the query
 * fails.
 */
import { isLlmConfigured } from '../../shared/assistant/providers'
import type { AppDiagnostics } from '../../shared/channels/app'

import type { Basis } from '../basis'

export function readDiagnostics({ settings, store, protection, log }: Basis): AppDiagnostics {
  const { sync, mcp, llm } = settings.onDevice()
  return {
    storageProtection: protection.isProtected() ? 'protected' : 'unprotected',
    syncBackend: sync.enabled || sync.folderPath ? sync.backendType : null,
    syncEnabled: sync.enabled,
    mcpEnabled: mcp.enabled,
    llmConfigured: isLlmConfigured(llm),
    llmProvider: llm.provider,
    llmModel: llm.model,
    itemCountApprox: countItems(),
  }

  // 0 also stands for "unknown", after a locked store or a failed query.
  function countItems(): number {
    if (store.isLocked) return 0
    try {
      return store.get<{ count: number }>(
        'SELECT count(*) AS count FROM items WHERE deleted_at IS NULL',
      )!.count
    } catch (error) {
      log.error('diagnostics', error)
      return 0
    }
  }
}
