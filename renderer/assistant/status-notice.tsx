/*
 * Explains a missing answer in one line above a button that opens the connection settings. A
 * missing connection comes before a failed answer: with both, only the first is told.
 */
import { useAppStore } from '../shell'
import { useT } from '../ui'
import { useLlmConfigStore } from './llm-config-store'
import { useTurnStore } from './turn-store'

// Says why there is no answer, and where to mend it.
export function StatusNotice({ chatKey }: { chatKey: string }) {
  const t = useT()
  const configured = useLlmConfigStore(state => state.configured)
  const hasFailed = useTurnStore(state => state.failed[chatKey] === true)
  const isConnected = configured === true
  // Null means that it isn't known yet whether there is a connection. Nothing shows until then,
  // not even a failure, so the notice can't flash up and change its text.
  if (configured === null || (isConnected && !hasFailed)) return null
  return (
    <p className="mb-2 text-chrome-xs text-subtle">
      {isConnected ? (
        t('chat.answerFailed')
      ) : (
        <>
          <span className="text-fg">{t('chat.notConnected')}.</span> {t('chat.notConnectedHint')}
        </>
      )}{' '}
      <button
        type="button"
        className="text-accent underline decoration-dotted underline-offset-2"
        onClick={() => useAppStore.getState().openSettings('connection')}
      >
        {t(isConnected ? 'chat.answerFailedSettings' : 'chat.notConnectedConnect')}
      </button>
    </p>
  )
}
