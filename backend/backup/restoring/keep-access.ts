import { keepCredential } from '../../ingress/credential'
import { keepMcpToken } from '../../mcp/mcp-server'
import type { Store } from '../../store/store'

// For a database that is about to take the place of the present one. A backup gives nobody back
// what the user took from him, and takes nothing from those who have it.
export function keepAccess(present: Store, next: Store): void {
  next.write(() => {
    keepCredential(present, next)
    keepMcpToken(present, next)
  })
}
