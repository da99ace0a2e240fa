/*
 * Shows a strip above a page that was deleted elsewhere, with a button that brings it back. The
 * click runs the restore, which turns a failure into a toast.
 */
import { useState } from 'react'
import { Button, localizeIpcError, translateCached, useT, useToastStore } from '../../ui'
import { bringBackPage } from '../save/tab-save'

// Somebody deleted the page while it was open here: on another device, in another window.
export function DeletedPageBanner({ itemId }: { itemId: string }) {
  const t = useT()
  const [isRestoring, setRestoring] = useState(false)
  return (
    <div
      role="status"
      className="flex h-[34px] shrink-0 items-center gap-3 border-surface-border border-b bg-selected px-3 text-chrome-sm"
    >
      <span className="min-w-0 truncate">{t('workspace.pageIsDeleted')}</span>
      <Button
        variant="text"
        className="shrink-0 text-accent"
        disabled={isRestoring}
        onClick={async () => {
          // Blocks a second click while the first is under way. `restore` catches a failed try, so
          // the button is freed after that as well.
          setRestoring(true)
          await restore(itemId)
          setRestoring(false)
        }}
      >
        {t('trashTab.restore')}
      </Button>
    </div>
  )
}

async function restore(itemId: string): Promise<void> {
  // Without an error when bringBackPage merely answers false: the general message then has to do.
  const fail = (error?: unknown) => {
    const message = localizeIpcError(error, translateCached('item.restoreFailedPage'))
    useToastStore.getState().push(message, 'warn')
  }
  try {
    if (!(await bringBackPage(itemId))) fail()
  } catch (error) {
    fail(error)
  }
}
