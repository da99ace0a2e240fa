/*
 * Lays out a backup phrase as words to read or copy, with a warning and a button that reports the
 * end through onDone; the component keeps no state, so the words stay on screen until the parent
 * stops passing them down.
 */
import { PhraseWords } from '../../protection'
import { Button, useT } from '../../ui'
import { CopyButton } from '../help/copy-button'
import { bringIntoView, EnvStatusLine } from '../widgets'

interface PhraseRevealProps {
  phrase: string
  onDone(): void
}

// Words that are shown this once.
export function PhraseReveal({ phrase, onDone }: PhraseRevealProps) {
  const t = useT()
  return (
    <div ref={bringIntoView} className="my-2 setting-card scroll-my-3 p-3">
      <div className="mb-2.5">
        <PhraseWords phrase={phrase} testId="backup-phrase" />
      </div>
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
