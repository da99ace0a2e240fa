import { ChevronDown } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { itemById, useItemsStore, usePageActionsStore } from '../../../items'
import { Button, ICON_SM, isFocusByKey, keepFocusIn, Popover, Tip, useT } from '../../../ui'
import { offerKeyboardInFront } from '../../keyboard/awaited-page'
import { leaveKeyboard } from '../../keyboard/place'
import { Tab } from './tab'
import { useTabAddresses } from './tab-address'
import type { WorkspaceTabBarProps } from './tab-bar-props'
import { WorkspaceTabContextMenu } from './tab-context-menu'
import { useTabDrag } from './tab-drag'
import { buildTabContextMenuItems, type TabMenuRequest } from './tab-menu-items'
import { useTabOverflow } from './tab-overflow'
import { WorkspaceTabSwitcher } from './tab-switcher'
import './tabs.css'

// Stands in a row with a line below it, as high as the row: the active tab lies over the
// line and so joins the page.
export function WorkspaceTabBar(props: WorkspaceTabBarProps) {
  const { tabs, activeTabId, activeTabPlaceholder, afterTabs, onActivate, variant = 'pane' } = props
  const t = useT()
  const placeholder = activeTabPlaceholder ?? t('tabBar.untitled')
  const [menu, setMenu] = useState<TabMenuRequest | null>(null)
  const [editingTabId, setEditingTabId] = useState<string | null>(null)
  const addresses = useTabAddresses(props)
  const drag = useTabDrag(props)
  const { strip, emptyZone, ...fit } = useTabOverflow(tabs, activeTabId)
  // Whoever has gone on to another page writes there. The field keeps what was typed.
  if (editingTabId && editingTabId !== activeTabId) setEditingTabId(null)

  function startRename(itemId: string) {
    if (tabs.find(tab => tab.itemId === itemId)?.pinned) return
    if (itemId !== activeTabId) onActivate(itemId)
    setEditingTabId(itemId)
  }
  useRenameRequests(tabs, startRename)
  const bar = useRef<HTMLDivElement>(null)
  // Whoever closes tabs by keys goes on at the next one. Where the active one was, a page comes that
  // takes the keyboard itself.
  useEffect(() => {
    const isWanted = (control: Element) => isFocusByKey && !control.closest('[data-tab-active]')
    return bar.current ? keepFocusIn(bar.current, isWanted) : undefined
  }, [])

  return (
    <div ref={bar} data-tab-bar={variant} className="tab-bar">
      {fit.overflowing && (
        <OverflowList
          tabs={tabs}
          activeTabId={activeTabId}
          hiddenCount={fit.hiddenCount}
          onSelect={onActivate}
        />
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only hears the pointer leave */}
      <div
        ref={strip}
        className="tab-strip row-fade"
        onMouseLeave={event => event.currentTarget.style.removeProperty(TAB_WIDTH)}
        {...drag.stripProps}
      >
        {tabs.map((tab, index) => (
          <Tab
            key={tab.itemId}
            tab={tab}
            isActive={tab.itemId === activeTabId}
            isEditing={tab.itemId === editingTabId}
            canDrag={drag.canDrag(tab.itemId)}
            dropPlace={drag.dropTarget?.targetId === tab.itemId ? drag.dropTarget.place : undefined}
            placeholder={placeholder}
            address={addresses.get(tab.itemId)}
            onActivate={() => onActivate(tab.itemId)}
            onClose={() => {
              // Behind the last one those before it grow up to the pointer.
              if (index < tabs.length - 1) holdWidths(strip.current)
              props.onCloseTab(tab.itemId)
            }}
            onRename={() => startRename(tab.itemId)}
            onRenameEnd={() => setEditingTabId(null)}
            onMenu={anchor => setMenu({ anchor, itemId: tab.itemId, index })}
            {...drag.tabProps(tab.itemId)}
          />
        ))}
        {afterTabs && fit.afterTabsDocked && (
          <div data-titlebar-after-tabs className="tab-after">
            {afterTabs}
          </div>
        )}
        <Tip content={props.emptyZoneTitle}>
          {/* biome-ignore lint/a11y/noStaticElementInteractions: the create menu does the same */}
          <div
            ref={emptyZone}
            data-workspace-empty-zone
            className="tab-empty-zone"
            onDoubleClick={event => {
              event.stopPropagation()
              props.onEmptyZoneDoubleClick()
            }}
          />
        </Tip>
      </div>
      {afterTabs && !fit.afterTabsDocked && (
        <div data-titlebar-after-tabs-fixed className="tab-after">
          {afterTabs}
        </div>
      )}
      {menu && (
        <WorkspaceTabContextMenu
          open
          anchor={menu.anchor}
          items={buildTabContextMenuItems(
            { ...props, menu, onRename: startRename, onDelete: deletionOf(menu.itemId) },
            t,
          )}
          onClose={() => setMenu(null)}
          layer={variant === 'pane' ? 'shell' : 'root'}
        />
      )}
    </div>
  )
}

const TAB_WIDTH = '--tab-width'

// Whoever closes tabs one by one presses at one place: the next cross comes there.
function holdWidths(strip: HTMLElement | null): void {
  const tab = strip?.querySelector('.tab:not([data-tab-active], [data-pinned])')
  if (!tab || !strip?.matches(':hover')) return
  strip.style.setProperty(TAB_WIDTH, `${tab.getBoundingClientRect().width}px`)
}

// Renaming that was asked for elsewhere, as by the page's own menu.
function useRenameRequests(tabs: WorkspaceTabBarProps['tabs'], start: (itemId: string) => void) {
  const requestedId = usePageActionsStore(state => state.renameItemId)
  const isOwn = tabs.some(tab => tab.itemId === requestedId)
  const takeUp = useEffectEvent((itemId: string) => {
    usePageActionsStore.getState().clearRename()
    start(itemId)
  })
  useEffect(() => {
    if (requestedId && isOwn) takeUp(requestedId)
  }, [requestedId, isOwn])
}

function deletionOf(itemId: string): (() => void) | undefined {
  const item = itemById(useItemsStore.getState().items, itemId)
  return item && (() => usePageActionsStore.getState().requestDelete(item))
}

interface OverflowListProps extends Pick<WorkspaceTabBarProps, 'tabs' | 'activeTabId'> {
  hiddenCount: number
  onSelect(itemId: string): void
}

function OverflowList({ tabs, activeTabId, hiddenCount, onSelect }: OverflowListProps) {
  const t = useT()
  const [isOpen, setIsOpen] = useState(false)
  return (
    <div className="tab-overflow">
      <Popover
        label={t('tabBar.allTabs')}
        open={isOpen}
        onOpenChange={setIsOpen}
        trigger={
          <Button size="xs" data-tab-overflow aria-label={t('tabBar.allTabs')} className="gap-0.5">
            <ChevronDown aria-hidden size={ICON_SM} />
            <span
              data-tab-overflow-count={hiddenCount > 0 || undefined}
              className="text-left text-chrome-xs tabular-nums"
              // Wide enough for each count: whoever scrolls the strip would be taken back when it is resized.
              style={{ minWidth: `calc(${String(tabs.length).length}ch + 5px)` }}
            >
              {hiddenCount > 0 && hiddenCount}
            </span>
          </Button>
        }
        tip={t('tabBar.allTabs')}
      >
        <WorkspaceTabSwitcher
          tabs={tabs}
          activeTabId={activeTabId}
          onSelect={itemId => {
            // Whoever looks for a page goes on in that, and not at the button.
            flushSync(() => setIsOpen(false))
            leaveKeyboard()
            onSelect(itemId)
            offerKeyboardInFront()
          }}
        />
      </Popover>
      <span aria-hidden="true" className="ml-1 h-4 w-px bg-surface-border" />
    </div>
  )
}
