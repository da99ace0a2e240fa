/*
 * Offers the exact changes of two texts behind a button, closed at first. The comparison runs
 * whether it is open or not, since its result decides if the button appears.
 */
import { useState } from 'react'
import { Button, useT } from '../ui'
import type { ComparedVersions } from './compare-worker'
import { LowDiffText } from './diff-text'
import { useTextDiff } from './use-text-diff'

// What differs in the words of two texts that are shown already. Nothing where nothing does.
export function TextChanges({ older, newer }: ComparedVersions) {
  const t = useT()
  const [isOpen, setOpen] = useState(false)
  const lines = useTextDiff(older, newer)
  // Must come before the next test, whose optional chaining would treat null like a comparison
  // still running and show nothing.
  if (lines === null) {
    return <p className="text-chrome-xs text-subtle">{t('history.textDiffTooLarge')}</p>
  }
  if (!lines?.some(({ kind }) => kind !== 'equal')) return null
  return (
    <>
      <Button
        variant="text"
        size="xs"
        aria-expanded={isOpen}
        className="self-start text-chrome-xs"
        onClick={() => setOpen(!isOpen)}
      >
        {t(isOpen ? 'syncConflict.hideExactTextChanges' : 'syncConflict.showExactTextChanges')}
      </Button>
      {isOpen && <LowDiffText lines={lines} />}
    </>
  )
}
