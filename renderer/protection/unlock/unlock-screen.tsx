import { Lock } from 'lucide-react'
import { type FormEvent, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { MIN_STORAGE_PASSWORD_LENGTH } from '../../../shared/limits'
import { openStore, useAppStore } from '../../shell'
import {
  cn,
  ICON_LG,
  invoke,
  localizeIpcError,
  on,
  Textarea,
  useFocusTrap,
  useScreenOverlayEntry,
  useT,
} from '../../ui'
import { PasswordInput, SubmitButton } from '../dialog-parts'
import { shieldPage } from './shield'

const PHRASE_WORDS = 12

// All that the window shows of a locked store. The only way out is to unlock it.
export function UnlockScreen() {
  const isLocked = useAppStore(state => state.storageLocked)
  return isLocked && <LockedWindow />
}

function LockedWindow() {
  const t = useT()
  const screen = useFocusTrap<HTMLDivElement>(true)
  useScreenOverlayEntry(true)
  useLayoutEffect(() => (screen.current ? shieldPage(screen.current) : undefined), [screen])
  const hasRecovery = useHasRecovery()
  const [mode, setMode] = useState<'password' | 'recovery'>('password')
  const [isBusy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  // Toasts lie below the screen.
  useEffect(
    () =>
      on('app:toast', ({ message, level }) => {
        if (level === 'error') setError(message)
      }),
    [],
  )
  // They outlive a look at the other form.
  const [password, setPassword] = useState('')
  const [recovery, setRecovery] = useState<Recovery>({
    phrase: '',
    newPassword: '',
    confirmation: '',
  })

  function change(next: typeof mode) {
    setMode(next)
    setError(null)
  }

  // True: the store is open. The screen stays busy until it is taken away.
  async function unlock(request: () => Promise<void>, failure: string): Promise<boolean> {
    setBusy(true)
    setError(null)
    try {
      await request()
    } catch (reason) {
      setError(localizeIpcError(reason, failure))
      setBusy(false)
      return false
    }
    openStore()
    return true
  }

  const common = { error, isBusy, unlock }
  return createPortal(
    <div
      ref={screen}
      role="dialog"
      aria-modal
      aria-label={t(mode === 'password' ? 'unlock.title' : 'unlock.recoveryTitle')}
      tabIndex={-1}
      data-testid="unlock-screen"
      className="fixed inset-0 z-10000 flex overflow-y-auto bg-chrome p-4 text-chrome-md text-fg outline-none"
    >
      <div className="m-auto w-full max-w-[22rem]">
        <div className="rounded-xl bg-raised px-6 pt-7 pb-4 text-center shadow-float">
          <span className="mx-auto flex size-12 items-center justify-center rounded-full bg-hover text-muted">
            <Lock aria-hidden size={ICON_LG} />
          </span>
          {mode === 'password' ? (
            <PasswordForm {...common} password={password} onPassword={setPassword}>
              {hasRecovery !== false && (
                <LinkButton isShown={hasRecovery !== null} onClick={() => change('recovery')}>
                  {t('unlock.forgot')}
                </LinkButton>
              )}
            </PasswordForm>
          ) : (
            <RecoveryForm {...common} recovery={recovery} onRecovery={setRecovery}>
              <LinkButton onClick={() => change('password')}>
                {t('unlock.backToPassword')}
              </LinkButton>
            </RecoveryForm>
          )}
        </div>
        {mode === 'password' && (
          <p
            className={cn(
              'mt-4 text-balance px-6 text-center text-chrome-xs text-subtle',
              hasRecovery === null && 'invisible',
            )}
          >
            {t(hasRecovery !== false ? 'unlock.hintWithRecovery' : 'unlock.hintNoRecovery')}
          </p>
        )}
      </div>
    </div>,
    document.body,
  )
}

// Null until it is known. What depends on it has its place from the beginning.
function useHasRecovery(): boolean | null {
  const [hasRecovery, setHasRecovery] = useState<boolean | null>(null)
  useEffect(() => {
    invoke('storage:status').then(
      status => setHasRecovery(status.hasRecovery),
      () => setHasRecovery(false),
    )
  }, [])
  return hasRecovery
}

interface FormProps {
  error: string | null
  isBusy: boolean
  unlock(request: () => Promise<void>, failure: string): Promise<boolean>
  children: ReactNode
}

interface PasswordFormProps extends FormProps {
  password: string
  onPassword(password: string): void
}

function PasswordForm({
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
    if (!(await unlock(request, t('unlock.failed')))) form.current?.querySelector('input')?.select()
  }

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
      <ErrorLine>{error}</ErrorLine>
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

interface Recovery {
  phrase: string
  newPassword: string
  confirmation: string
}

interface RecoveryFormProps extends FormProps {
  recovery: Recovery
  onRecovery(recovery: Recovery): void
}

function RecoveryForm({
  error,
  isBusy,
  unlock,
  recovery,
  onRecovery,
  children,
}: RecoveryFormProps) {
  const t = useT()
  const { phrase, newPassword, confirmation } = recovery
  const isValid =
    phrase.trim().split(/\s+/).length === PHRASE_WORDS &&
    newPassword.length >= MIN_STORAGE_PASSWORD_LENGTH &&
    confirmation === newPassword

  function submit(event: FormEvent) {
    event.preventDefault()
    if (!isValid || isBusy) return
    const request = () => invoke('storage:unlock-recovery', { phrase, newPassword })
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

// Its place is kept: a wrong password moves nothing.
function ErrorLine({ children }: { children: string | null }) {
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

function LinkButton({ isShown = true, onClick, children }: LinkButtonProps) {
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
