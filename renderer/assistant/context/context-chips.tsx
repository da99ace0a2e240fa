/*
 * Shows as a row of chips what the conversation is about and which pages are pinned to it, with a
 * button to add more. The pinned ids come from the app store; a chip opens its page or removes its
 * own id there.
 */
import { Lock, X } from 'lucide-react'
import { itemById, PAGE_ICON, useItemsStore } from '../../items'
import { useAppStore } from '../../shell'
import { CutText, ICON_SM, useT } from '../../ui'
import { useItemTitle } from '../item-title'
import { openById } from '../messages/open-reference'
import { AddContext } from './add-context'
import { ScopeChip } from './scope-chip'

// What the assistant reads: the scope of the conversation, and the items added to it.
export function ContextChips() {
  const pinned = useAppStore(state => state.chatPinned)
  return (
    <div className="mb-2 flex flex-wrap gap-1">
      <ScopeChip />
      {pinned.map(id => (
        <PinnedChip key={id} id={id} />
      ))}
      <AddContext />
    </div>
  )
}

function PinnedChip({ id }: { id: string }) {
  const t = useT()
  // The page may be absent from the loaded items. The chip is drawn nevertheless, with the plain
  // page icon and, if no title is known either, the bare id, so it can still be removed.
  const item = useItemsStore(({ items }) => itemById(items, id))
  const title = useItemTitle(id) ?? id
  const Icon = item?.locked ? Lock : PAGE_ICON
  return (
    <span className="chat-chip">
      <Icon aria-hidden size={ICON_SM} />
      <button
        type="button"
        className="flex max-w-35 hover:text-accent"
        onClick={() => openById(id)}
      >
        <CutText>{title}</CutText>
      </button>
      <button
        type="button"
        aria-label={t('chat.unpin', { title })}
        className="hover:text-accent"
        onClick={() => useAppStore.getState().removeChatPinned(id)}
      >
        <X aria-hidden size={ICON_SM} />
      </button>
    </span>
  )
}
