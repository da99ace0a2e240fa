/*
 * Drops or copies the columns stored for one project or space, building a new map each time so
 * that the other entries are kept.
 */
import type { Basis } from '../basis'

type WithSettings = Pick<Basis, 'settings'>

// Called inside the write that deletes the project or the space.

export function forgetProjectColumns({ settings }: WithSettings, projectId: string): void {
  const { [projectId]: gone, ...others } = settings.get().kanbanColumnsByProject ?? {}
  // Where nothing is stored for the project, nothing is saved either.
  if (gone) settings.save({ kanbanColumnsByProject: others })
}

export function forgetSpaceColumns({ settings }: WithSettings, spaceId: string): void {
  const { [spaceId]: gone, ...others } = settings.get().kanbanBySpace ?? {}
  if (gone) settings.save({ kanbanBySpace: others })
}

export function copySpaceColumns({ settings }: WithSettings, from: string, to: string): void {
  const sets = settings.get().kanbanBySpace ?? {}
  const set = sets[from]
  // A set that `to` already has is replaced.
  if (set) settings.save({ kanbanBySpace: { ...sets, [to]: set } })
}
