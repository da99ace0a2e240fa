import { parseProjectUri } from '../../shared/items/uri'
import type { Project } from '../../shared/records'
import type { Basis } from '../basis'
import { resolveItemRef } from '../items/refs'
import { findItem, type ItemRow } from '../items/rows'
import { listProjects } from '../projects/store'
import {
  withoutHiddenAddresses,
  withoutHiddenLinks,
  withoutHiddenMarkdownLinks,
} from './hidden-links'

// What an assistant may read: the projects that the user allows, without pages that have a lock.
// All else is for it as if it did not exist.
export class Reach {
  constructor(
    private readonly context: Basis,
    readonly projects: readonly Project[],
  ) {}

  project(id: string | undefined): Project | undefined {
    return this.projects.find(project => project.id === id)
  }

  // By its id, also as "#t_1", or its address.
  item(ref: string): ItemRow | undefined {
    const { store } = this.context
    const row = findItem(store, resolveItemRef(store, ref)?.item.id ?? ref)
    return row && row.locked === 0 && this.project(row.project_id) ? row : undefined
  }

  // The text of a link is as a rule the title of the item that it leads to.
  withoutOthers({ body_format, type }: ItemRow, body: string): string {
    const isVisible = (ref: string) =>
      (this.item(ref) ?? this.project(parseProjectUri(ref) ?? undefined)) !== undefined
    const hide = body_format === 'text' ? withoutHiddenMarkdownLinks : withoutHiddenLinks
    const text = type === 'diagram' ? body : hide(body, isVisible)
    return withoutHiddenAddresses(text, isVisible)
  }
}

// Of an assistant outside.
export function reachOfClient(context: Basis, clientId: string | undefined): Reach {
  const { clients, grantAll, grantedProjectIds } = context.settings.onDevice().mcp
  const ofClient = clients.filter(client => client.clientId === clientId)
  const granted = new Set([
    ...grantedProjectIds,
    ...ofClient.flatMap(({ projectIds }) => projectIds),
  ])
  const projects = listProjects(context.store).filter(({ id }) => grantAll || granted.has(id))
  return new Reach(context, projects)
}
