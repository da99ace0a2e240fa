/*
 * Builds the rail from what the registered areas offer: surfaces on top, settings pushed to the
 * bottom. Each entry brings its own label, icon, action and, if it has one, a hook that tells
 * whether it is active.
 */
import { areaOf, type RailEntry } from '../shell'
import { cn, ICON_LG, PAINTED_APART, PART_ATTR, PART_START_ATTR, Tip, useT } from '../ui'

/**
 * The topbar subtracts this too, so the rail must really be drawn at this width.
 */
export const VIEW_RAIL_WIDTH_PX = 44

/**
 * Also the order of the buttons.
 */
const SURFACES = ['workspace', 'board', 'calendar'] as const

// The window's left edge: one button for each of its surfaces, and the settings.
export function ViewRail() {
  const t = useT()
  // An area without a rail entry adds an empty list and so drops out.
  const surfaces = SURFACES.flatMap(id => areaOf(id)?.rail ?? [])
  const settings = areaOf('settings')?.rail
  // A rail that leads nowhere would only take its room from the work.
  if (surfaces.length === 0 && !settings) return null
  return (
    <nav
      {...{ [PART_ATTR]: '' }}
      aria-label={t('viewRail.views')}
      className={cn(
        'flex shrink-0 flex-col items-center gap-1 py-2 shadow-[inset_-1px_0_var(--color-frame-border)]',
        PAINTED_APART,
      )}
      style={{ width: VIEW_RAIL_WIDTH_PX }}
    >
      {surfaces.map(entry => (
        <RailItem key={entry.label} {...entry} />
      ))}
      {settings && (
        <div className="mt-auto">
          <RailItem {...settings} />
        </div>
      )}
    </nav>
  )
}

/**
 * `useIsActive` is a hook. The default lets it be called without a condition, as hooks must be.
 */
function RailItem({ label, tip, icon: Icon, useIsActive = isNoSurface, open }: RailEntry) {
  const t = useT()
  const active = useIsActive()
  return (
    <Tip side="right" content={t(tip)}>
      <button
        type="button"
        {...(active && { [PART_START_ATTR]: '' })}
        aria-label={t(label)}
        aria-pressed={active}
        className={cn(
          'flex h-control-lg min-w-control-lg items-center justify-center rounded-md',
          'transition-colors duration-(--motion-fast)',
          active
            ? 'bg-current-row text-accent shadow-current-row'
            : 'text-muted hover:bg-hover hover:text-fg',
        )}
        onClick={open}
      >
        <Icon aria-hidden size={ICON_LG} />
      </button>
    </Tip>
  )
}

/**
 * Returns `undefined`, not `false`: React then leaves out `aria-pressed`, and the button is no
 * toggle.
 */
function isNoSurface(): undefined {}
