import { Search } from 'lucide-react'
import { useAppStore } from '../shell'
import { ICON_MD, TbIconButton, useT } from '../ui'

export function SearchButton() {
  const t = useT()
  const toggleSearchOpen = useAppStore(state => state.toggleSearchOpen)
  return (
    <TbIconButton label={t('topbar.search')} tip={t('topbar.searchTip')} onClick={toggleSearchOpen}>
      <Search aria-hidden size={ICON_MD} />
    </TbIconButton>
  )
}
