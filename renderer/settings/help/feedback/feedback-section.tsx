/*
 * Draws the form for a problem report and keeps the report in step with it. The text and the reply
 * address live in composer drafts; each render joins them with the build, locale, theme, window
 * size and diagnostics into one string, and that same string is previewed, copied, mailed or sent.
 * Typing, pasting a picture or picking one first clears the last notice, then changes the draft.
 */
import { type ClipboardEvent, useEffect, useRef, useState, useSyncExternalStore } from 'react'
import type { AppAbout, AppDiagnostics } from '../../../../shared/channels/app'
import type { MessageKey } from '../../../../shared/messages'
import { useAppStore, useComposerDraft } from '../../../shell'
import { Input, invoke, Labelled, Textarea, useLocale, useT, useTheme } from '../../../ui'
import { Hint, SettingsSection } from '../../widgets'
import { buildFeedbackReport } from './report'
import { ReportActions } from './report-actions'
import { REPORT_DRAFT } from './report-draft'
import { useSending } from './sending'
import { attachShot, ShotField } from './shot-field'

// The user describes a problem, reads all that would leave the machine, and sends or copies it.
export function FeedbackSection({ about }: { about: AppAbout }) {
  const t = useT()
  const { locale } = useLocale()
  const { resolved: theme } = useTheme()
  const { draft: text, setDraft: setText } = useComposerDraft(REPORT_DRAFT)
  const { draft: replyTo, setDraft: setReplyTo } = useComposerDraft('feedback:reply-to')
  const field = useRequestedFocus()
  const report = buildFeedbackReport({
    ...{ text, replyTo, build: about, locale, theme },
    viewport: useViewport(),
    diagnostics: useDiagnostics(),
  })
  // Called only when the form still shows exactly what was sent, so words typed during the send
  // are not wiped.
  const sending = useSending(report, () => {
    setText('')
    setReplyTo('')
  })
  // Drops only the notice of what was done. A failure goes by itself in useSending, as soon as the
  // report or the picture's count changes.
  const onInput = () => sending.setDone(null)
  const canSend = about.reports?.canSend ?? false

  function onPaste(event: ClipboardEvent) {
    if (!canSend) return
    // A paste in one of the fields bubbles up to here. If the clipboard holds both words and an
    // image file, the first image is attached and the words are not inserted; without an image
    // file the browser pastes as usual.
    const item = [...event.clipboardData.items].find(
      ({ kind, type }) => kind === 'file' && type.startsWith('image/'),
    )
    const file = item?.getAsFile()
    if (!file) return
    event.preventDefault()
    onInput()
    void attachShot(file)
  }

  return (
    // A press on its empty space lets it take what is pasted.
    <div tabIndex={-1} className="outline-none" onPaste={onPaste}>
      <SettingsSection title={t('help.feedbackTitle')}>
        <div className="flex flex-col gap-3">
          <Hint>{t(descriptionOf(about.reports), { email: about.reports?.email ?? '' })}</Hint>
          <Textarea
            ref={field}
            rows={4}
            aria-label={t('help.feedbackTitle')}
            placeholder={t('help.feedbackPlaceholder')}
            className="resize-y"
            value={text}
            onChange={event => {
              onInput()
              setText(event.target.value)
            }}
          />
          <Labelled label={t('help.feedbackReplyLabel')} className="w-72">
            <Input
              type="email"
              inputSize="sm"
              value={replyTo}
              onChange={event => {
                onInput()
                setReplyTo(event.target.value)
              }}
            />
          </Labelled>
          {/* The other ways carry the text only. */}
          {canSend && <ShotField onChange={onInput} />}
          <figure>
            <figcaption className="mb-1 text-chrome-xs text-subtle">
              {t('help.feedbackPreview')}
            </figcaption>
            <pre className="max-h-44 select-text overflow-y-auto whitespace-pre-wrap rounded-lg bg-sunken px-3 py-2 text-chrome-xs wrap-anywhere">
              {report}
            </pre>
          </figure>
          <Hint>{t(canSend ? 'help.feedbackWarning' : 'help.feedbackWarningCopy')}</Hint>
          <ReportActions
            report={report}
            isBlank={text.trim() === ''}
            address={about.reports}
            sending={sending}
          />
        </div>
      </SettingsSection>
    </div>
  )
}

function descriptionOf(address: AppAbout['reports']): MessageKey {
  // Three cases: no address at all, an address that takes reports directly, and one that is
  // reached by mail only.
  if (!address) return 'help.feedbackDescNoAddress'
  return address.canSend ? 'help.feedbackDesc' : 'help.feedbackDescMail'
}

function useRequestedFocus() {
  const field = useRef<HTMLTextAreaElement>(null)
  // The request waits in the store, so one made before the form is mounted is met on its first
  // effect. Clearing it turns the flag false, the effect runs once more and returns at once, and a
  // later request can work again.
  const isRequested = useAppStore(state => state.feedbackFocusRequested)
  useEffect(() => {
    const { current } = field
    if (!isRequested || !current) return
    current.focus()
    // The user goes on behind what he had begun to write.
    current.setSelectionRange(current.value.length, current.value.length)
    useAppStore.getState().clearFeedbackFocusRequest()
  }, [isRequested])
  return field
}

function useDiagnostics(): AppDiagnostics | null {
  const [diagnostics, setDiagnostics] = useState<AppDiagnostics | null>(null)
  // Asked once for each mount. The value stays null until the answer is there, and also after a
  // failure, which is only logged; the report then says that diagnostics are unavailable, and can
  // still be sent.
  useEffect(() => {
    invoke('app:diagnostics').then(setDiagnostics, error =>
      console.error('app:diagnostics failed:', error),
    )
  }, [])
  return diagnostics
}

function useViewport(): string {
  return useSyncExternalStore(
    onResize,
    () => `${innerWidth}×${innerHeight} @${Math.round(devicePixelRatio * 100)}%`,
  )
}

/**
 * Stands outside the component to stay the same function across renders; otherwise React would
 * subscribe anew after each one.
 */
function onResize(listener: () => void): () => void {
  window.addEventListener('resize', listener)
  return () => window.removeEventListener('resize', listener)
}
