import {
  type ChangeEvent,
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  useRef,
  useState,
} from 'react'
import { isFocusComingBack, isFocusLeaving, useT } from '../../ui'
import { useEditorStore } from '../editor-store'
import { isNewTitle } from '../save/fresh-drafts'
import type { WritingPlace } from '../save/pane-registry'
import { changeTabTitle } from '../save/tab-titles'
import { tabOf } from '../state'

// Marks it: what is typed in it needs no end to be kept.
export const TITLE_FIELD_ATTR = 'data-title-field'

type Field = HTMLInputElement | HTMLTextAreaElement

// The title of an open page in a field of its own. Enter and Escape lead on into the text.
export function useTitleField(itemId: string, onLeave: (place: WritingPlace) => void) {
  const t = useT()
  const title = useEditorStore(state => tabOf(state, itemId)?.title ?? '')
  // Null while the field isn't being edited: it follows the tab.
  const [draft, setDraft] = useState<string | null>(null)
  const titleBefore = useRef(title)

  // The tab has the new title with each letter: a key that closes the page, or the end of
  // the program, can't take it away.
  function edit(text: string) {
    setDraft(text)
    rename(text.trim() || titleBefore.current)
  }
  function rename(name: string) {
    if (name.trim() !== title.trim()) changeTabTitle(itemId, name)
  }

  return {
    [TITLE_FIELD_ATTR]: '',
    autoComplete: 'off',
    value: draft ?? title,
    placeholder: t('pageHeader.untitled'),
    'aria-label': t('pageHeader.titleAriaLabel'),
    spellCheck: false,
    // The name of a new page gives way to the first letter.
    onMouseDown(event: MouseEvent<Field>) {
      if (draft !== null || !isNewTitle(title)) return
      event.preventDefault()
      event.currentTarget.focus()
    },
    onFocus(event: FocusEvent<Field>) {
      const comesBack = isFocusComingBack(event)
      if (comesBack && draft !== null) return
      titleBefore.current = title
      setDraft(title)
      if (!comesBack && isNewTitle(title)) event.target.select()
    },
    onChange: (event: ChangeEvent<Field>) => edit(event.target.value.replace(/\s*\n\s*/g, ' ')),
    // What was typed waits for whoever looks into another program, with its blanks.
    onBlur(event: FocusEvent<Field>) {
      if (isFocusLeaving(event) || draft === titleBefore.current) setDraft(null)
    },
    onKeyDown(event: KeyboardEvent<Field>) {
      if (event.nativeEvent.isComposing) return
      if (event.key !== 'Enter' && event.key !== 'Escape') return
      event.preventDefault()
      event.stopPropagation()
      // A title that has come from elsewhere meanwhile gives way only to one that was typed here.
      const isTyped = draft !== null && draft !== titleBefore.current
      if (event.key === 'Escape' && isTyped) rename(titleBefore.current)
      event.currentTarget.blur()
      onLeave('caret')
    },
  }
}
