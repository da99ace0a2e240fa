import { type DropZoneId, dropZoneListHighlightClass, useHoveredDropZone } from '../../dnd'

// Whether a list takes what hangs over it.
export function useHoverClass(zoneId: DropZoneId): string | false {
  const { isHovered, allowed, band } = useHoveredDropZone(zoneId)
  return isHovered && band === null && dropZoneListHighlightClass(allowed)
}
