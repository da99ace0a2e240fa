/*
 * Finds the place that would take files dropped at a point, and steadies that answer while the
 * pointer moves. The places are tried in a fixed order: an open text page, a note editor, a
 * sidebar row, and last the window, which is the answer when nothing else is hit. The key of a
 * zone is what the hysteresis compares, so zones that should count as different need different
 * keys.
 */
import { findProject } from '../../projects'
import { useAppStore } from '../../shell'
import { findNoteEditorFileAttachHitAtPoint, type NoteEditorFileAttachEntry } from '../open-pages'
import { findTextPageFileDropHitAtPoint, type TextPageFileDropTarget } from './text-page-targets'

// Where files would land that are dragged over the window.
export type OsDropZone = {
  // The same as long as the pointer stays in the zone.
  key: string
  owner: Element | null
  label: string | null
} & (
  | { zone: 'text-page'; pageEmpty: boolean; codeTarget: TextPageFileDropTarget }
  | { zone: 'doc-body'; noteAttach: NoteEditorFileAttachEntry }
  | { zone: 'sidebar'; sidebar: { projectId: string; folderId: string | null } }
  | { zone: 'window' }
)

export function resolveOsDropZoneAtPoint(x: number, y: number): OsDropZone {
  const textPage = findTextPageFileDropHitAtPoint(x, y)
  if (textPage) {
    const { entry: codeTarget, element: owner } = textPage
    // The page is part of the key: going from one open text page to another is a change of zone.
    const key = `text-page:${codeTarget.itemId}`
    const pageEmpty = codeTarget.isEmpty()
    return { zone: 'text-page', key, owner, label: null, pageEmpty, codeTarget }
  }
  const page = findNoteEditorFileAttachHitAtPoint(x, y)
  if (page) {
    const { entry: noteAttach, element: owner } = page
    return { zone: 'doc-body', key: 'doc-body', owner, label: null, noteAttach }
  }
  // Searched upwards from the deepest element, so an icon or a label inside a row counts as the
  // row.
  const row = document.elementFromPoint(x, y)?.closest<HTMLElement>('[data-os-drop-project]')
  const { osDropProject: projectId, osDropFolder, osDropLabel } = row?.dataset ?? {}
  if (row && projectId) {
    // A row without a folder stands for the project itself. Its key then ends in a colon, as in
    // 'sidebar:p1:'.
    const folderId = osDropFolder ?? null
    return {
      zone: 'sidebar',
      key: `sidebar:${projectId}:${folderId ?? ''}`,
      owner: row,
      label: osDropLabel ?? null,
      sidebar: { projectId, folderId },
    }
  }
  return {
    zone: 'window',
    key: 'window',
    owner: document.querySelector('[data-os-drop-window]'),
    label: findProject(useAppStore.getState().currentProjectId)?.name ?? null,
  }
}

// A zone that the pointer only crosses is never shown: a new one counts after the delay.
export function createZoneHysteresis(delayMs: number) {
  let stable: string | null = null
  let candidate: { key: string; since: number } | null = null
  return {
    // The first key counts at once. With a delay of 150, 'a' at 0 and 'b' at 100 give 'a'; 'b'
    // again at 249 still gives 'a', at 250 it gives 'b'. Going back to 'a' in between starts the
    // wait anew. Time is looked at only in a call, so a pointer at rest has to be fed as well.
    feed(key: string, nowMs: number): string {
      stable ??= key
      if (key === stable) candidate = null
      else if (candidate?.key !== key) candidate = { key, since: nowMs }
      else if (nowMs - candidate.since >= delayMs) {
        stable = key
        candidate = null
      }
      return stable
    },
    // The next key then counts at once, as for a new drag.
    reset() {
      stable = null
      candidate = null
    },
  }
}
