import { translateCached as t, useToastStore } from '../../ui'

const QUICK_MS = 1000

// Shows how far a long import is, and lets the user end it. A quick one shows nothing.
export function createDropProgress(total: number) {
  const startedAt = performance.now()
  let done = 0
  let isCancelled = false
  let toastId: string | null = null
  const timer = setTimeout(show, QUICK_MS + 50)

  function show(): void {
    if (isCancelled || (!toastId && performance.now() - startedAt < QUICK_MS)) return
    const message = t('fileTransfer.progress', { done: Math.max(1, done), total })
    toastId = useToastStore.getState().push(message, 'info', {
      group: 'os-drop-progress',
      durationMs: 30_000,
      actions: [
        {
          label: t('fileTransfer.cancel'),
          onClick() {
            isCancelled = true
          },
        },
      ],
    })
  }

  return {
    // False: the user has had enough.
    next(): boolean {
      if (isCancelled) return false
      done += 1
      show()
      return true
    },
    end() {
      clearTimeout(timer)
      if (toastId) useToastStore.getState().dismiss(toastId)
    },
  }
}
