import { EDITOR_MENU_ID } from '../../ui'

// Keeps everything but the screen from being seen, focused or clicked, also what comes to the
// page later. The screen has to be a child of the body. Answers how to stop.
export function shieldPage(screen: HTMLElement): () => void {
  const shielded = new Set<HTMLElement>()

  function shield(element: Element) {
    if (!(element instanceof HTMLElement) || element === screen || element.inert) return
    // The menu of one of the screen's own fields: others can't open any.
    if (element.querySelector(`#${EDITOR_MENU_ID}`)) return
    const hadFocus = element.contains(document.activeElement)
    element.inert = true
    // A print of the window, kept as a file, would hold the text behind the screen.
    element.style.contentVisibility = 'hidden'
    shielded.add(element)
    if (hadFocus) screen.querySelector('input')?.focus()
  }

  function shieldAll() {
    for (const element of document.body.children) shield(element)
  }

  // The browser's tools for developers would show it all.
  const stopTools = new AbortController()
  const { signal } = stopTools
  window.addEventListener('keydown', holdToolsBack, { capture: true, signal })
  window.addEventListener('contextmenu', holdToolsBack, { capture: true, signal })

  // The caret of the screen's field is a selection too: without it nothing can be typed.
  const selection = document.getSelection()
  if (!screen.contains(selection?.anchorNode ?? null)) selection?.removeAllRanges()
  shieldAll()
  const watcher = new MutationObserver(shieldAll)
  watcher.observe(document.body, { childList: true })
  return () => {
    watcher.disconnect()
    stopTools.abort()
    for (const element of shielded) {
      element.inert = false
      element.style.contentVisibility = ''
    }
  }
}

function holdToolsBack(event: KeyboardEvent | MouseEvent): void {
  // Fields have a menu of ours.
  const leadsThere =
    event instanceof KeyboardEvent
      ? event.key === 'F12' || isToolsKey(event)
      : !(event.target instanceof Element && event.target.matches('input, textarea'))
  if (leadsThere) event.preventDefault()
}

function isToolsKey({ code, ctrlKey, metaKey, shiftKey, altKey }: KeyboardEvent): boolean {
  return (ctrlKey || metaKey) && (shiftKey || altKey) && ['KeyI', 'KeyJ', 'KeyC'].includes(code)
}
