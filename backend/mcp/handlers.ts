/*
 * Connects the MCP channels with McpServer and the settings. Whatever changes something or touches
 * the access log calls requireOpen first and so throws while the store is locked; the status and
 * the grants can be read even then.
 */
import type { mcpChannels } from '../../shared/channels/mcp'
import { mergeChanges } from '../../shared/merging/merge-changes'
import type { Basis, HandlersOf } from '../basis'
import { hasProject } from '../projects/store'
import type { McpServer } from './mcp-server'

export const mcpHandlers: HandlersOf<typeof mcpChannels, Basis & { mcpServer: McpServer }> = {
  'mcp:status': (_payload, { mcpServer }) => mcpServer.status(),

  'mcp:set-enabled': ({ enabled }, { mcpServer }) => {
    mcpServer.requireOpen()
    return mcpServer.setEnabled(enabled)
  },

  'mcp:regenerate-token': (_payload, { mcpServer }) => {
    mcpServer.requireOpen()
    return mcpServer.renewToken()
  },

  'mcp:grants-get': (_payload, { settings }) => {
    const { grantAll, grantedProjectIds } = settings.onDevice().mcp
    return { grantAll, grantedProjectIds }
  },

  'mcp:grants-set': ({ projectIds, began }, { mcpServer, settings, store }) => {
    mcpServer.requireOpen()
    const stored = settings.onDevice().mcp.grantedProjectIds
    // Without began, the list sent replaces the stored one whole.
    const granted = began ? mergeChanges({ began, mine: projectIds, stored }) : projectIds
    // Ids without a project in the store fall away here and repeated ones in the next line: a, a
    // and a deleted b are saved as a alone.
    const known = granted.filter(id => hasProject(store, id))
    mcpServer.configure({ grantedProjectIds: [...new Set(known)] })
  },

  'mcp:set-grant-all': ({ grantAll }, { mcpServer }) => {
    mcpServer.requireOpen()
    mcpServer.configure({ grantAll })
  },

  'mcp:audit-list': ({ limit }, { mcpServer, store }) => {
    mcpServer.requireOpen()
    return mcpServer.log.list(store, limit)
  },

  'mcp:audit-clear': (_payload, { mcpServer, store }) => {
    mcpServer.requireOpen()
    mcpServer.log.clear(store)
  },
}
