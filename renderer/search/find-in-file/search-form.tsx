/*
 * Draws the search form of one session: facts about the file, the query field, progress or
 * findings, the settings, and one button whose task follows the phase. Query and settings are
 * local state, while phase, profile, progress and result come from the extract store. Each render
 * builds `asked` from the fields; search() keeps it as `searched`, and both the shown findings and
 * the page go by that kept query. Texts answered by runSearch and makePage appear as a note.
 */
import { useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import type { ExtractProfile, ExtractQuery } from '../../../shared/channels/extract'
import { EXTRACT_QUERY_MAX_CHARS } from '../../../shared/limits'
import { formatFileSize } from '../../items'
import { hasMod } from '../../shell'
import { Button, type ButtonProps, DIALOG_BUTTON_CLASS, Input, Tip, useT } from '../../ui'
import { useExtractStore } from './extract-store'
import { ProgressBar } from './progress-bar'
import { cancelSearch, formatCount, makePage, runSearch } from './search-file'
import { FileSearchResult } from './search-result'
import { FileSearchSettings, type SearchSettings } from './search-settings'

/**
 * The delimiter is left out on purpose: while it is undefined, the guess from the profile stands
 * in for it.
 */
const DEFAULTS: SearchSettings = {
  mode: 'windows',
  encoding: 'auto',
  caseSensitive: false,
  allWords: false,
  plain: true,
}

// One for each session: a new file begins with the settings of a new search.
export function FileSearch({ isShown }: { isShown: boolean }) {
  const t = useT()
  const { phase, profile, progress, result } = useExtractStore()
  const [query, setQuery] = useState('')
  const [settings, setSettings] = useState(DEFAULTS)
  const [isSettingsOpen, setSettingsOpen] = useState(false)
  const [note, setNote] = useState<string | null>(null)
  // What the shown findings were searched with. The fields may have gone on.
  const [searched, setSearched] = useState<ExtractQuery | null>(null)
  const [isMakingPage, setMakingPage] = useState(false)
  // The best guess, until another one is typed.
  const [candidate] = profile?.recordCandidates ?? []
  // An emptied field gives '', which ?? lets through, so clearing the delimiter does not bring the
  // guess back.
  const delimiter = settings.delimiter ?? candidate?.token ?? ''
  const isDelimiterNeeded = settings.mode === 'records' && delimiter === ''
  const isScanning = phase === 'scanning'

  const field = useRef<HTMLInputElement>(null)
  // Runs before the browser paints, so the field has the focus as soon as it is seen. The caret
  // goes behind the text that was gathered during reading.
  useLayoutEffect(() => {
    const { current } = field
    if (!isShown || !current) return
    current.focus({ preventScroll: true })
    current.setSelectionRange(current.value.length, current.value.length)
  }, [isShown])
  // What is typed while the file is being read is for the field that follows.
  const isReading = phase === 'profiling'
  // As an effect event it sees the newest query, though the effect below depends on isReading
  // alone and does not set its listener anew for each letter.
  const takeLetter = useEffectEvent((event: KeyboardEvent) => {
    const { altKey, key, target } = event
    // Such as that for the password, when the store is locked meanwhile.
    const isForAnotherField = target instanceof HTMLInputElement
    // Named keys such as Enter or Backspace have more than one character and are left alone, as
    // are shortcuts.
    if (isForAnotherField || key.length > 1 || altKey || hasMod(event)) return
    // A first space presses the button that has the focus.
    if ((query + key).trim() === '') return
    event.preventDefault()
    setQuery(query + key)
  })
  useLayoutEffect(() => {
    if (!isReading) return
    const listen = (event: KeyboardEvent) => takeLetter(event)
    window.addEventListener('keydown', listen)
    return () => window.removeEventListener('keydown', listen)
  }, [isReading])
  // Stands below the hooks, which React needs in the same order at each render. While hidden, the
  // component still keeps its query and settings and goes on gathering letters.
  if (!isShown) return null

  const isRecords = settings.mode === 'records'
  const allWords = isRecords && settings.allWords
  // What is not in force is evened out: outside of 'records' mode allWords is false and the
  // delimiter is dropped. So the backend gets no leftovers, and they do not make `asked` differ
  // from `searched`.
  const asked: ExtractQuery = { ...settings, query, allWords, delimiter }
  if (!isRecords) delete asked.delimiter

  async function search() {
    if (isDelimiterNeeded) return
    setNote(null)
    // Set before the wait, since the fields may change while the file is scanned.
    setSearched(asked)
    const told = await runSearch(asked)
    // Null may come from a search that a newer one has replaced, so it must not wipe the note of
    // the newer one.
    if (told !== null) setNote(told)
  }

  async function toPage() {
    if (!searched) return
    setNote(null)
    setMakingPage(true)
    const told = await makePage(searched)
    setMakingPage(false)
    if (told !== null) setNote(told)
  }

  // One button, so that it keeps the focus. The second press of a double click was meant for
  // what stood there before.
  const isToPage = phase === 'scanned' && JSON.stringify(asked) === JSON.stringify(searched)
  const isFind = !isScanning && !isToPage
  const tip = isFind && isDelimiterNeeded ? t('extract.delimiterRequired') : undefined
  const action: ButtonProps = isScanning
    ? {
        children: t('extract.cancel'),
        variant: 'outline',
        // detail counts the clicks in a row: 1 for a single click, 2 for the second of a double
        // click, 0 for a press by keyboard. So the keyboard gets through.
        onClick: event => event.detail < 2 && cancelSearch(),
      }
    : isToPage
      ? {
          children: t('extract.toPage'),
          variant: 'primary',
          disabled: isMakingPage,
          onClick: event => event.detail < 2 && void toPage(),
        }
      : {
          children: t('extract.find'),
          variant: 'primary',
          disabled: isDelimiterNeeded,
          onClick: () => void search(),
        }

  return (
    <>
      {profile && <Facts profile={profile} />}
      <Input
        ref={field}
        value={query}
        maxLength={EXTRACT_QUERY_MAX_CHARS}
        spellCheck={false}
        placeholder={t('extract.queryPlaceholder')}
        aria-label={t('extract.queryLabel')}
        onChange={event => setQuery(event.target.value)}
        onKeyDown={event => {
          // An Enter that ends the composing of a character by an input method belongs to that
          // method and starts no search.
          if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
          event.preventDefault()
          // Enter searches even when the button offers to make the page.
          void search()
        }}
      />
      {isScanning && <ScanProgress {...progress} />}
      {phase === 'scanned' && result && searched && (
        <FileSearchResult searched={searched} {...result} />
      )}
      <FileSearchSettings
        settings={{ ...settings, delimiter }}
        candidate={candidate}
        isOpen={isSettingsOpen}
        isDisabled={isScanning}
        onToggle={() => setSettingsOpen(!isSettingsOpen)}
        onChange={change => setSettings({ ...settings, ...change })}
      />
      {note && <p className="whitespace-pre-line text-muted wrap-anywhere">{note}</p>}
      <div className="flex justify-end">
        <Tip content={tip} wrapDisabled>
          <Button className={DIALOG_BUTTON_CLASS} {...action} />
        </Tip>
      </div>
    </>
  )
}

function Facts({ profile }: { profile: ExtractProfile }) {
  const t = useT()
  const { totalBytes, sampledBytes, encoding, singleLine, newlineCount } = profile
  // When only a part was sampled, the count is a lower bound: 900 line breaks are shown as "900+",
  // and a single line is told to be so for the sample only.
  const isWhole = sampledBytes === totalBytes
  const lines = singleLine
    ? t(isWhole ? 'extract.singleLine' : 'extract.singleLineSample')
    : // Of a long file only the beginning was counted.
      t('extract.lineCount', { count: `${formatCount(newlineCount)}${isWhole ? '' : '+'}` })
  const name = encoding === 'windows-1251' ? 'Windows-1251' : 'UTF-8'
  return (
    <p className="text-chrome-xs text-subtle tabular-nums">
      {[formatFileSize(totalBytes), name, lines].join(' · ')}
    </p>
  )
}

/**
 * Without both counts only the bytes are told.
 */
interface ScanProgressProps {
  scanned: number
  total: number
  matches?: number
  written?: number
}

function ScanProgress({ matches, written, ...progress }: ScanProgressProps) {
  const t = useT()
  const text = t('extract.running', {
    done: formatFileSize(progress.scanned),
    total: formatFileSize(progress.total),
  })
  // Compared with undefined, so that counts of 0 are shown too.
  const hasCounts = matches !== undefined && written !== undefined
  const counts = hasCounts && {
    matches: formatCount(matches),
    written: formatCount(written),
  }
  return (
    <ProgressBar progress={progress}>
      {counts ? `${text} · ${t('extract.runningCounters', counts)}` : text}
    </ProgressBar>
  )
}
