/*
 * Lists recently changed items of the active space in a foldable sidebar section. The items come
 * from the recent store and are narrowed to the projects of that space, and each row opens its
 * item through the app store. Whether the list is folded lives in component state and is also
 * written to `places` at each click, so a later mount starts the same way.
 */
import { ChevronDown, ChevronRight, Clock } from 'lucide-react'
import { useState } from 'react'
import type { RecentItem } from '../../../shared/items/lists'
import { formatRelativeToNow } from '../../../shared/schedule/days'
import { TYPE_ICONS, useRecentStore } from '../../items'
import { useActiveSpace } from '../../projects'
import { places, useAppStore } from '../../shell'
import { cn, ICON_SM, Tip, useLocaleTag, useT } from '../../ui'

// What was changed last. Off until the user switches it on in the settings.
export function RecentSection() {
  const t = useT()
  const { projects } = useActiveSpace()
  // The selector hands out the stored array itself and the filter runs after it. A filter inside
  // the selector would build a new array at each call, which a comparison by identity takes for a
  // change.
  const items = useRecentStore(state => state.recent).filter(item =>
    projects.some(project => project.id === item.project_id),
  )
  const isWanted = useAppStore(state => state.recentSettings.visible)
  // The function itself is passed, not its result, so `places` is read at the first render only.
  const [isCollapsed, setIsCollapsed] = useState(readCollapsed)
  // Must stay below the hooks: React needs the same hooks at each render. With no item left, the
  // heading goes too.
  if (!isWanted || items.length === 0) return null

  const Chevron = isCollapsed ? ChevronRight : ChevronDown
  return (
    <section className="mb-1 border-surface-border border-b pb-2">
      <button
        type="button"
        aria-expanded={!isCollapsed}
        className="sidebar-row h-6 gap-1.5 px-2 text-muted"
        onClick={() => {
          // Both calls use the value of this render, which the setter doesn't change, so state and
          // storage agree: open (false) gives true and '1'.
          setIsCollapsed(!isCollapsed)
          saveCollapsed(!isCollapsed)
        }}
      >
        <Clock aria-hidden size={ICON_SM} />
        <span className="flex-1 truncate">{t('recent.title')}</span>
        <Chevron aria-hidden size={ICON_SM} className="text-subtle" />
      </button>
      {!isCollapsed && (
        <ul className="mt-1 flex flex-col gap-1">
          {items.map(item => (
            <RecentRow key={item.id} item={item} />
          ))}
        </ul>
      )}
    </section>
  )
}

function RecentRow({ item }: { item: RecentItem }) {
  const t = useT()
  const when = formatRelativeToNow(item.updated_at, useLocaleTag())
  // `||` and not `??`: a title of blanks trims to '' and gets the substitute too, as null does.
  const title = item.title?.trim() || t('recent.untitled')
  const Icon = TYPE_ICONS[item.type]

  function open() {
    // Read at the click, so the row doesn't subscribe to the app store.
    const { openItem, setCurrentProjectId } = useAppStore.getState()
    setCurrentProjectId(item.project_id)
    openItem(item.id)
  }

  return (
    <li>
      <Tip side="right" content={t('recent.itemTip', { title, project: item.project_name, when })}>
        <button type="button" className="sidebar-row h-6 gap-1.5 px-2 text-muted" onClick={open}>
          <Icon
            aria-hidden
            size={ICON_SM}
            className="opacity-65"
            style={{ color: item.project_color }}
          />
          {/* A time that would leave the title too little room wraps, out of sight. */}
          <span className="flex h-6 min-w-0 flex-1 flex-wrap gap-x-2 overflow-hidden leading-6">
            <span
              className={cn(
                'min-w-0 flex-[1_0_6.5rem] truncate',
                item.status === 'done' && 'text-subtle line-through',
              )}
            >
              {title}
            </span>
            <span className="whitespace-nowrap text-chrome-xs text-subtle tabular-nums leading-6">
              {when}
            </span>
          </span>
        </button>
      </Tip>
    </li>
  )
}

const COLLAPSE_KEY = 'zelkora.recent.collapsed'

function readCollapsed(): boolean {
  // Anything but '1' counts as open, also a key that was never written.
  return places.getItem(COLLAPSE_KEY) === '1'
}

function saveCollapsed(isCollapsed: boolean): void {
  places.setItem(COLLAPSE_KEY, isCollapsed ? '1' : '0')
}
