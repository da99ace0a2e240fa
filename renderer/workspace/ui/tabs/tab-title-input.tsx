import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { ESC_OWNER_ATTR, useT } from '../../../ui'
import { focusActivePage } from '../../save/pane-registry'

interface TabTitleInputProps {
  value: string
  placeholder: string
  onCommit(title: string): void
  onCancel(): void
}

// Enter and leaving the field take the new title over, Escape keeps the old one.
export function TabTitleInput({ value, placeholder, onCommit, onCancel }: TabTitleInputProps) {
  const t = useT()
  // A title that has come from elsewhere meanwhile gives way only to one that was typed here.
  const [before] = useState(value)
  const [text, setText] = useState(value)
  const isDone = useRef(false)

  function finish(title: string) {
    if (isDone.current) return
    isDone.current = true
    if (title === before) onCancel()
    else onCommit(title)
  }
  // The bar can go while a title is being typed, when a hotkey splits the panes.
  const keepTyped = useEffectEvent(() => {
    if (text !== before) finish(text.trim())
  })
  useEffect(() => keepTyped, [])

  return (
    <input
      ref={selectAll}
      autoComplete="off"
      {...{ [ESC_OWNER_ATTR]: '' }}
      className="tab-input"
      aria-label={t('tabBar.renameTabAria')}
      spellCheck={false}
      placeholder={placeholder}
      value={text}
      onChange={event => setText(event.target.value)}
      onBlur={() => finish(text.trim())}
      onKeyDown={event => {
        if (event.nativeEvent.isComposing) return
        if (event.key !== 'Enter' && event.key !== 'Escape') return
        if (event.key === 'Escape') event.stopPropagation()
        // The page gets the focus, and would get the key as well.
        event.preventDefault()
        finish(event.key === 'Enter' ? text.trim() : before)
        focusActivePage()
      }}
    />
  )
}

function selectAll(input: HTMLInputElement | null): void {
  input?.focus()
  input?.select()
}
