/*
 * Offers a button that opens a search over the pages of the conversation's project, each of which
 * can be pinned to the context. Picker keeps just the query; the pinned ids live in the app store,
 * so adding one there renders the list anew without it.
 */
import { Lock, Plus } from 'lucide-react'
import { useState } from 'react'
import { PAGE_ICON } from '../../items'
import { useAppStore } from '../../shell'
import {
  CutText,
  ICON_SM,
  Input,
  MENU_ITEM_CLASS,
  PANEL_AUTOFOCUS_ATTR,
  Popover,
  useT,
} from '../../ui'
import { findUnpinned } from '../composer/suggestions'
import { useOfferedItems } from '../composer/use-offered-items'

export function AddContext() {
  const t = useT()
  return (
    <Popover
      label={t('chat.addContext')}
      contentClassName="w-72"
      trigger={
        <button type="button" className="chat-chip border-dashed" aria-label={t('chat.addContext')}>
          <Plus aria-hidden size={ICON_SM} />
          {t('chat.contextBtn')}
        </button>
      }
    >
      <Picker />
    </Popover>
  )
}

// Stays open: one often adds several.
function Picker() {
  const t = useT()
  const [query, setQuery] = useState('')
  const items = useOfferedItems()
  const pinned = useAppStore(state => state.chatPinned)
  // An empty query matches every title, so the list starts with the first pages not yet pinned, up
  // to the limit of findUnpinned. Pages beyond it are reached by typing more.
  const found = findUnpinned(items, pinned, query)
  return (
    <>
      <Input
        inputSize="sm"
        value={query}
        aria-label={t('chat.contextSearch')}
        placeholder={t('chat.contextSearch')}
        className="mb-1"
        {...{ [PANEL_AUTOFOCUS_ATTR]: '' }}
        onChange={event => setQuery(event.target.value)}
      />
      <div className="max-h-64 overflow-y-auto">
        {found.map(({ id, locked, title }) => {
          // The row below cancels mousedown, which keeps the focus in the search field: the user
          // can add a page and type on.
          const Icon = locked ? Lock : PAGE_ICON
          return (
            <button
              key={id}
              type="button"
              className={MENU_ITEM_CLASS}
              onMouseDown={event => event.preventDefault()}
              onClick={() => useAppStore.getState().addChatPinned(id)}
            >
              <Icon aria-hidden size={ICON_SM} />
              <CutText>{title}</CutText>
            </button>
          )
        })}
        {found.length === 0 && (
          <p className="px-2 py-1.5 text-chrome-xs text-subtle">{t('search.nothingFound')}</p>
        )}
      </div>
    </>
  )
}
