import { uriOfItem } from '../../shared/items/uri'
import type { Item, Project } from '../../shared/records'
import { translateCached, useToastStore } from '../ui'

// The address of an item, and the way by which addresses are copied.

type LinkedItem = Pick<Item, 'type' | 'slug'>
type LinkedProject = Pick<Project, 'id'>

function buildCopyLinkFormats(input: {
  item: LinkedItem
  project: LinkedProject
  anchor?: string | undefined
}): { uri: string } {
  const { item, project, anchor } = input
  return { uri: uriOfItem({ ...item, project_id: project.id }, anchor) }
}

// Item or project may be unknown to the page: then the user is told that nothing was copied.
export async function copyItemLink(
  item: LinkedItem | null | undefined,
  project: LinkedProject | null | undefined,
  anchor?: string,
): Promise<void> {
  await copyLinkAddress(
    item && project ? buildCopyLinkFormats({ item, project, anchor }).uri : null,
  )
}

// Null: there is nothing to copy, which the user is told too.
export async function copyLinkAddress(href: string | null): Promise<boolean> {
  const toast = useToastStore.getState().push
  try {
    if (href === null) throw new Error('Nothing to link to')
    await navigator.clipboard.writeText(href)
    toast(translateCached('linkCaretBar.copied'), 'info', { variant: 'subtle' })
    return true
  } catch {
    const text = translateCached('errorBoundary.copyFailed')
    toast(text, 'warn', { variant: 'subtle', durationMs: 2200 })
    return false
  }
}
