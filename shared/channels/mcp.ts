import { z } from 'zod'
import { PAYLOAD_ID_MAX_CHARS } from '../limits'
import { request } from './channel'

// The server by which assistants outside read the projects that the user allows.

export interface McpStatus {
  enabled: boolean
  running: boolean
  port: number
  token: string | null
}

export interface McpGrants {
  // All projects, those to come too; the list then waits.
  grantAll: boolean
  grantedProjectIds: string[]
}

export interface McpAuditEntry {
  id: string
  ts: string
  // The name that the client gives itself.
  clientId?: string
  summary: string
  // False: nothing was found in the projects that it may read.
  scopeHit: boolean
}

const projectIds = z.array(z.string().max(PAYLOAD_ID_MAX_CHARS)).max(10_000)

export const mcpChannels = {
  'mcp:status': request().answers<McpStatus>(),
  'mcp:set-enabled': request(z.object({ enabled: z.boolean() })).answers<void>(),
  'mcp:regenerate-token': request().answers<void>(),
  'mcp:grants-get': request().answers<McpGrants>(),
  // `began`: the list that the user has changed. What was taken away elsewhere stays away.
  'mcp:grants-set': request(z.object({ projectIds, began: projectIds.optional() })).answers<void>(),
  'mcp:set-grant-all': request(z.object({ grantAll: z.boolean() })).answers<void>(),
  'mcp:audit-list': request(z.object({ limit: z.int().min(1).max(1000) })).answers<
    McpAuditEntry[]
  >(),
  'mcp:audit-clear': request().answers<void>(),
}
