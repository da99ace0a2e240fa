/*
 * Holds the state of the preview's search bar and sends its searches to the session. Typing goes
 * through change, which waits 140 ms before it searches, while stepping between matches searches
 * at once. Results come back through take, and both the status text and the next step are worked
 * out from the last one, so the owner of the session has to pass them in.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { Translate } from '../../../shared/translate'
import type { PreviewSearchResult } from '../../document'
import { useT } from '../../ui'
import { formatSearchMatchTotal } from '../editor/search-count'
import type { PreviewSearchBarProps } from './preview-search-bar'
import { NO_QUERY, type PreviewSession } from './preview-session'

const BAR_DEBOUNCE_MS = 140

// The preview's own search, for when no editor stands beside it.
export function usePreviewSearch(session: PreviewSession | null) {
  const t = useT()
  const inputRef = useRef<HTMLInputElement>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const [isOpen, setOpen] = useState(false)
  const [query, setQuery] = useState('')
  const [result, setResult] = useState<PreviewSearchResult | null>(null)
  useEffect(() => () => clearTimeout(timer.current), [])

  const change = useCallback(
    (text: string) => {
      // Comes before either branch: a search still waiting would otherwise run after the field was
      // emptied or the bar closed, and bring its marks back.
      clearTimeout(timer.current)
      setQuery(text)
      if (text.trim() !== '') {
        timer.current = setTimeout(
          () => session?.search({ ...NO_QUERY, query: text }),
          BAR_DEBOUNCE_MS,
        )
        return
      }
      setResult(null)
      session?.search(NO_QUERY)
    },
    [session],
  )
  const open = useCallback(() => {
    // At once: what is typed next is sought.
    flushSync(() => setOpen(true))
    // The input must be in the document by now, which is why the state above is flushed first.
    inputRef.current?.select()
  }, [])
  const close = useCallback(() => {
    setOpen(false)
    change('')
  }, [change])

  function navigate(direction: 1 | -1) {
    const count = result?.count ?? 0
    if (query.trim() === '' || !result || count === 0) return
    // The first step forwards leads to the first match, the first one back to the last.
    const start = result.activeIndex >= 0 ? result.activeIndex : direction > 0 ? -1 : 0
    // Adding count keeps the remainder from going negative. With 3 matches and none active,
    // forwards gives (-1 + 1 + 3) % 3 = 0 and back gives (0 - 1 + 3) % 3 = 2; forwards from the
    // last, (2 + 1 + 3) % 3 = 0, wraps round.
    const index = (start + direction + count) % count
    session?.search({ ...NO_QUERY, query, active: { kind: 'index', index }, scroll: true })
  }

  const bar: PreviewSearchBarProps = {
    query,
    onQueryChange: change,
    status: query.trim() === '' || !result ? '' : statusOf(result, t),
    onNavigate: navigate,
    onClose: close,
    inputRef,
  }
  return { isOpen, open, close, toggle: isOpen ? close : open, take: setResult, bar }
}

function statusOf({ count, capped, activeIndex }: PreviewSearchResult, t: Translate): string {
  if (count === 0) return t('search.nothingFound')
  // A capped count is a lower bound, hence the plus: index 4 of 1000 reads "5 / 1000+".
  if (capped) return activeIndex >= 0 ? `${activeIndex + 1} / ${count}+` : `${count}+`
  return activeIndex >= 0
    ? t('codePreview.matchPosition', { index: activeIndex + 1, total: count })
    : formatSearchMatchTotal(count)
}
