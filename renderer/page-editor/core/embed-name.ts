import type { Node } from 'prosemirror-model'
import { itemById, useItemsStore } from '../../items'
import { translateCached as t } from '../../ui'

// Stands for a page or a diagram where only its name can be shown.
export function embedName({ attrs }: Node): string {
  const item = itemById(useItemsStore.getState().items, attrs.diagramId ?? attrs.pageId)
  const title = item?.title.trim() || t('richEditor.mdUntitled')
  return attrs.diagramId ? t('richEditor.mdDiagramEmbed', { title }) : title
}
