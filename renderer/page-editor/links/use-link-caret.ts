import { useCallback, useEffect, useState } from 'react'
import type { EditorSession } from '../editor/editor-session'
import { type LinkTarget, linkTargetAtPos } from './link-ranges'

// A press inside the bar is none in the text.
export const LINK_CARET_BAR_ATTR = 'data-link-caret-bar'

// The link that the caret rests on. Only for a caret that a key has put there: a click opens
// the link, and a bar over it would be in the way.
export function useLinkCaret(session: EditorSession): LinkTarget | null {
  const { view } = session
  const [target, setTarget] = useState<LinkTarget | null>(null)

  const read = useCallback(() => {
    // In a block with an editor of its own there is none, and the page isn't asked.
    const selection = view.hasFocus() ? view.state.selection : null
    const next = selection?.empty ? linkTargetAtPos(view.state, selection.from) : null
    setTarget(now => (isSame(now, next) ? now : next))
  }, [view])

  useEffect(() => {
    let isByKey = false
    const update = () => {
      if (isByKey) read()
      else setTarget(null)
    }
    const onKey = () => {
      isByKey = true
      // The caret moves after the key.
      setTimeout(update)
    }
    const onPress = ({ target }: MouseEvent) => {
      if (target instanceof Element && target.closest(`[${LINK_CARET_BAR_ATTR}]`)) return
      isByKey = false
      update()
    }
    const stop = session.subscribe(update)
    view.dom.addEventListener('keydown', onKey)
    view.dom.addEventListener('blur', update)
    document.addEventListener('mousedown', onPress, true)
    return () => {
      stop()
      view.dom.removeEventListener('keydown', onKey)
      view.dom.removeEventListener('blur', update)
      document.removeEventListener('mousedown', onPress, true)
    }
  }, [session, view, read])
  return target
}

function isSame(a: LinkTarget | null, b: LinkTarget | null): boolean {
  return (
    a === b ||
    (a?.from === b?.from && a?.to === b?.to && a?.href === b?.href && a?.text === b?.text)
  )
}
