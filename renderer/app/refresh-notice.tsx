import { useEffect, useState } from 'react'
import { checkStorage, useAppStore } from '../shell'
import { Button, useT } from '../ui'

// A connection that is back at once is not worth a word.
const PATIENCE_MS = 1000

// Says that what the window shows isn't up to date, or isn't there at all, and why.
export function RefreshNotice() {
  const t = useT()
  const failure = useAppStore(state => state.refreshFailure)
  const isFailing = failure !== null
  const [isShown, setIsShown] = useState(false)
  useEffect(() => {
    if (!isFailing) return
    const timer = setTimeout(() => setIsShown(true), PATIENCE_MS)
    return () => {
      clearTimeout(timer)
      setIsShown(false)
    }
  }, [isFailing])

  if (!isFailing || !isShown) return null
  return (
    <div
      role="alert"
      // Under the editor's toolbar: who writes on without the backend needs it.
      className="-translate-x-1/2 absolute top-11 left-1/2 z-20 flex w-max max-w-[calc(100%-24px)] items-center gap-3 rounded-lg bg-raised py-2 pr-2 pl-3.5 text-chrome-sm shadow-float"
    >
      <p className="min-w-0 wrap-anywhere">
        <strong className="font-current">{t('search.loadFailed')}</strong>
        {failure && <span className="text-muted"> · {failure}</span>}
      </p>
      <Button variant="outline" size="sm" className="shrink-0 px-2" onClick={checkStorage}>
        {t('errorBoundary.retry')}
      </Button>
    </div>
  )
}
