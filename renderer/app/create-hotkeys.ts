import { useEffect } from 'react'
import { createOperations } from '../items'
import { areaOf, hasMod, matchesFromFileHotkey, useAppStore } from '../shell'
import { isAnyModalOpen } from '../ui'
import { areas } from './areas'

// The editable bodies of pages. In any other field the keys belong to the field.
export const EDITOR_BODY_ROOTS = '.cm-content, .ProseMirror'

// New page, new text page, new diagram, and a page from a file.
export function useCreateItemHotkeys(): void {
  useEffect(() => {
    window.addEventListener('keydown', createByHotkey)
    return () => window.removeEventListener('keydown', createByHotkey)
  }, [])
}

export function createByHotkey(event: KeyboardEvent): void {
  const isFromFile = matchesFromFileHotkey(event)
  if (!isFromFile && !(hasMod(event) && event.code === 'KeyN')) return
  const isWelcoming = useAppStore.getState().onboardingStage === 'welcome'
  if (isAnyModalOpen() || isWelcoming || isTypingElsewhere(document.activeElement)) return
  event.preventDefault()
  // Held down, the key makes one page.
  if (event.repeat) return
  const { requestCreate } = createOperations
  if (isFromFile) areas.createFromFile?.()
  else if (event.altKey) void requestCreate('note', { bodyFormat: 'text' })
  else if (!event.shiftKey) void requestCreate('note')
  else if (areaOf('diagram')) void requestCreate('diagram')
}

function isTypingElsewhere(focused: Element | null): boolean {
  if (!(focused instanceof HTMLElement)) return false
  if (focused.matches('input, textarea')) return true
  return focused.isContentEditable && !focused.closest(EDITOR_BODY_ROOTS)
}
