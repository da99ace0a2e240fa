import { allAreas } from '../../shell'
import { useEditorStore } from '../editor-store'
import { tabOf } from '../state'
import { DeletedPageBanner } from './deleted-page-banner'

interface PageBannersProps {
  itemId: string
  // Not known yet, or hidden by its lock.
  isHidden: boolean
}

// What there is to say about an open page, above its editor.
export function PageBanners({ itemId, isHidden }: PageBannersProps) {
  const isDeleted = useEditorStore(state => tabOf(state, itemId)?.isDeleted === true)
  return (
    <>
      {isDeleted && <DeletedPageBanner itemId={itemId} />}
      {!isHidden &&
        allAreas().map(
          ({ id, pageBanner: Banner }) => Banner && <Banner key={id} itemId={itemId} />,
        )}
    </>
  )
}
