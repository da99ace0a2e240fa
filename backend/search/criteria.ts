/*
 * Turns a typed query into the criteria from which the SQL conditions of a search are built. The
 * scope of the query first narrows the projects to look in. Within these, the filters for project
 * and status typed in the text are resolved to ids, with the boards and the interface language
 * deciding which columns a status means. In the result null means no condition, whereas an empty
 * list of projects or statuses matches nothing.
 */
import { kanbanColumnLabel } from '../../shared/board/column-labels'
import { ARCHIVED_STATUS } from '../../shared/board/columns'
import type { ParsedPayloadOf } from '../../shared/channels/channel'
import type { SearchSort, searchChannels } from '../../shared/channels/search'
import {
  filterProjectsBySpace,
  listWorkspaceSpaces,
  normalizeActiveSpaceId,
} from '../../shared/projects/spaces'
import type { Project } from '../../shared/records'
import { parseSearchQuery, type SearchQueryFilters } from '../../shared/search/query'
import { foldCase } from '../../shared/text/fold-letters'
import { t } from '../../shared/translate'
import type { Basis } from '../basis'

import { listFolders } from '../folders/store'
import { boardsOf } from '../kanban/boards'
import { listProjects } from '../projects/store'
import { dayRange } from './day-range'
import { searchedWords } from './words'

// What a search asks of the items, once everything is known that the settings say.
export interface Criteria {
  // As typed, without the filters.
  text: string
  words: string[]
  titleWords: string[]
  // null: of any project.
  projectIds: string[] | null
  // Pairs of project and status; null: of any status.
  statuses: [string, string][] | null
  /**
   * A type that the conditions don't know finds nothing, rather than being ignored.
   */
  type: string | null
  // All of them.
  labels: string[]
  locked: boolean | null
  // Times between which the last change lies.
  since: string | null
  /**
   * Exclusive, while `since` is inclusive: a change at exactly this time is left out.
   */
  until: string | null
  sort: SearchSort
  limit: number
}

type Query = ParsedPayloadOf<(typeof searchChannels)['search:query']>

export function criteriaOf(context: Basis, query: Query, projects: readonly Project[]): Criteria {
  const filters = parseSearchQuery(query.query)
  const { text, title = '', type = null, labels = [], locked = null, before, after } = filters
  // Equal counts suffice only because `projects` is a selection from the same store. Without a
  // project filter the condition on projects can then be dropped.
  const isEverywhere = projects.length === listProjects(context.store).length
  const named = projects.filter(project => isNamed(project, filters.project))
  return {
    text,
    words: searchedWords(text),
    titleWords: searchedWords(title),
    projectIds: isEverywhere && !filters.project ? null : named.map(({ id }) => id),
    statuses: statusesOf(context, named, filters),
    type,
    labels: labels.map(foldCase),
    locked,
    since: after ? dayRange(after).end : null,
    until: before ? dayRange(before).start : null,
    sort: query.sort,
    limit: query.limit,
  }
}

export function searchedProjects(
  { store }: Basis,
  query: Query,
  shownSpaceId: string | undefined,
): Project[] {
  const projects = listProjects(store)
  // The scope "project" without an id falls back to all projects.
  if (query.scope === 'all' || (query.scope === 'project' && !query.projectId)) return projects
  if (query.scope === 'project') return projects.filter(({ id }) => id === query.projectId)
  const folders = listFolders(store)
  const spaceId =
    query.spaceId ?? normalizeActiveSpaceId(shownSpaceId, listWorkspaceSpaces(folders, projects))
  return filterProjectsBySpace(projects, folders, spaceId)
}

function isNamed({ id, name }: Project, filter: string | undefined): boolean {
  // An id has to match exactly, a name in any part and regardless of case: "art" finds "Party".
  // Several projects can match.
  return !filter || id === filter || foldCase(name).includes(foldCase(filter))
}

// A column is known by its id, or by any part of the name that the user sees.
function statusesOf(
  context: Basis,
  projects: readonly Project[],
  { status }: SearchQueryFilters,
): [string, string][] | null {
  // Not the same as a status that no column bears: that gives an empty list, and nothing is found.
  if (!status) return null
  const wanted = foldCase(status)
  const { boardOf } = boardsOf(context)
  const locale = context.settings.get().uiLocale === 'en' ? 'en' : 'ru'
  return projects.flatMap(({ id: projectId }) => {
    const columns = boardOf(projectId).columns.filter(column => {
      const label = kanbanColumnLabel(column, key => t(locale, key))
      return foldCase(column.id) === wanted || foldCase(label).includes(wanted)
    })
    const ids = columns.map(({ id }) => id)
    // Added only for the exact id, not for part of it. If a column has already given it, the
    // double pair does no harm in an IN condition.
    if (wanted === ARCHIVED_STATUS) ids.push(ARCHIVED_STATUS)
    // Paired with the project because boards differ: one word can mean different columns in two
    // projects.
    return ids.map((id): [string, string] => [projectId, id])
  })
}
