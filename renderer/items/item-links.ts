import { buildZelkoraItemUri, itemTypeToUriSegment } from '../../shared/items/uri'
import type { Item, Project } from '../../shared/records'
import { translateCached, useToastStore } from '../ui'

type LinkedItem = Pick<Item, 'type' | 'slug'>
type LinkedProject = Pick<Project, 'id'>

function buildCopyLinkFormats(input: {
  item: LinkedItem
  project: LinkedProject
  anchor?: string | undefined
}): { uri: string } {
  const { item, project, anchor } = input
  const uri = buildZelkoraItemUri({
    projectSlug: project.id,
    typeSegment: itemTypeToUriSegment(item.type),
    itemSlug: item.slug,
    ...(anchor !== undefined && { anchor }),
  })
  return { uri }
}

// Item or project may be unknown to the page: then the user is told that nothing was copied.
export async function copyItemLink(
  item: LinkedItem | null | undefined,
  project: LinkedProject | null | undefined,
  anchor?: string,
): Promise<void> {
  const toast = useToastStore.getState().push
  try {
    if (!item || !project) throw new Error('The link of an unknown item')
    await navigator.clipboard.writeText(buildCopyLinkFormats({ item, project, anchor }).uri)
    toast(translateCached('linkCaretBar.copied'), 'info', { variant: 'subtle' })
  } catch {
    toast(translateCached('errorBoundary.copyFailed'), 'warn', {
      variant: 'subtle',
      durationMs: 2200,
    })
  }
}
