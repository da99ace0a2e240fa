/*
 * Collects the notices above a page. The areas add theirs only for an item that is in the store
 * and not masked, while the banner of a deleted page depends on its tab alone.
 */
import { itemById, useItemsStore } from '../../items'
import { allAreas } from '../../shell'
import { useEditorStore } from '../editor-store'
import { useIsMasked } from '../item-lock-store'
import { tabOf } from '../state'
import { DeletedPageBanner } from './deleted-page-banner'

// What there is to say about an open page, above its editor.
export function PageBanners({ itemId }: { itemId: string }) {
  const isKnown = useItemsStore(state => itemById(state.items, itemId) !== undefined)
  const isMasked = useIsMasked(itemId)
  // Asked of the tab, so it holds even without an item.
  const isDeleted = useEditorStore(state => tabOf(state, itemId)?.isDeleted === true)
  return (
    <>
      {isDeleted && <DeletedPageBanner itemId={itemId} />}
      {isKnown &&
        !isMasked &&
        allAreas().map(
          ({ id, pageBanner: Banner }) => Banner && <Banner key={id} itemId={itemId} />,
        )}
    </>
  )
}
