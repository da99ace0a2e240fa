/*
 * Paints the picture with its marks and turns pointer gestures into new marks, a crop frame or the
 * start of a text. A press begins a live mark, moves extend it with at most one repaint per
 * animation frame, and the loss of pointer capture ends it and hands it to the parent. The parent
 * owns finished marks, frame and draft; only the gesture under way is held here, in refs, as moves
 * must not wait for a render.
 */
import {
  type PointerEvent,
  type RefObject,
  useCallback,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { isFocusLeaving } from '../../../ui'
import { drawMark } from './canvas'
import {
  appendStrokePoint,
  clampCropRect,
  type ImageMark,
  isCropFrame,
  isWorthKeeping,
  type MarkTool,
  type Point,
  type Rect,
  rectFromPoints,
  type Size,
  startMark,
} from './marks'

export type MarkupMode = 'crop' | 'draw' | 'redact'

/**
 * The place is the upper left corner of the field.
 */
export interface TextDraft {
  at: Point
  value: string
}

interface MarkupStageProps {
  seed: HTMLCanvasElement
  size: Size
  mode: MarkupMode
  tool: MarkTool
  look: { color: string; width: number }
  marks: readonly ImageMark[]
  /**
   * The last finished frame. One still being dragged is kept in the stage.
   */
  marquee: Rect | null
  draft: TextDraft | null
  // Told to whoever could close the picture under the pen.
  isDrawing: RefObject<boolean>
  textPlaceholder: string
  onPress(): void
  onMarquee(rect: Rect): void
  onMark(mark: ImageMark): void
  onDraft(draft: TextDraft): void
  /**
   * Also called when no text is open, before each new one begins.
   */
  onDraftDone(): void
}

// The picture, with what is drawn on it. All places are those of the picture as it is shown.
export function MarkupStage(props: MarkupStageProps) {
  const { seed, size, mode, tool, look, marks, marquee, draft, isDrawing } = props
  const area = useRef<HTMLDivElement>(null)
  const canvas = useRef<HTMLCanvasElement>(null)
  // Changed in place while the gesture lasts, and painted above the finished marks.
  const live = useRef<ImageMark | null>(null)
  const start = useRef<Point>({ x: 0, y: 0 })
  // The one that draws. A hand that lies down beside it doesn't.
  const pointer = useRef({ pointerId: 0, pointerType: '' })
  // The id of the pending animation frame, not the crop frame.
  const frame = useRef(0)
  const [frameDraft, setFrameDraft] = useState<Rect | null>(null)
  const shownFrame = frameDraft ?? marquee

  // Repaints everything from the picture up, with later marks over earlier ones.
  const draw = useCallback(() => {
    const context = canvas.current?.getContext('2d')
    if (!context) return
    const ratio = window.devicePixelRatio || 1
    // Sets the scale instead of multiplying it, so repeated calls don't add up. At a ratio of 2, a
    // picture shown 600 wide has 1200 pixels, yet is still drawn in coordinates up to 600.
    context.setTransform(ratio, 0, 0, ratio, 0, 0)
    context.clearRect(0, 0, size.width, size.height)
    context.imageSmoothingQuality = 'high'
    context.drawImage(seed, 0, 0, size.width, size.height)
    for (const mark of marks) drawMark(context, mark)
    if (live.current) drawMark(context, live.current)
  }, [seed, size, marks])

  // Before the browser paints, so a mark that has just gone from live to finished doesn't flicker.
  // The cleanup cancels a repaint that would still use the old marks.
  useLayoutEffect(() => {
    draw()
    return () => cancelAnimationFrame(frame.current)
  }, [draw])

  // Measured anew each time, as the area can have moved. Under capture the point can lie outside:
  // with left at 100, a clientX of 80 gives -20.
  function pointOf({ clientX, clientY }: { clientX: number; clientY: number }): Point {
    const { left = 0, top = 0 } = area.current?.getBoundingClientRect() ?? {}
    return { x: clientX - left, y: clientY - top }
  }

  function onPointerDown(event: PointerEvent<HTMLDivElement>) {
    if (event.button !== 0 || (event.target as Element).localName === 'input') return
    event.preventDefault()
    // The hand can have lain there first.
    const isPenOverHand = event.pointerType === 'pen' && pointer.current.pointerType === 'touch'
    if (isDrawing.current && !isPenOverHand) return
    props.onPress()
    const at = pointOf(event)
    if (mode === 'draw' && tool === 'text') {
      // In this order: finishing sets the draft to null, which would otherwise wipe out the new
      // one.
      props.onDraftDone()
      props.onDraft({ at, value: '' })
      return
    }
    start.current = at
    isDrawing.current = true
    // When a pen takes over from a hand, this makes the hand's later moves and its end count for
    // nothing, as their id no longer matches.
    pointer.current = event
    setFrameDraft(null)
    // Moves outside the area keep coming, and the loss of capture tells the end.
    event.currentTarget.setPointerCapture(event.pointerId)
    if (mode === 'crop') return
    live.current = startMark(tool === 'text' ? 'rect' : tool, mode === 'redact', look, at)
    draw()
  }

  function onPointerMove(event: PointerEvent<HTMLDivElement>) {
    if (!isDrawing.current || event.pointerId !== pointer.current.pointerId) return
    if (mode === 'crop') {
      const drawn = rectFromPoints(start.current, pointOf(event))
      // While the drag is too small for a frame, the former one is shown again.
      setFrameDraft(isCropFrame(drawn) ? clampCropRect(drawn, size) : null)
      return
    }
    const mark = live.current
    if (!mark) return
    // Browsers merge fast moves into one event. A stroke takes all the points in between, else its
    // curves would get corners; the event itself serves where there are none.
    const moves = event.nativeEvent.getCoalescedEvents?.() ?? []
    for (const move of moves.length > 0 ? moves : [event]) {
      const at = pointOf(move)
      if (mark.tool === 'brush') appendStrokePoint(mark.points, at)
      else if (mark.tool !== 'text') mark.b = at
    }
    cancelAnimationFrame(frame.current)
    frame.current = requestAnimationFrame(draw)
  }

  // Comes however the gesture ends.
  function onEnd(event: PointerEvent<HTMLDivElement>) {
    if (!isDrawing.current || event.pointerId !== pointer.current.pointerId) return
    isDrawing.current = false
    // A mere click sets no frame and leaves the former one.
    if (frameDraft) props.onMarquee(frameDraft)
    setFrameDraft(null)
    const mark = live.current
    // Cleared before it is handed over, else it would be painted twice, as live and as finished.
    live.current = null
    if (!mark) return
    // A stroke ends where the pen was lifted.
    if (mark.tool === 'brush' && event.type !== 'pointercancel') {
      appendStrokePoint(mark.points, pointOf(event), Number.MIN_VALUE)
    }
    // One that is dropped changes no state, so it has to be wiped off the canvas here.
    if (isWorthKeeping(mark)) props.onMark(mark)
    else draw()
  }

  // The canvas needs whole pixels: 333 at a ratio of 1.5 is 499.5 and becomes 500.
  const ratio = window.devicePixelRatio || 1
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: drawing takes a pointer
    <div
      ref={area}
      className="image-markup-area"
      style={{ width: size.width, height: size.height }}
      // The keyboard stays with the text that a press has just begun.
      onMouseDown={event => {
        if ((event.target as Element).localName !== 'input') event.preventDefault()
      }}
      onPointerDown={onPointerDown}
      onPointerMove={onPointerMove}
      onLostPointerCapture={onEnd}
    >
      <canvas
        ref={canvas}
        width={Math.round(size.width * ratio)}
        height={Math.round(size.height * ratio)}
      />
      {shownFrame && (
        <div
          className="image-markup-frame"
          style={{
            left: shownFrame.x,
            top: shownFrame.y,
            width: shownFrame.width,
            height: shownFrame.height,
          }}
        />
      )}
      {draft && (
        <input
          key={`${draft.at.x} ${draft.at.y}`}
          // biome-ignore lint/a11y/noAutofocus: it stands where one has just pressed
          autoFocus
          autoComplete="off"
          className="image-markup-text"
          placeholder={props.textPlaceholder}
          aria-label={props.textPlaceholder}
          value={draft.value}
          style={{
            left: draft.at.x,
            top: draft.at.y,
            width: Math.max(40, size.width - draft.at.x),
            color: look.color,
            font: `${look.width}px / 1 sans-serif`,
          }}
          onChange={event => props.onDraft({ ...draft, value: event.target.value })}
          onBlur={event => isFocusLeaving(event) && props.onDraftDone()}
          onKeyDown={event => {
            // An Enter that only confirms a composed character doesn't end the text.
            if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
            event.preventDefault()
            // The next Enter would press whatever follows. The text is done when it is left.
            event.currentTarget.closest<HTMLElement>('[role=dialog]')?.focus()
          }}
        />
      )}
    </div>
  )
}
