/*
 * Keeps a panel at the right edge of its area and fills it with the selected item. The shell's
 * store names the item, and the editor store shows by a title that the item's tab has come; only
 * then is the content drawn. The frame around it looks after the width, presses outside, Escape,
 * and where the keyboard goes when the panel is taken away.
 */
import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react'
import { useAppStore } from '../shell'
import {
  cn,
  isInsideFloatingPopover,
  PANEL_WIDTH,
  PART_ATTR,
  ResizeHandle,
  useHorizontalResize,
} from '../ui'
import { requestCloseSidePage, returnKeyboard, tabOf, useEditorStore } from '../workspace'
import { ShownItem } from './shown-item'
import { useOutsidePress } from './use-outside-press'

// Shows an item beside board or calendar that the window's lists don't hold.
export function SidePanel() {
  const itemId = useAppStore(state => state.selectedItemId)
  const title = useEditorStore(state => tabOf(state, itemId)?.title)
  // While the next item comes, its panel stays.
  const [isOpen, setOpen] = useState(false)
  // Only undefined means that there is no tab; an empty title opens the panel too. Setting state
  // while drawing makes React draw again at once, and the check of isOpen keeps that from
  // repeating.
  if (title !== undefined && !isOpen) setOpen(true)
  if (!isOpen) return null
  return (
    <Frame label={title}>
      {itemId && title !== undefined && <ShownItem key={itemId} itemId={itemId} />}
    </Frame>
  )
}

interface FrameProps {
  label: string | undefined
  children: React.ReactNode
}

function Frame({ label, children }: FrameProps) {
  const panel = useRef<HTMLElement>(null)
  const isFull = useAppStore(state => state.itemPanelFullscreen)
  const width = useAppStore(state => state.itemPanelWidth)
  // The panel is held at its right edge and pulled by its left one, so a pull to the left has to
  // make it wider.
  const resize = useHorizontalResize({
    width,
    onWidthChange: useAppStore.getState().setItemPanelWidth,
    min: PANEL_WIDTH.item.min,
    max: PANEL_WIDTH.item.max,
    invert: true,
  })
  useOutsidePress(panel, !isFull)
  // The cleanup of a layout effect runs while the panel is still in the document, so the focused
  // element can still be found inside it. After the removal the focus would already have fallen to
  // the body.
  useLayoutEffect(() => {
    const { current } = panel
    return () => {
      // A page that has come to the front takes the keyboard itself.
      const isClosed = useEditorStore.getState().editorMinimized
      if (isClosed && current?.contains(document.activeElement)) returnKeyboard()
    }
  }, [])
  return (
    <aside
      ref={panel}
      data-item-panel
      {...{ [PART_ATTR]: '' }}
      aria-label={label}
      className={cn(
        'absolute inset-y-0 right-0 z-20 flex max-w-full flex-col bg-editor-bg',
        isFull ? 'w-full' : 'border-surface-border border-l shadow-float',
      )}
      style={isFull ? undefined : { width }}
      onKeyDown={closeByEscape}
    >
      {!isFull && <ResizeHandle side="left" {...resize} />}
      {children}
    </aside>
  )
}

// Whatever closes something inside keeps the key to itself.
function closeByEscape(event: KeyboardEvent): void {
  // During composition Escape belongs to the input method, which drops the unfinished text with
  // it.
  if (event.key !== 'Escape' || event.nativeEvent.isComposing) return
  // React passes events up from portals as well, so a key pressed in a popover drawn elsewhere can
  // arrive here.
  if (isInsideFloatingPopover(event.target as Element)) return
  event.stopPropagation()
  void requestCloseSidePage()
}
