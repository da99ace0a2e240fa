/*
 * Shows a recovery phrase as a numbered list of words, with a button that copies it. The phrase
 * comes in as one string with a space between the words: it is split for the list alone and goes
 * to the clipboard whole. The list can also be used by itself, under a test id that its user
 * picks.
 */
import { Check, Copy, KeyRound } from 'lucide-react'
import { useEffect, useState } from 'react'
import { Button, cn, ICON_MD, ICON_SM, useT } from '../ui'

const COPIED_MS = 1500

// The words that open the store when the password is forgotten. They are shown this once.
export function RecoveryPhraseDisplay({ phrase }: { phrase: string }) {
  const t = useT()
  return (
    <section>
      <h3 className="flex items-center gap-1.5 font-strong">
        <KeyRound aria-hidden size={ICON_MD} className="text-subtle" />
        {t('recoveryPhrase.title')}
      </h3>
      <p className="mt-1 text-pretty text-chrome-sm text-muted">
        {t('recoveryPhrase.warnBefore')}{' '}
        <strong className="font-strong text-fg">{t('recoveryPhrase.warnEmphasis')}</strong>{' '}
        {t('recoveryPhrase.warnAfter')}
      </p>
      <div className="my-3">
        <PhraseWords phrase={phrase} testId="recovery-phrase" />
      </div>
      <CopyPhrase phrase={phrase} />
    </section>
  )
}

// To be written down by their numbers.
export function PhraseWords({ phrase, testId }: { phrase: string; testId: string }) {
  // Splits at each single space, so two spaces in a row would give an empty item with a number of
  // its own. For "a b a" the keys are 0, 1 and 2 and the numbers shown are 1, 2 and 3.
  return (
    <ol
      data-testid={testId}
      className="grid grid-cols-2 gap-x-4 gap-y-1.5 rounded-lg bg-sunken px-3 py-2.5 sm:grid-cols-3"
    >
      {phrase.split(' ').map((word, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a word can come twice, and none moves
        <li key={place} className="flex items-baseline gap-2">
          <span className="w-4 text-right text-chrome-xs text-subtle tabular-nums">
            {place + 1}
          </span>
          <span className="select-all font-code text-chrome-sm">{word}</span>
        </li>
      ))}
    </ol>
  )
}

function CopyPhrase({ phrase }: { phrase: string }) {
  const t = useT()
  // A new object for each copy, so that each is told of for its whole time.
  const [copy, setCopy] = useState<object | null>(null)
  // A new copy changes the dependency, so the cleanup drops the old timer before the next one
  // starts. Copied at 0 and again at 1000 ms, the mark goes at about 2500 ms, not at 1500. The
  // cleanup also runs when the button is taken away.
  useEffect(() => {
    if (!copy) return
    const timer = setTimeout(() => setCopy(null), COPIED_MS)
    return () => clearTimeout(timer)
  }, [copy])
  const Icon = copy ? Check : Copy
  // Both labels lie in the same grid cell and the hidden one still takes its room, so the button
  // keeps the width of the longer one.
  return (
    <Button
      variant="outline"
      size="sm"
      className="px-2.5 text-chrome-sm"
      onClick={() => {
        // The mark waits until the clipboard has taken the text. A refused write is swallowed and
        // leaves the label as it was.
        navigator.clipboard.writeText(phrase).then(
          () => setCopy({}),
          () => {},
        )
      }}
    >
      <Icon aria-hidden size={ICON_SM} />
      <span className="grid text-left">
        <span className={cn('col-start-1 row-start-1', copy && 'invisible')}>
          {t('recoveryPhrase.copy')}
        </span>
        <span className={cn('col-start-1 row-start-1', !copy && 'invisible')}>
          {t('recoveryPhrase.copied')}
        </span>
      </span>
    </Button>
  )
}
