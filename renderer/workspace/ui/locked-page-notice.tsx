/*
 * Tells the user that a lock hides the page and offers to unlock it. Title and unsaved state come
 * from the tab in the editor store; the button only hands a request to the lock store, and nothing
 * is unlocked here.
 */
import { Lock } from 'lucide-react'
import { Button, DIALOG_BUTTON_CLASS, ICON_LG, useT } from '../../ui'
import { useEditorStore } from '../editor-store'
import { useItemLockStore } from '../item-lock-store'
import { tabOf } from '../state'

// Stands in the place of the editor while a lock hides the page.
export function LockedPageNotice({ itemId }: { itemId: string }) {
  const t = useT()
  // Goes along with the unlock request. It is empty when no tab holds the item.
  const title = useEditorStore(state => tabOf(state, itemId)?.title ?? '')
  // Yields a plain boolean, so the notice is drawn anew when the state flips, not at each change
  // of the tab.
  const isUnsaved = useEditorStore(state => tabOf(state, itemId)?.dirty === true)
  return (
    <div
      data-testid="locked-page-notice"
      className="flex h-full flex-col items-center justify-center gap-2 bg-surface p-6 text-center"
    >
      <span className="mb-2 flex size-12 items-center justify-center rounded-full bg-hover text-muted">
        <Lock aria-hidden size={ICON_LG} />
      </span>
      <h2 className="font-strong text-chrome-lg">{t('workspacePane.lockedTitle')}</h2>
      <p className="max-w-[25rem] text-balance text-chrome-md text-muted">
        {t(isUnsaved ? 'workspacePane.lockedUnsavedKept' : 'workspacePane.lockedHint')}
      </p>
      <Button
        variant="primary"
        className={`${DIALOG_BUTTON_CLASS} mt-3`}
        onClick={() =>
          useItemLockStore.getState().requestUnlock({ id: itemId, title, mode: 'open' })
        }
      >
        {t('unlockItem.unlock')}
      </Button>
    </div>
  )
}
