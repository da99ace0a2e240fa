/*
 * Shows the ways in for a device that joins a fleet. RestoreStep starts joinViaOpenKey or
 * startJoin, or sets the step to 'connect'; ConnectStep explains what to do and leads on to
 * 'phrase'; JoinPhraseStep takes the words and calls joinViaPhrase. The steps know of each other
 * only through the wizard's state, which also holds busy, the error and the phrase typed so far.
 */
import { Cloud, KeyRound, Link2, ShieldCheck } from 'lucide-react'
import { useLayoutEffect, useRef } from 'react'
import { phraseWords } from '../../../../shared/text/phrase-words'
import { cn, ICON_LG, ICON_SM, Textarea, useT } from '../../../ui'
import { startJoin } from '../enrolment'
import { joinViaOpenKey, joinViaPhrase } from '../wizard'
import { PHRASE_WORDS, phraseWordsOk } from '../wizard-state'
import {
  Framed,
  LARGE_ICON,
  LinkButton,
  Spinner,
  StepHeading,
  type StepProps,
  StepText,
  WarningNote,
  WideButton,
} from './parts'

const UNDER_DIVIDER = 'border-surface-border border-t pt-3.5'

// The storage keeps the fleet's key, or this device has it: nobody else is needed.
export function RestoreStep({ wizard, state: { busy, error, probe } }: StepProps) {
  const t = useT()
  // Without a probe the device counts as no member, which keeps the other ways open to it.
  const isMember = probe?.isMember === true
  // Shared by both returns below: a member sees this alone, anybody else sees it with the other
  // ways beneath. In both cases the button does the same, and only the words differ.
  const way = (
    <>
      <StepHeading icon={Cloud}>
        {t(isMember ? 'syncWizard.memberTitle' : 'syncWizard.restoreTitle')}
      </StepHeading>
      <StepText>{t(isMember ? 'syncWizard.memberBody' : 'syncWizard.restoreBody')}</StepText>
      <WideButton
        isPrimary
        icon={
          busy ? <Spinner size={ICON_LG} className="text-current" /> : <KeyRound {...LARGE_ICON} />
        }
        title={t(isMember ? 'syncWizard.memberButton' : 'syncWizard.restoreButton')}
        hint={t('syncWizard.restoreButtonHint')}
        disabled={busy}
        onClick={() => void joinViaOpenKey(wizard)}
      />
      {error && <WarningNote>{error}</WarningNote>}
    </>
  )
  if (isMember) return way
  // The link clears the error along with the change of step. ConnectStep doesn't show one, but
  // JoinPhraseStep does, and an error left over from here would appear there under a phrase that
  // nobody has sent yet.
  return (
    <>
      {way}
      <StepText className="text-chrome-sm">{t('syncWizard.restoreUnproven')}</StepText>
      <WideButton
        icon={<ShieldCheck {...LARGE_ICON} />}
        title={t('syncWizard.restoreByCode')}
        hint={t('syncWizard.restoreByCodeHint')}
        disabled={busy}
        onClick={() => void startJoin(wizard)}
      />
      <div className={UNDER_DIVIDER}>
        <LinkButton
          disabled={busy}
          onClick={() => wizard.setState({ step: 'connect', error: null })}
        >
          {t('syncWizard.restoreOther')}
        </LinkButton>
      </div>
    </>
  )
}

/**
 * The order here is the order on the screen, and the numbers come from the place in the list: the
 * first line gets 1. With "as const" the entries keep their literal types, so they still pass as
 * message keys.
 */
const WAY_IN = [
  'syncWizard.connectStep1',
  'syncWizard.connectStep2',
  'syncWizard.connectStep3',
] as const

export function ConnectStep({ wizard }: StepProps) {
  const t = useT()
  return (
    <>
      <StepHeading icon={Link2}>{t('syncWizard.connectHow')}</StepHeading>
      <StepText>
        {t('syncWizard.connectIntroPre')}{' '}
        <strong className="font-strong text-fg">{t('syncWizard.connectIntroStrong')}</strong>
        {t('syncWizard.connectIntroPost')}
      </StepText>
      <Framed>
        <ol className="flex flex-col gap-2">
          {WAY_IN.map((line, place) => (
            <li key={line} className="flex gap-2.5 text-pretty">
              <span className="font-code text-subtle">{place + 1}.</span>
              {t(line)}
            </li>
          ))}
        </ol>
      </Framed>
      <div className={UNDER_DIVIDER}>
        <LinkButton onClick={() => wizard.setState({ step: 'phrase' })}>
          {t('syncWizard.connectUsePhrase')}
        </LinkButton>
      </div>
    </>
  )
}

export function JoinPhraseStep({ wizard, state: { busy, error, joinPhrase } }: StepProps) {
  const t = useT()
  // The counter and the Enter key use this same number. The green colour comes from phraseWordsOk,
  // a separate test, so a green counter doesn't promise that Enter sends the phrase.
  const count = phraseWords(joinPhrase).length
  const word = t(count === 1 ? 'syncWizard.phraseWordOne' : 'syncWizard.phraseWordMany')
  // Disabled, it has lost the keyboard, and a wrong word is mended where it stands.
  const field = useRef<HTMLTextAreaElement>(null)
  // Runs when the step appears and again when busy changes. By then React has already enabled the
  // field in the page, which matters because a disabled field can't take the focus; a layout
  // effect also does it before the browser paints.
  useLayoutEffect(() => {
    if (!busy) field.current?.focus()
  }, [busy])
  // The phrase is kept in the wizard's state as it was typed, with its spaces and line breaks;
  // words are counted from it on each render. An Enter that only confirms a composed character of
  // an input method is ignored, as it doesn't mean that the phrase is finished.
  return (
    <>
      <StepHeading icon={KeyRound}>{t('syncWizard.phraseTitle')}</StepHeading>
      <StepText>{t('syncWizard.phraseBody')}</StepText>
      <div>
        <Textarea
          ref={field}
          rows={3}
          className="font-code"
          spellCheck={false}
          autoComplete="off"
          aria-label={t('syncWizard.phraseTitle')}
          placeholder={t('syncWizard.phrasePlaceholder')}
          disabled={busy}
          value={joinPhrase}
          onChange={event => wizard.setState({ joinPhrase: event.target.value })}
          onKeyDown={event => {
            // The six words of an older phrase may be the beginning of a longer one.
            if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
            // With any other number of words Enter keeps its usual meaning and starts a new line.
            if (count !== PHRASE_WORDS) return
            // Otherwise Enter would also put a line break into the phrase that is being sent.
            event.preventDefault()
            void joinViaPhrase(wizard)
          }}
        />
        <p className="mt-1.5 flex justify-between gap-3 text-chrome-xs text-subtle">
          <span className={cn('tabular-nums', phraseWordsOk(joinPhrase) && 'text-success')}>
            {t('syncWizard.phraseCounter', { count, word })}
          </span>
          {busy && (
            <span role="status" className="flex items-center gap-1.5">
              <Spinner size={ICON_SM} />
              {t('syncWizard.connecting')}
            </span>
          )}
        </p>
      </div>
      {error && <WarningNote>{error}</WarningNote>}
    </>
  )
}
