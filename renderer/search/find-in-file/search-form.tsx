import { useLayoutEffect, useRef, useState } from 'react'
import type { ExtractProfile, ExtractQuery } from '../../../shared/channels/extract'
import { EXTRACT_QUERY_MAX_CHARS } from '../../../shared/limits'
import { formatFileSize } from '../../items'
import { Button, DIALOG_BUTTON_CLASS, Input, invoke, Tip, useT } from '../../ui'
import { useExtractStore } from './extract-store'
import { ProgressBar } from './progress-bar'
import { formatCount, makePage, runSearch } from './search-file'
import { FileSearchResult } from './search-result'
import { FileSearchSettings, type SearchSettings } from './search-settings'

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
  const { phase, profile, progress, result, sessionId } = useExtractStore()
  const [query, setQuery] = useState('')
  const [settings, setSettings] = useState(DEFAULTS)
  const [isSettingsOpen, setSettingsOpen] = useState(false)
  const [note, setNote] = useState<string | null>(null)
  // What the shown findings were searched with. The fields may have gone on.
  const [searched, setSearched] = useState<ExtractQuery | null>(null)
  const [isMakingPage, setMakingPage] = useState(false)
  // The best guess, until another one is typed.
  const [candidate] = profile?.recordCandidates ?? []
  const delimiter = settings.delimiter ?? candidate?.token ?? ''
  const isDelimiterNeeded = settings.mode === 'records' && delimiter === ''
  const isScanning = phase === 'scanning'

  const field = useRef<HTMLInputElement>(null)
  useLayoutEffect(() => {
    if (isShown) field.current?.focus({ preventScroll: true })
  }, [isShown])
  if (!isShown) return null

  async function search() {
    if (isDelimiterNeeded) return
    setNote(null)
    const isRecords = settings.mode === 'records'
    const allWords = isRecords && settings.allWords
    const asked: ExtractQuery = { ...settings, query, allWords, delimiter }
    if (!isRecords) delete asked.delimiter
    setSearched(asked)
    const told = await runSearch(asked)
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
          if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
          event.preventDefault()
          void search()
        }}
      />
      {isScanning && <ScanProgress {...progress} />}
      {phase === 'scanned' && result && (
        <FileSearchResult query={searched?.query ?? ''} {...result} />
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
        {isScanning ? (
          <Button
            variant="outline"
            className={DIALOG_BUTTON_CLASS}
            onClick={event => {
              // The second press of a double click was meant for the button that stood here.
              if (event.detail < 2 && sessionId) void invoke('extract:cancel', { sessionId })
            }}
          >
            {t('extract.cancel')}
          </Button>
        ) : phase === 'scanned' ? (
          <Button
            variant="primary"
            className={DIALOG_BUTTON_CLASS}
            disabled={isMakingPage}
            onClick={event => event.detail < 2 && void toPage()}
          >
            {t('extract.toPage')}
          </Button>
        ) : (
          <Tip content={isDelimiterNeeded && t('extract.delimiterRequired')} wrapDisabled>
            <Button
              variant="primary"
              className={DIALOG_BUTTON_CLASS}
              disabled={isDelimiterNeeded}
              onClick={() => void search()}
            >
              {t('extract.find')}
            </Button>
          </Tip>
        )}
      </div>
    </>
  )
}

function Facts({ profile }: { profile: ExtractProfile }) {
  const t = useT()
  const { totalBytes, sampledBytes, encoding, singleLine, newlineCount } = profile
  const lines = !singleLine
    ? t('extract.lineCount', { count: formatCount(newlineCount) })
    : t(sampledBytes === totalBytes ? 'extract.singleLine' : 'extract.singleLineSample')
  const name = encoding === 'windows-1251' ? 'Windows-1251' : 'UTF-8'
  return (
    <p className="text-chrome-xs text-subtle tabular-nums">
      {[formatFileSize(totalBytes), name, lines].join(' · ')}
    </p>
  )
}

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
