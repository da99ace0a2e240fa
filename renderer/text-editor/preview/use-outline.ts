/*
 * Builds the outline from the feed's text once on mount and again 250 ms after the last change,
 * with each heading's offset as the target of its entry.
 */
import { useEffect, useState } from 'react'
import type { OutlineRailEntry } from '../../workspace'
import type { EditorFeed } from './editor-feed'
import { buildMarkdownOutline } from './markdown-outline'

const SOURCE_DEBOUNCE_MS = 250

// The headings of a text that is being written. The same list as long as nothing in it changes.
export function useMarkdownOutline(feed: EditorFeed): readonly OutlineRailEntry[] {
  const [entries, setEntries] = useState<readonly OutlineRailEntry[]>([])
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const read = () => {
      const next = buildMarkdownOutline(feed.text()).map(({ offset, ...entry }) => ({
        ...entry,
        target: offset,
      }))
      // Every read makes new objects, so the lists are compared as JSON. Handing back the old
      // state lets React keep the list's identity and skip the update.
      setEntries(now => (JSON.stringify(now) === JSON.stringify(next) ? now : next))
    }
    read()
    const stop = feed.follow({
      onText() {
        clearTimeout(timer)
        timer = setTimeout(read, SOURCE_DEBOUNCE_MS)
      },
    })
    return () => {
      stop()
      clearTimeout(timer)
    }
  }, [feed])
  return entries
}
