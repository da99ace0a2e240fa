/*
 * Holds what the MCP card shows and sends its changes to the backend through invoke. Status,
 * grants and log are read separately on mount, so one that fails doesn't hold back the others.
 * Writes go through one helper that reports a failure as a toast and then reads status and grants
 * again. A counter of grant changes keeps a slow read from overwriting what the user has clicked
 * since.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import type { McpAuditEntry, McpGrants, McpStatus } from '../../../../shared/channels/mcp'
import { invoke, localizeIpcError, translateCached as t, useToastStore } from '../../../ui'

const LOG_ROWS = 200

// The server's state. Changes are shown ahead of their answers; whenever one fails, all is read
// again: access that is still given must never look withdrawn.
export function useMcpServer() {
  const [status, setStatus] = useState<McpStatus | null>(null)
  const [hasStatusFailed, setStatusFailed] = useState(false)
  const [grants, setGrants] = useState<McpGrants>({ grantAll: false, grantedProjectIds: [] })
  const [haveGrantsFailed, setGrantsFailed] = useState(false)
  const [entries, setEntries] = useState<readonly McpAuditEntry[]>([])
  // A ref, not state: readGrants must see the newest count in the middle of its wait, and counting
  // must not cause a render.
  const changes = useRef(0)

  // Never rejects; a failed call becomes null and sets the flag. The boolean tells renewToken
  // whether the new status has arrived.
  const readStatus = useCallback(async () => {
    const answer = await invoke('mcp:status').catch(() => null)
    setStatus(answer)
    setStatusFailed(answer === null)
    return answer !== null
  }, [])

  const readGrants = useCallback(async () => {
    for (;;) {
      // If a read starts at count 3 and the user then changes something, the count is 4 when the
      // answer comes. That answer is dropped and the loop asks again.
      const change = changes.current
      const answer = await invoke('mcp:grants-get').catch(() => null)
      // Older than what the user has changed meanwhile.
      if (change !== changes.current) continue
      // On failure the old grants stay in state and the flag alone tells that they can't be relied
      // on.
      setGrantsFailed(answer === null)
      if (answer) setGrants(answer)
      return
    }
  }, [])

  // Unlike the other two reads this one can reject, so its callers have to catch: the effect
  // ignores it, and clearLog leaves it to write.
  const readLog = useCallback(
    async () => setEntries(await invoke('mcp:audit-list', { limit: LOG_ROWS })),
    [],
  )
  const refresh = useCallback(
    () => Promise.all([readStatus(), readGrants()]),
    [readStatus, readGrants],
  )

  useEffect(() => {
    void refresh()
    readLog().catch(() => {})
  }, [refresh, readLog])

  // Catches what the work throws, so callers need no catch of their own. The repeated read puts
  // back the backend's state where a change was already shown.
  async function write(work: () => Promise<unknown>): Promise<void> {
    try {
      await work()
    } catch (error) {
      useToastStore.getState().push(localizeIpcError(error, t('mcpServer.errorWrite')), 'error')
      await refresh()
    }
  }

  function changeGrants(patch: Partial<McpGrants>, send: () => Promise<unknown>): Promise<void> {
    // Has to be counted before the request goes out, so that a read already under way notices the
    // change and drops its older answer.
    changes.current += 1
    setGrants(now => ({ ...now, ...patch }))
    return write(async () => {
      await send()
      // Other windows can have changed them, too.
      await readGrants()
    })
  }

  return {
    status,
    hasStatusFailed,
    grants,
    haveGrantsFailed,
    entries,
    // Not shown ahead, unlike the grants: the switch moves when the status has been read again.
    setEnabled: (enabled: boolean) =>
      write(async () => {
        await invoke('mcp:set-enabled', { enabled })
        await refresh()
      }),
    setGrantAll: (grantAll: boolean) =>
      changeGrants({ grantAll }, () => invoke('mcp:set-grant-all', { grantAll })),
    // Sends the list as it stood before this change along with the new one.
    setGrantedProjects: (grantedProjectIds: string[]) =>
      changeGrants({ grantedProjectIds }, () =>
        invoke('mcp:grants-set', {
          projectIds: grantedProjectIds,
          began: grants.grantedProjectIds,
        }),
      ),
    renewToken: () =>
      write(async () => {
        // The token comes with the status, so it has to be read again before success is reported.
        // If that read fails, the toast is left out.
        await invoke('mcp:regenerate-token')
        const isRead = await readStatus()
        if (isRead) useToastStore.getState().push(t('mcpServer.tokenRegenerated'))
      }),
    clearLog: () =>
      write(async () => {
        await invoke('mcp:audit-clear')
        await readLog()
      }),
  }
}

export type McpServer = ReturnType<typeof useMcpServer>
