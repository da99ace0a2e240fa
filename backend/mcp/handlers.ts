import type { mcpChannels } from '../../shared/channels/mcp'
import type { HandlersOf } from '../context'
import { hasProject } from '../projects/store'
import { change } from './mcp-server'

export const mcpHandlers: HandlersOf<typeof mcpChannels> = {
  'mcp:status': (_payload, context) => context.mcpServer.status(context),

  'mcp:set-enabled': ({ enabled }, context) => {
    context.mcpServer.requireOpen()
    return context.mcpServer.setEnabled(context, enabled)
  },

  'mcp:regenerate-token': (_payload, context) => {
    context.mcpServer.requireOpen()
    return context.mcpServer.renewToken(context)
  },

  'mcp:grants-get': (_payload, { settings }) => {
    const { grantAll, grantedProjectIds } = settings.onDevice().mcp
    return { grantAll, grantedProjectIds }
  },

  'mcp:grants-set': ({ projectIds }, context) => {
    context.mcpServer.requireOpen()
    const known = projectIds.filter(id => hasProject(context.store, id))
    change(context, { grantedProjectIds: [...new Set(known)] })
  },

  'mcp:set-grant-all': ({ grantAll }, context) => {
    context.mcpServer.requireOpen()
    change(context, { grantAll })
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
