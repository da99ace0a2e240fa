import { buildZelkoraItemUri, itemTypeToUriSegment } from '../../../shared/items/uri'
import { itemById, useItemsStore } from '../../items'
import { useProjectsStore } from '../../projects'
import { translateCached as t, useToastStore } from '../../ui'

export async function copyTabLink(itemId: string): Promise<void> {
  const toast = useToastStore.getState().push
  try {
    await navigator.clipboard.writeText(uriOf(itemId))
    toast(t('linkCaretBar.copied'), 'info', { variant: 'subtle' })
  } catch {
    toast(t('errorBoundary.copyFailed'), 'warn', { variant: 'subtle', durationMs: 2200 })
  }
}

function uriOf(itemId: string): string {
  const item = itemById(useItemsStore.getState().items, itemId)
  const { projects } = useProjectsStore.getState()
  if (!item || !projects.some(({ id }) => id === item.project_id)) {
    throw new Error('The link of an unknown item')
  }
  return buildZelkoraItemUri({
    projectSlug: item.project_id,
    typeSegment: itemTypeToUriSegment(item.type),
    itemSlug: item.slug,
  })
}
