import { Button, useT } from '../../ui'
import { CopyButton } from '../help/copy-button'
import { EnvStatusLine } from '../widgets'
import { bringIntoView } from './warning-panel'

interface PhraseRevealProps {
  phrase: string
  onDone(): void
}

// Words that are shown this once.
export function PhraseReveal({ phrase, onDone }: PhraseRevealProps) {
  const t = useT()
  return (
    <div
      ref={bringIntoView}
      className="my-2 scroll-my-3 rounded-lg border border-surface-border p-3"
    >
      <ol
        data-testid="backup-phrase"
        className="mb-2.5 grid grid-cols-2 gap-x-4 gap-y-1.5 rounded-lg bg-sunken px-3 py-2.5 sm:grid-cols-3"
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
      <EnvStatusLine tone="warn">{t('syncSettings.phraseRevealWarn')}</EnvStatusLine>
      <div className="mt-2.5 flex flex-wrap gap-2">
        <CopyButton text={phrase} label="syncSettings.copy" />
        <Button variant="outline" size="sm" className="px-3 text-chrome-sm" onClick={onDone}>
          {t('syncSettings.phraseRevealDone')}
        </Button>
      </div>
    </div>
  )
}
