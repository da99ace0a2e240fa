/*
 * Shows how the spellcheck dictionaries are doing and lists the user's own words, each with a
 * button to remove it. Two hooks fetch this separately when the component mounts: the status also
 * follows pushed changes, while the words are read once and then kept up to date by the removals
 * made here. A pure function picks the status line, so its order of precedence can be tested
 * without rendering.
 */
import { TriangleAlert, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { type DictionaryStatus, spellcheckLanguageLabel } from '../../../shared/channels/spellcheck'
import { Button, ICON_SM, invoke, on, SectionLabel, useT, useToastStore } from '../../ui'
import { EnvStatusLine, Hint } from '../widgets'

// The state of the dictionaries, and the words that the user has taught them.
export function SpellcheckDictionary({ enabled }: { enabled: boolean }) {
  const t = useT()
  const status = useDictionaryStatus()
  const { words, remove } = useOwnWords()
  // Has three values: undefined until a status has told, then true or false. The texts below must
  // treat undefined on its own, or they would claim something about the dictionary that isn't
  // known yet.
  const isOs = status?.osDictionary
  // Words can arrive before the status, or without it when that request fails. They are listed
  // then too, with the neutral label for removal.
  if (isOs === undefined && words.length === 0) return null

  const removeLabel =
    isOs === undefined
      ? t('settings.spellcheckWordRemoveNeutral')
      : t(isOs ? 'settings.spellcheckWordRemoveOs' : 'settings.spellcheckWordRemove')
  return (
    <div className="flex flex-col gap-1.5">
      <StatusLine enabled={enabled} status={status} />
      {isOs !== undefined && (
        <Hint>{t(isOs ? 'settings.spellcheckOsDictHint' : 'settings.spellcheckAppDictHint')}</Hint>
      )}
      {words.length > 0 && (
        <section>
          <div className="mb-1 flex flex-wrap items-baseline gap-x-1">
            <SectionLabel density="panel" gap="flush" as="h4" className="pb-0">
              {t('settings.spellcheckWords')}
            </SectionLabel>
            {isOs !== undefined && (
              <Hint>
                ·{' '}
                {t(
                  isOs
                    ? 'settings.spellcheckWordRemoveOsHint'
                    : 'settings.spellcheckWordRemoveHint',
                )}
              </Hint>
            )}
          </div>
          <ul className="flex flex-wrap gap-1">
            {words.map(word => (
              <li
                key={word}
                className="flex h-control-sm min-w-0 items-center rounded-sm bg-hover pl-2 text-chrome-xs"
              >
                <span className="truncate">{word}</span>
                <Button
                  size="xs"
                  aria-label={`${removeLabel}: ${word}`}
                  onClick={() => void remove(word)}
                >
                  <X aria-hidden size={ICON_SM} />
                </Button>
              </li>
            ))}
          </ul>
        </section>
      )}
    </div>
  )
}

function StatusLine({ enabled, status }: { enabled: boolean; status: DictionaryStatus | null }) {
  const t = useT()
  const line = resolveSpellcheckStatusLine(enabled, status)
  if (!line) return null
  if (line.kind === 'failed') {
    // The codes become readable names, joined into the one message.
    const langs = line.codes.map(spellcheckLanguageLabel).join(', ')
    return (
      <EnvStatusLine tone="warn">
        <TriangleAlert aria-hidden size={ICON_SM} className="mr-1 inline-block align-text-bottom" />
        {t('settings.spellcheckDictFailed', { langs })}
      </EnvStatusLine>
    )
  }
  // The failed kind has returned above, so what is left is a key of STATUS_TEXTS.
  return <EnvStatusLine tone="neutral">{t(STATUS_TEXTS[line.kind])}</EnvStatusLine>
}

/**
 * The kinds of SpellcheckStatusLine are derived from these keys, so a new kind without details
 * needs just an entry here and a case in the resolver.
 */
const STATUS_TEXTS = {
  os: 'settings.spellcheckDictOs',
  downloading: 'settings.spellcheckDictDownloading',
  ready: 'settings.spellcheckDictReady',
} as const

type SpellcheckStatusLine =
  { kind: keyof typeof STATUS_TEXTS } | { kind: 'failed'; codes: string[] }

/**
 * The first match wins: system, failed, downloading, ready. With de downloading and it failed, the
 * line names it alone and the download goes unmentioned.
 */
export function resolveSpellcheckStatusLine(
  enabled: boolean,
  status: DictionaryStatus | null,
): SpellcheckStatusLine | null {
  if (!enabled || !status) return null
  // Comes before the languages are looked at, so a failed download doesn't matter when the system
  // does the checking.
  if (status.managedByOs) return { kind: 'os' }
  const { languages } = status
  const codes = languages.filter(each => each.state === 'failed').map(each => each.code)
  if (codes.length > 0) return { kind: 'failed', codes }
  if (languages.some(each => each.state === 'downloading')) return { kind: 'downloading' }
  // The length is checked because every() is true for an empty list, which would report ready with
  // no language chosen.
  const isReady = languages.length > 0 && languages.every(each => each.state === 'ready')
  return isReady ? { kind: 'ready' } : null
}

/**
 * Null until the first answer or push arrives.
 */
function useDictionaryStatus(): DictionaryStatus | null {
  const [status, setStatus] = useState<DictionaryStatus | null>(null)
  useEffect(() => {
    // What is pushed is newer than an answer that comes after it.
    let isSettled = false
    // Subscribed before the request goes out, so that no change falls between the two.
    const stop = on('spellcheck:dictionary-status-changed', pushed => {
      isSettled = true
      setStatus(pushed)
    })
    // A failed request is ignored: the status stays as it is, and a later push can still fill it.
    invoke('spellcheck:dictionary-status').then(
      answer => {
        if (!isSettled) setStatus(answer)
      },
      () => {},
    )
    // Setting the flag here also keeps an answer that arrives after unmounting from being stored.
    return () => {
      isSettled = true
      stop()
    }
  }, [])
  return status
}

function useOwnWords() {
  const t = useT()
  const [words, setWords] = useState<readonly string[]>([])
  const tell = useToastStore(state => state.push)

  // biome-ignore lint/correctness/useExhaustiveDependencies: read once; another language is no reason
  useEffect(() => {
    let isCurrent = true
    // Both outcomes check isCurrent, so a form that was closed in the meantime neither stores the
    // list nor raises a toast.
    invoke('spellcheck:list-words').then(
      list => isCurrent && setWords(list),
      () => isCurrent && tell(t('settings.spellcheckWordsLoadFailed'), 'error'),
    )
    return () => {
      isCurrent = false
    }
  }, [])

  // The word stays in the list until the answer is there. A rejected call is turned into the
  // outcome failed, so both kinds of failure take the same path and the promise doesn't reject for
  // the caller, who ignores it.
  async function remove(word: string) {
    const { outcome } = await invoke('spellcheck:remove-word', { word }).catch(() => ({
      outcome: 'failed' as const,
    }))
    // A declined removal changes nothing and says nothing. Any outcome besides these two takes the
    // word off the list.
    if (outcome === 'failed') tell(t('settings.spellcheckWordRemoveFailed'), 'error')
    else if (outcome !== 'declined') setWords(list => list.filter(each => each !== word))
  }
  return { words, remove }
}
