/*
 * Offers the start of the sync set-up as two cards, one for founding a fleet and one for joining
 * it. A click only writes the chosen role to the app store; the wizard itself is not drawn here.
 */
import { ChevronRight } from 'lucide-react'
import { useAppStore } from '../../shell'
import { cn, ICON_MD, useT } from '../../ui'
import { TabHeader } from '../widgets'

// Two ways into the set-up wizard.
export function SyncEmptyState() {
  const t = useT()
  // The setter alone is selected, so other changes in the store don't draw this page again.
  const open = useAppStore(state => state.setSyncWizardRole)
  return (
    <>
      <TabHeader title={t('syncEmpty.title')} hint={t('syncEmpty.hint')} />
      <div className="flex flex-col gap-2">
        <WayCard
          isFirst
          title={t('syncEmpty.founderTitle')}
          subtitle={t('syncEmpty.founderSubtitle')}
          onClick={() => open('founder')}
        />
        <WayCard
          title={t('syncEmpty.joinTitle')}
          subtitle={t('syncEmpty.joinSubtitle')}
          onClick={() => open('join')}
        />
      </div>
    </>
  )
}

interface WayCardProps {
  title: string
  subtitle: string
  /**
   * Marks the card to stand out: it gets the primary look, and its subtitle and arrow take their
   * colour from the button instead of the muted shades.
   */
  isFirst?: boolean
  onClick(): void
}

/**
 * The whole card is one button, so title and subtitle together form its accessible name; the arrow
 * is hidden from it.
 */
function WayCard({ title, subtitle, isFirst = false, onClick }: WayCardProps) {
  return (
    <button
      type="button"
      className={cn(
        'flex items-center gap-3 rounded-lg px-3.5 py-3 text-left',
        isFirst
          ? 'btn-primary justify-start whitespace-normal'
          : 'border border-border-control hover:bg-hover',
      )}
      onClick={onClick}
    >
      <span className="min-w-0 flex-1">
        <span className="block font-strong">{title}</span>
        <span
          className={cn('block font-text text-chrome-xs', isFirst ? 'opacity-90' : 'text-muted')}
        >
          {subtitle}
        </span>
      </span>
      <ChevronRight
        aria-hidden
        size={ICON_MD}
        className={cn('shrink-0', !isFirst && 'text-subtle')}
      />
    </button>
  )
}
