/*
 * Draws one tab of a bar and turns mouse and key events into calls of the parent's callbacks,
 * keeping no state of its own. The handlers sit on the outer element and get what bubbles up from
 * the title and the signs; the close button stops its click before it arrives there. Whether the
 * title is a button, a bare icon or the rename field follows from the pinned and editing flags,
 * while the signs for saving read the editor store themselves.
 */
import { X } from 'lucide-react'
import type { ComponentProps } from 'react'
import { Button, cn, ICON_SM, Tip, useT } from '../../../ui'
import { useEditorStore } from '../../editor-store'
import { goOnWriting } from '../../keyboard/known'
import { tabOf } from '../../state'
import type { BarTab } from './bar-tabs'
import type { DropPlace } from './tab-drag'
import { tabTypeIcon } from './tab-signs'
import { TabTitleInput } from './tab-title-input'

interface TabProps extends Pick<ComponentProps<'div'>, 'onDragStart' | 'onDragEnd'> {
  tab: BarTab
  isActive: boolean
  isEditing: boolean
  canDrag: boolean
  // Where a dragged tab would land beside this one.
  dropPlace: DropPlace | undefined
  placeholder: string
  address: string | undefined
  onActivate(): void
  onClose(): void
  /**
   * Only asks for the field: it appears once the parent passes isEditing as true, and stays until
   * the parent takes that back after onRenameEnd.
   */
  onRename(): void
  onRenameEnd(): void
  /**
   * The anchor is in viewport coordinates, taken from the pointer.
   */
  onMenu(anchor: { x: number; y: number }): void
}

export function Tab({
  tab,
  isActive,
  isEditing,
  canDrag,
  dropPlace,
  placeholder,
  address,
  onActivate,
  onClose,
  onRename,
  onRenameEnd,
  onMenu,
  ...dragProps
}: TabProps) {
  const t = useT()
  const { pinned = false } = tab
  const label = tab.title || placeholder
  // Drops what is missing or empty, so a tab without an address gets a tip of two lines and no
  // blank one between them.
  const lines = (...texts: (string | undefined)[]) => texts.filter(Boolean).join('\n')

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the button inside takes the keyboard
    <div
      data-workspace-tab
      data-tab-id={tab.itemId}
      data-tab-active={isActive || undefined}
      data-pinned={pinned || undefined}
      data-editing={isEditing || undefined}
      className="tab"
      draggable={canDrag && !isEditing}
      {...dragProps}
      onClick={event => {
        // After a press the keys belong to the page; the keyboard stays in the strip.
        const isPress = event.detail > 0 && !isEditing
        // A click set off by Enter or Space on the button has a detail of 0, a mouse click 1 or
        // more. So a press on the active tab leads into the page, and a key press there does
        // nothing.
        if (isActive) {
          if (isPress) goOnWriting()
          return
        }
        onActivate()
      }}
      onMouseDown={event => {
        // The middle button would start to scroll the strip.
        if (event.button === 1) event.preventDefault()
      }}
      // On Linux it would paste the last selection into the page, wherever the pointer is.
      onMouseUp={event => {
        if (event.button === 1) event.preventDefault()
      }}
      onAuxClick={event => {
        // This event also comes for the right button, which has the number 2. A pinned tab has no
        // close button either.
        if (event.button !== 1 || pinned) return
        event.preventDefault()
        onClose()
      }}
      onDoubleClick={event => {
        // React handlers further up don't get this double-click.
        event.stopPropagation()
        // Two quick clicks on the close button make a double-click too, and must not open the
        // field. The target may be the icon inside the button, hence the search upwards.
        const isOnClose =
          event.target instanceof Element && event.target.closest('[data-tab-close]')
        if (!isOnClose && !isEditing) onRename()
      }}
      onKeyDown={event => {
        // Keys typed in the rename field bubble up to here as well, so F2 is left alone while it
        // is open.
        if (event.key !== 'F2' || pinned || isEditing) return
        event.preventDefault()
        onRename()
      }}
      onContextMenu={event => {
        // While a title is typed, the field has its own menu.
        if (isEditing) return
        event.preventDefault()
        onMenu({ x: event.clientX, y: event.clientY })
      }}
    >
      {pinned ? (
        <Tip content={lines(label, address)}>
          <button
            type="button"
            className="tab-title"
            aria-label={label}
            aria-current={isActive || undefined}
          >
            <TypeIcon tab={tab} />
          </button>
        </Tip>
      ) : (
        <FormatSign tab={tab} />
      )}
      {!pinned &&
        (isEditing ? (
          <TabTitleInput itemId={tab.itemId} placeholder={placeholder} onEnd={onRenameEnd} />
        ) : (
          <Tip content={lines(label, address, t('tabBar.dblClickRename'))}>
            <button
              type="button"
              data-tab-title
              className={cn('tab-title', !tab.title && 'text-subtle')}
              aria-current={isActive || undefined}
            >
              {label}
            </button>
          </Tip>
        ))}
      <SaveSign itemId={tab.itemId} isPinned={pinned} />
      {!pinned && (
        <Tip content={t('tabBar.closeTab')}>
          <Button
            size="xs"
            data-tab-close
            className="tab-close"
            aria-label={t('tabBar.closeTab')}
            // Neither takes the focus nor drags the tab.
            onMouseDown={event => event.preventDefault()}
            onClick={event => {
              // Otherwise the click would reach the tab around the button and bring it to the
              // front just as it closes.
              event.stopPropagation()
              onClose()
            }}
          >
            <X aria-hidden size={ICON_SM} />
          </Button>
        </Tip>
      )}
      {dropPlace && <span data-tab-drop-indicator={dropPlace} className="tab-drop" />}
    </div>
  )
}

/**
 * Each selector gives a boolean, so the sign doesn't draw anew for other changes of the tab, such
 * as a new title. A tab that is gone counts as neither failed nor saving. A failure shows on
 * pinned tabs too, a running save doesn't.
 */
function SaveSign({ itemId, isPinned }: { itemId: string; isPinned: boolean }) {
  const t = useT()
  const hasFailed = useEditorStore(state => tabOf(state, itemId)?.saveFailed === true)
  const isSaving = useEditorStore(state => tabOf(state, itemId)?.saving === true)
  return (
    <>
      {hasFailed && (
        <Tip content={t('tabBar.saveFailed')}>
          <span role="img" aria-label={t('tabBar.saveFailed')} className="tab-failed">
            •
          </span>
        </Tip>
      )}
      {!isPinned && isSaving && <span className="tab-saving">…</span>}
    </>
  )
}

function TypeIcon({ tab }: { tab: BarTab }) {
  const Icon = tabTypeIcon(tab.viewMode)
  return <Icon aria-hidden size={ICON_SM} data-tab-icon={tab.viewMode} />
}

function FormatSign({ tab }: { tab: BarTab }) {
  const t = useT()
  // A diagram gets its icon without tip or label. Of the rest, code is named plain and everything
  // else a document.
  if (tab.viewMode === 'diagram') return <TypeIcon tab={tab} />
  const label = t(tab.viewMode === 'code' ? 'format.tabPlain' : 'format.tabDocument')
  return (
    <Tip content={label}>
      <span role="img" aria-label={label} className="flex">
        <TypeIcon tab={tab} />
      </span>
    </Tip>
  )
}
