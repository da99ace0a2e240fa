/*
 * Draws a thin line between two areas and turns a drag on it into a share of the container's
 * length. It keeps no ratio of its own: a move is measured against the container's box taken at
 * the press and handed to the caller, who has to lay out the panes anew. While a drag runs, the
 * cursor and text selection of the whole document are changed, so release, unmount and a new press
 * all go through the same clean-up. The buttons appear on hover or keyboard focus.
 */
import { Columns2, type LucideIcon, RotateCcw, Rows2 } from 'lucide-react'
import { type PointerEvent, type RefObject, useEffect, useRef } from 'react'
import { cn, ICON_SM, Tip, useT } from '../../ui'
import type { SplitOrientation } from '../panes'

export interface WorkspaceSplitterProps {
  // The element whose length the ratio divides.
  containerRef: RefObject<HTMLElement | null>
  /**
   * The direction of the line itself: 'vertical' is an upright line with panes side by side, and
   * the ratio is then a share of the width.
   */
  orientation: SplitOrientation
  // The ratio may lie outside of what is allowed: the receiver clamps it.
  onRatio(ratio: number): void
  onReset(): void
  onToggleOrientation(): void
  /**
   * Absent: the button for it isn't drawn.
   */
  onResetLayout?: () => void
  // Names the key in the tip of the orientation's button.
  orientationHotkey?: boolean
}

// The line between two panes, with the place to drag it by.
export function WorkspaceSplitter(props: WorkspaceSplitterProps) {
  const { orientation, onReset, onResetLayout, onToggleOrientation, orientationHotkey } = props
  const t = useT()
  const isVertical = orientation === 'vertical'
  const startDrag = useSplitterDrag(props)
  // Becomes the end of a translation key, as in toStackedTipHotkey: both tips need a text with
  // this ending and one without.
  const hotkey = orientationHotkey ? 'Hotkey' : ''
  return (
    <div
      className={cn('group relative z-20 shrink-0 bg-surface-border', isVertical ? 'w-px' : 'h-px')}
    >
      <Tip content={t('workspaceSplitter.dragHint')}>
        {/* biome-ignore lint/a11y/useSemanticElements: a rule can't be dragged */}
        <div
          role="separator"
          aria-orientation={orientation}
          className={cn(
            'absolute touch-none transition-colors hover:bg-accent/10 active:bg-accent/20',
            isVertical
              ? 'inset-y-0 -left-1 w-2 cursor-col-resize'
              : 'inset-x-0 -top-1 h-2 cursor-row-resize',
          )}
          onPointerDown={startDrag}
          onDoubleClick={onReset}
        />
      </Tip>
      <div
        className={cn(
          '-translate-x-1/2 -translate-y-1/2 absolute top-1/2 left-1/2 pointer-events-none flex gap-1 opacity-0 transition-opacity focus-within:opacity-100 group-hover:pointer-events-auto group-hover:opacity-100',
          isVertical && 'flex-col',
        )}
      >
        <RoundButton
          icon={isVertical ? Rows2 : Columns2}
          label={t(
            isVertical ? 'workspaceSplitter.toStackedLabel' : 'workspaceSplitter.toSideBySideLabel',
          )}
          tip={t(
            isVertical
              ? `workspaceSplitter.toStackedTip${hotkey}`
              : `workspaceSplitter.toSideBySideTip${hotkey}`,
          )}
          onClick={onToggleOrientation}
        />
        {onResetLayout && (
          <RoundButton
            icon={RotateCcw}
            label={t('workspaceSplitter.resetLayout')}
            tip={t('workspaceSplitter.resetLayoutTip')}
            onClick={onResetLayout}
          />
        )}
      </div>
    </div>
  )
}

function RoundButton(props: { icon: LucideIcon; label: string; tip: string; onClick(): void }) {
  const { icon: Icon, label, tip, onClick } = props
  return (
    <Tip content={tip}>
      <button
        type="button"
        aria-label={label}
        className="flex size-6 items-center justify-center rounded-full bg-raised text-muted shadow-float hover:text-fg"
        onClick={onClick}
      >
        <Icon aria-hidden size={ICON_SM} />
      </button>
    </Tip>
  )
}

function useSplitterDrag({ containerRef, orientation, onRatio }: WorkspaceSplitterProps) {
  const endDrag = useRef<() => void>(undefined)
  // The ref is read at unmount, not at mount, so it finds the drag then under way. Without this
  // the resize cursor would stay on the document.
  useEffect(() => () => endDrag.current?.(), [])

  return (event: PointerEvent<HTMLElement>) => {
    // Measured once for the whole drag: a container that moves or changes size meanwhile isn't
    // taken into account.
    const box = containerRef.current?.getBoundingClientRect()
    if (event.button !== 0 || !box) return
    event.preventDefault()
    endDrag.current?.()

    const { currentTarget: handle, pointerId } = event
    const isVertical = orientation === 'vertical'
    const size = isVertical ? box.width : box.height
    const gesture = new AbortController()
    const move = (event: globalThis.PointerEvent) => {
      // Other pointers, such as a second finger, don't move the line. A container without length
      // would make the ratio infinite or NaN.
      if (event.pointerId !== pointerId || size <= 0) return
      // With a left edge at 200 and a width of 1000, a pointer at 650 gives 0.45, and one at 100
      // gives -0.1.
      onRatio((isVertical ? event.clientX - box.left : event.clientY - box.top) / size)
    }
    const end = () => {
      // Takes both listeners away at once, as they share this signal.
      gesture.abort()
      endDrag.current = undefined
      document.documentElement.style.cursor = ''
      document.documentElement.style.userSelect = ''
    }
    endDrag.current = end
    document.documentElement.style.cursor = isVertical ? 'col-resize' : 'row-resize'
    document.documentElement.style.userSelect = 'none'
    // The capture keeps the moves coming when the pointer leaves the narrow handle. Its loss, on
    // release or cancel, is what ends the drag.
    handle.setPointerCapture(pointerId)
    window.addEventListener('pointermove', move, { signal: gesture.signal })
    handle.addEventListener('lostpointercapture', end, { signal: gesture.signal })
  }
}
