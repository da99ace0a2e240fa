/*
 * Shows a strip on a page while the store holds at least one conflict for that page's id, with a
 * button that opens the resolver.
 */
import { Button, useT } from '../../ui'
import { useSyncConflictStore } from './conflict-store'

// Tells that another text of an open page waits beside it, and leads to both.
export function ConflictBanner({ itemId }: { itemId: string }) {
  const t = useT()
  const openResolver = useSyncConflictStore(state => state.openResolver)
  // The selector returns a boolean, so changes to other pages' conflicts don't render this one
  // again.
  const isOpen = useSyncConflictStore(({ conflicts }) => conflicts.some(c => c.itemId === itemId))
  if (!isOpen) return null
  return (
    <div
      role="status"
      className="flex h-[34px] shrink-0 items-center gap-3 border-surface-border border-b bg-warning-tint px-3 text-chrome-sm"
    >
      <span className="min-w-0 truncate">{t('syncConflict.banner')}</span>
      <Button variant="text" className="shrink-0 text-accent" onClick={openResolver}>
        {t('syncSettings.resolveBtn')}
      </Button>
    </div>
  )
}
