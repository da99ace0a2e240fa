import type { PixelSize } from '../../../shared/attachments/raster'
import { MAX_RASTER_AREA_PX, MAX_RASTER_SIDE_PX } from '../../../shared/limits'

// A small file can name a size that would fill the memory once it is decoded.
export function rasterWithinLimits({ width, height }: PixelSize): boolean {
  return (
    width <= MAX_RASTER_SIDE_PX &&
    height <= MAX_RASTER_SIDE_PX &&
    width * height <= MAX_RASTER_AREA_PX
  )
}
