/*
 * Stands in for a tab's label while it is renamed, focused and selected as soon as it mounts. The
 * spread title field hook writes each letter to the tab, so nothing is left to save at the end.
 * Leaving the field only compares the title with the one found at mount, offers a way back, and
 * reports through onEnd.
 */
import { useState } from 'react'
import { itemPlaceActions } from '../../../items'
import {
  ESC_OWNER_ATTR,
  isFocusLeaving,
  offerCopy,
  offerFormerName,
  RENAME_MAX_LENGTH,
  useT,
} from '../../../ui'
import { useEditorStore } from '../../editor-store'
import { isNewTitle } from '../../save/fresh-drafts'
import { focusActivePage } from '../../save/pane-registry'
import { changeTabTitle } from '../../save/tab-titles'
import { tabOf } from '../../state'
import { useTitleField } from '../use-title-field'

interface TabTitleInputProps {
  itemId: string
  placeholder: string
  onEnd(): void
}

export function TabTitleInput({ itemId, placeholder, onEnd }: TabTitleInputProps) {
  const t = useT()
  const title = useTitleField(itemId, focusActivePage)
  // The initializer runs once, so this stays the title from before the first letter.
  const [formerTitle] = useState(() => titleOf(itemId) ?? '')

  function end(typed: string) {
    const isChanged = titleOf(itemId)?.trim() !== formerTitle.trim()
    // Whoever types that much sees too little of it here to notice where it goes.
    if (typed.trim().length > Math.max(RENAME_MAX_LENGTH, formerTitle.length)) {
      // The limit is never below the old title's length, so a title that was already long can
      // still be edited.
      changeTabTitle(itemId, formerTitle)
      offerCopy(typed)
    } else if (isChanged && !isNewTitle(formerTitle)) {
      offerFormerName(formerTitle, () => putBack(itemId, formerTitle))
    }
    onEnd()
  }

  return (
    <input
      {...title}
      ref={selectAll}
      {...{ [ESC_OWNER_ATTR]: '' }}
      className="tab-input"
      aria-label={t('tabBar.renameTabAria')}
      placeholder={placeholder}
      onBlur={event => {
        title.onBlur(event)
        if (isFocusLeaving(event)) end(event.target.value)
      }}
    />
  )
}

function selectAll(input: HTMLInputElement | null): void {
  input?.focus()
  input?.select()
}

function titleOf(itemId: string): string | undefined {
  return tabOf(useEditorStore.getState(), itemId)?.title
}

function putBack(itemId: string, title: string): void {
  // The offer can outlive the tab: once that is closed, the item itself is renamed.
  if (titleOf(itemId) !== undefined) changeTabTitle(itemId, title)
  else void itemPlaceActions.renameItem(itemId, title)
}
