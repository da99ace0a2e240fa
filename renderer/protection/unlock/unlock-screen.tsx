import { Lock } from 'lucide-react'
import { useEffect, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react'
import { createPortal } from 'react-dom'
import {
  isAfterLockedRestore,
  isSessionRestorePending,
  isStartupLandingClaimed,
  isStoreReplaced,
  openStore,
  subscribeSessionRestore,
  useAppStore,
} from '../../shell'
import {
  beginAnew,
  cn,
  holdToasts,
  ICON_LG,
  invoke,
  on,
  pageBridge,
  useFocusTrap,
  useScreenOverlayEntry,
  useT,
} from '../../ui'
import { isAllSaved, useEditorStore } from '../../workspace'
import { refusalText } from '../dialog-parts'
import { shieldPage } from './shield'
import { LinkButton, PasswordForm, type Recovery, RecoveryForm } from './unlock-forms'

// All that the window shows of a locked store. The only way out is to unlock it.
export function UnlockScreen() {
  const isLocked = useAppStore(state => state.storageLocked)
  const isLeft = useAppStore(state => state.storageLeft)
  const isCovered = useCover(isLocked)
  if (isLeft) return <LeftWindow />
  if (isLocked) return <LockedWindow />
  return isCovered && <div className={COVER_CLASS} />
}

const COVER_CLASS = 'fixed inset-0 z-10000 bg-chrome'

// The page goes, with all that it knows of the store.
function LeftWindow() {
  const cover = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => (cover.current ? shieldPage(cover.current) : undefined), [])
  useEffect(() => {
    if (isStoreReplaced() || isAllSaved()) beginAnew()
    // What is typed stays behind the screen, and is saved when the store is open again.
    else useAppStore.setState({ storageLeft: false })
  }, [])
  return createPortal(<div ref={cover} className={COVER_CLASS} />, document.body)
}

// The latest that the window is seen, whatever it shows then.
const FIRST_VIEW_MS = 1200

// Unlocked at the start, the window has yet to read what it shows: until then it would look
// like an empty store.
function useCover(isLocked: boolean): boolean {
  const isRestoring = useSyncExternalStore(subscribeSessionRestore, isSessionRestorePending)
  const [isCovered, setCovered] = useState(false)
  useLayoutEffect(() => {
    if (isLocked || !isRestoring) {
      setCovered(isLocked)
      return
    }
    const timer = setTimeout(() => setCovered(false), FIRST_VIEW_MS)
    return () => clearTimeout(timer)
  }, [isLocked, isRestoring])
  return isCovered
}

function LockedWindow() {
  const t = useT()
  const screen = useFocusTrap<HTMLDivElement>(true)
  useScreenOverlayEntry(true)
  useLayoutEffect(() => (screen.current ? shieldPage(screen.current) : undefined), [screen])
  useLayoutEffect(holdToasts, [])
  useLayoutEffect(() => holdLettersForPage, [])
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
  // What was typed outlives a look at the other form.
  const [password, setPassword] = useState(readFirstLetters)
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
      setError(refusalText(reason, failure))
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
      // A click beside the field doesn't take the focus from it.
      onMouseDown={event => {
        const isControl = (event.target as Element).closest('input, textarea, button')
        if (!isControl) event.preventDefault()
      }}
      className="fixed inset-0 z-10000 flex overflow-y-auto bg-chrome p-4 text-chrome-md text-fg outline-none"
    >
      <div className="m-auto w-full max-w-[22rem]">
        {isAfterLockedRestore && (
          <p className="mb-4 text-balance px-6 text-center text-muted">
            {t('captureBackup.restoredFromImageEncrypted')}
          </p>
        )}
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

// Typed while the page was loading.
function readFirstLetters(): string {
  const letters = pageBridge()?.takeFirstLetters() ?? ''
  return letters.replaceAll(/[\n\f]/g, '')
}

// The screen is gone, and the page that one goes on in isn't there yet: that of a tab, or the one last worked
// on where a window that began locked has none.
function holdLettersForPage(): void {
  const bridge = pageBridge()
  const hasNone = useEditorStore.getState().tabs.length === 0 && !isStartupLandingClaimed()
  if (isSessionRestorePending() || (bridge?.places === null && hasNone)) bridge?.holdFirstLetters()
}

// Null until it is known. What depends on it has its place from the beginning.
function useHasRecovery(): boolean | null {
  const [hasRecovery, setHasRecovery] = useState<boolean | null>(null)
  useEffect(() => {
    const ask = () => invoke('storage:status')
    // Over a page that stays behind the screen the lock has just ended the connection.
    ask()
      .catch(ask)
      .then(
        status => setHasRecovery(status.hasRecovery),
        () => setHasRecovery(false),
      )
  }, [])
  return hasRecovery
}
