/*
 * Works out from the active space and the current project whose events are read. The result is
 * memoized, so effects that depend on it run again only when one of these inputs changes.
 */
import { useMemo } from 'react'
import { useActiveSpace } from '../projects'
import { useAppStore } from '../shell'

// Whose events the calendar shows: a project's, or those of the whole space.
export interface CalendarScope {
  /**
   * A project's own id, or 'space:s1' for the space s1.
   */
  key: string
  currentProjectId: string | null
  projectIds: readonly string[]
  spaceProjectIds: readonly string[]
}

export function useCalendarScope(): CalendarScope {
  const { id: spaceId, activeProjects } = useActiveSpace()
  const currentProjectId = useAppStore(state => state.currentProjectId)
  return useMemo(() => {
    const spaceProjectIds = activeProjects.map(project => project.id)
    return {
      key: currentProjectId ?? `space:${spaceId}`,
      currentProjectId,
      projectIds: currentProjectId === null ? spaceProjectIds : [currentProjectId],
      spaceProjectIds,
    }
  }, [spaceId, activeProjects, currentProjectId])
}
