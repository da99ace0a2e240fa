import { useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { cn, DRAG_CLASS, pageBridge } from '../ui'
import { useUiZoomFactor } from './use-ui-zoom'

// On macOS the system may draw its three window buttons over the page's top left corner.
// All lengths are CSS pixels at a zoom of 1.

const MAC_TITLE_BAND_PX = 36
const MAC_TRAFFIC_LIGHT_BUTTON_PX = 12
const MAC_TRAFFIC_LIGHT_FRAME_PX = 16
const MAC_TRAFFIC_LIGHT_PITCH_PX = 23
const MAC_TRAFFIC_LIGHT = { x: 16 }
// The right edge of the third button.
const MAC_TRAFFIC_LIGHT_RESERVE_PX =
  MAC_TRAFFIC_LIGHT.x +
  (MAC_TRAFFIC_LIGHT_FRAME_PX - MAC_TRAFFIC_LIGHT_BUTTON_PX) / 2 +
  2 * MAC_TRAFFIC_LIGHT_PITCH_PX +
  MAC_TRAFFIC_LIGHT_BUTTON_PX

export interface MacTitleRow {
  // The page must leave room for the system's buttons.
  visible: boolean
  rowHeight: number
  // From the window's left edge.
  reserveLeft: number
}

const HIDDEN_ROW: MacTitleRow = { visible: false, rowHeight: 0, reserveLeft: 0 }

interface TitleGeometry {
  // The browser tells where its title bar lies.
  declared: boolean
  visible: boolean
  height: number
}

// Not in the compiler's DOM types.
interface WindowControlsOverlay extends EventTarget {
  readonly visible: boolean
  getTitlebarAreaRect(): DOMRect
}

function overlay(): WindowControlsOverlay | undefined {
  return (navigator as { windowControlsOverlay?: WindowControlsOverlay }).windowControlsOverlay
}

// An unchanged reading stays the same object, so that nothing is drawn again.
function readGeometry(prev?: TitleGeometry): TitleGeometry {
  const source = overlay()
  const next = source
    ? {
        declared: true,
        visible: source.visible !== false,
        height: source.getTitlebarAreaRect().height,
      }
    : { declared: false, visible: true, height: MAC_TITLE_BAND_PX }
  const isSame =
    prev?.declared === next.declared && prev.visible === next.visible && prev.height === next.height
  return isSame ? prev : next
}

// The system's buttons don't grow and shrink with the page: at half the zoom they cover
// twice as many of its pixels.
export function titleRowOf(
  { declared, visible, height }: TitleGeometry,
  zoomFactor: number,
): MacTitleRow {
  if (!visible) return HIDDEN_ROW
  const scale = Math.max(declared ? height / MAC_TITLE_BAND_PX : 0, 1 / zoomFactor)
  return {
    visible,
    rowHeight: MAC_TITLE_BAND_PX * Math.max(1, scale),
    reserveLeft: MAC_TRAFFIC_LIGHT_RESERVE_PX * scale,
  }
}

export function useMacTitleRow(): MacTitleRow {
  const isNative = pageBridge()?.nativeWindowControls === true
  const [geometry, setGeometry] = useState(() => readGeometry())
  const zoomFactor = useUiZoomFactor(1, isNative)

  useEffect(() => {
    const source = overlay()
    if (!isNative || !source) return
    const read = () => setGeometry(readGeometry)
    source.addEventListener('geometrychange', read)
    return () => source.removeEventListener('geometrychange', read)
  }, [isNative])

  // biome-ignore lint/correctness/useExhaustiveDependencies: the rectangle changes with the zoom
  useLayoutEffect(() => {
    if (isNative) setGeometry(readGeometry)
  }, [isNative, zoomFactor])

  return useMemo(
    () => (isNative ? titleRowOf(geometry, zoomFactor) : HIDDEN_ROW),
    [isNative, geometry, zoomFactor],
  )
}

// Lies above rail and sidebar, level with the top bar.
export function MacTitleBand({ row }: { row: MacTitleRow }) {
  if (!row.visible) return null
  return (
    <div
      data-testid="mac-title-band"
      className={cn('shrink-0 border-frame-border border-b', DRAG_CLASS)}
      style={{ height: row.rowHeight }}
    />
  )
}
