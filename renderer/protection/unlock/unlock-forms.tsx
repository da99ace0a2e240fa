/*
 * Draws the two forms that open a locked store: one by password, one by recovery phrase together
 * with a new password. Neither keeps what is typed: the values come in as props and each change
 * goes back to the owner. On submit a form checks its input, wraps the request in a function and
 * passes it to the owner's unlock, which runs it and supplies the busy state and the error. A link
 * to the other form comes in as a child, below the submit button.
 */
import { type FormEvent, type ReactNode, useRef } from 'react'
import { MIN_STORAGE_PASSWORD_LENGTH } from '../../../shared/limits'
import type { MessageKey } from '../../../shared/messages'
import { phraseWords } from '../../../shared/text/phrase-words'
import { cn, invoke, Textarea, useT } from '../../ui'
import { PasswordInput, SubmitButton } from '../dialog-parts'

const PHRASE_WORDS = 12

interface FormProps {
  error: string | null
  isBusy: boolean
  /**
   * Takes a function and not a promise, so that the owner can set busy and clear the old error
   * before the request starts. Resolves to false when the request was refused, and doesn't reject
   * for that; failure is the text to fall back on.
   */
  unlock(request: () => Promise<void>, failure: string): Promise<boolean>
  children: ReactNode
}

interface PasswordFormProps extends FormProps {
  password: string
  onPassword(password: string): void
}

export function PasswordForm({
  error,
  isBusy,
  unlock,
  password,
  onPassword,
  children,
}: PasswordFormProps) {
  const t = useT()
  const form = useRef<HTMLFormElement>(null)

  async function submit(event: FormEvent) {
    event.preventDefault()
    if (password === '' || isBusy) return
    const request = () => invoke('storage:unlock', { password })
    // After a refusal the whole password is selected, so the next keystroke replaces it. The field
    // is kept, not emptied, and the note about the alphabet can still be worked out from it.
    if (!(await unlock(request, t('unlock.failed')))) form.current?.querySelector('input')?.select()
  }

  // The wrong layout can't be seen behind the dots.
  const letters = lettersOf(password)
  return (
    <form ref={form} onSubmit={submit}>
      <Title>{t('unlock.title')}</Title>
      <PasswordInput
        autoFocus
        placeholder={t('unlock.passwordPlaceholder')}
        aria-label={t('unlock.passwordPlaceholder')}
        value={password}
        readOnly={isBusy}
        onChange={onPassword}
      />
      <ErrorLine>{error && letters ? t(letters, { error }) : error}</ErrorLine>
      <SubmitButton
        className="w-full"
        label={t('unlock.submit')}
        busy={isBusy}
        disabled={password === ''}
      />
      {children}
    </form>
  )
}

// Null: of both alphabets, or of none.
function lettersOf(password: string): MessageKey | null {
  // "abc1" is Latin and "пароль" Cyrillic, while "abcд" matches both and "1234" neither, so those
  // two give null. The ё is listed by itself because it lies outside the range а-я.
  const [isLatin, isCyrillic] = [/[a-z]/i.test(password), /[а-яё]/i.test(password)]
  if (isLatin === isCyrillic) return null
  return isLatin ? 'unlock.inLatin' : 'unlock.inCyrillic'
}

export interface Recovery {
  phrase: string
  newPassword: string
  confirmation: string
}

interface RecoveryFormProps extends FormProps {
  recovery: Recovery
  /**
   * Gets the whole object each time: a field's change copies the other two values and replaces its
   * own.
   */
  onRecovery(recovery: Recovery): void
}

export function RecoveryForm({
  error,
  isBusy,
  unlock,
  recovery,
  onRecovery,
  children,
}: RecoveryFormProps) {
  const t = useT()
  const { phrase, newPassword, confirmation } = recovery
  // All three have to hold: 11 or 13 words keep the button disabled, as does a confirmation that
  // differs in a single character. The length is checked on the new password alone, since the
  // confirmation has to equal it.
  const isValid =
    phraseWords(phrase).length === PHRASE_WORDS &&
    newPassword.length >= MIN_STORAGE_PASSWORD_LENGTH &&
    confirmation === newPassword

  function submit(event: FormEvent) {
    event.preventDefault()
    // Checked here as well as on the button, so that a submit by any other route can't send half a
    // form or a second request.
    if (!isValid || isBusy) return
    // The phrase is sent as it was typed; splitting it into words serves the count alone.
    const request = () => invoke('storage:unlock-recovery', { phrase, newPassword })
    // The result isn't needed: a refusal shows in the error line, and unlike in the password form
    // nothing is selected.
    void unlock(request, t('unlock.recoverFailed'))
  }

  return (
    <form onSubmit={submit}>
      <Title>{t('unlock.recoveryTitle')}</Title>
      <p className="-mt-2 mb-4 text-balance text-chrome-sm text-muted">
        {t('unlock.recoveryHint')}
      </p>
      <div className="flex flex-col gap-2">
        <Textarea
          autoFocus
          rows={3}
          autoComplete="off"
          autoCapitalize="off"
          spellCheck={false}
          className="font-code"
          placeholder={t('unlock.phrasePlaceholder')}
          aria-label={t('recoveryPhrase.title')}
          value={phrase}
          readOnly={isBusy}
          onChange={event => onRecovery({ ...recovery, phrase: event.target.value })}
        />
        <PasswordInput
          isNew
          placeholder={t('unlock.newPasswordPlaceholder')}
          aria-label={t('unlock.newPasswordPlaceholder')}
          value={newPassword}
          readOnly={isBusy}
          onChange={value => onRecovery({ ...recovery, newPassword: value })}
        />
        <PasswordInput
          isNew
          placeholder={t('unlock.confirmPasswordPlaceholder')}
          aria-label={t('unlock.confirmPasswordPlaceholder')}
          value={confirmation}
          readOnly={isBusy}
          onChange={value => onRecovery({ ...recovery, confirmation: value })}
        />
      </div>
      <ErrorLine>{error}</ErrorLine>
      <SubmitButton
        className="w-full"
        label={t('unlock.recoverySubmit')}
        busy={isBusy}
        disabled={!isValid}
      />
      {children}
    </form>
  )
}

function Title({ children }: { children: string }) {
  return <h1 className="mt-3 mb-5 text-balance font-heading text-page-h1">{children}</h1>
}

// The line's place is kept: a wrong password moves nothing.
function ErrorLine({ children }: { children: string | null }) {
  // The paragraph is there even when empty, so that a screen reader notices the text when it
  // arrives in the alert.
  return (
    <p role="alert" className="min-h-7 py-1.5 text-chrome-xs text-danger wrap-anywhere">
      {children}
    </p>
  )
}

interface LinkButtonProps {
  isShown?: boolean
  onClick(): void
  children: string
}

/**
 * A hidden link keeps its room and can't be clicked or focused, so showing it later moves nothing.
 * The button type matters: inside a form a plain button would submit it.
 */
export function LinkButton({ isShown = true, onClick, children }: LinkButtonProps) {
  return (
    <button
      type="button"
      className={cn(
        'mt-3 rounded-sm px-1 text-accent text-chrome-xs hover:underline',
        !isShown && 'invisible',
      )}
      onClick={onClick}
    >
      {children}
    </button>
  )
}
