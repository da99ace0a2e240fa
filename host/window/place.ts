import { dirname } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import type { CDPSession } from 'puppeteer-core'
import { z } from 'zod'
import { mkdirSync, readFileSync } from '../../backend/disk/own-files'
import { replaceFile } from '../../backend/disk/replace-file'
import type { WindowFrame } from './frame'
import type { Helper } from './helper'
import { WINDOW_SIZE } from './sizes'

// Where the main window stands when it isn't maximised, and the screen that it stood on. The browser
// reads it in this form for the first window of a run, and brings that into sight when the screen has
// changed.
const PlaceSchema = z.object({
  left: z.int(),
  top: z.int(),
  right: z.int(),
  bottom: z.int(),
  maximized: z.boolean(),
  work_area_left: z.int(),
  work_area_top: z.int(),
  work_area_right: z.int(),
  work_area_bottom: z.int(),
})
export type Place = z.infer<typeof PlaceSchema>

export function readPlace(file: string): Place | null {
  try {
    return PlaceSchema.parse(JSON.parse(readFileSync(file, 'utf8')))
  } catch {
    // None yet, or damaged.
    return null
  }
}

// The browser keeps a place too, but only of the window that it began with, and of a maximised one
// often nothing but the size of the screen.
export class PlaceKeeper {
  private place: Place | null
  private screen: Screen | null = null

  constructor(
    private readonly page: CDPSession,
    private readonly file: string,
  ) {
    this.place = readPlace(file)
  }

  // For a window that the browser didn't put there itself.
  async putBack(frame: WindowFrame, helper: Helper): Promise<void> {
    const { place } = this
    if (!place) return frame.place(WINDOW_SIZE)
    const size = { width: place.right - place.left, height: place.bottom - place.top }
    const { windowId } = await this.page.send('Browser.getWindowForTarget')
    const bounds = JSON.stringify({ left: place.left, top: place.top, ...size })
    // Refused where less than half of the window would be on a screen.
    await helper
      .run(`chrome.windows.update(${windowId}, ${bounds}).then(() => {})`)
      .catch(() => frame.place(size))
    if (place.maximized) await frame.toggleMaximize()
  }

  // When the window has come to rest: one that is being maximised has its new size before it says why.
  async look(): Promise<void> {
    const { result } = await this.page.send('Runtime.evaluate', {
      expression: `({
        work_area_left: screen.availLeft,
        work_area_top: screen.availTop,
        work_area_right: screen.availLeft + screen.availWidth,
        work_area_bottom: screen.availTop + screen.availHeight
      })`,
      returnByValue: true,
    })
    this.screen = result.value
    await this.keep()
  }

  // Asks the browser alone, for the page may hang.
  async keep(): Promise<void> {
    const { bounds } = await this.page.send('Browser.getWindowForTarget')
    const { left = 0, top = 0, width = 0, height = 0, windowState } = bounds
    const { place } = this
    const screen = this.screen ?? place
    const now = { left, top, right: left + width, bottom: top + height }
    if (!screen || (windowState !== 'normal' && windowState !== 'maximized')) return
    const isMaximized = windowState === 'maximized'
    const isMoved = !isMaximized && !(place && isMovedByFrame(place, now))
    const next = {
      ...screen,
      ...(isMoved || !place ? now : isMaximized ? broughtTo(screen, place) : edgesOf(place)),
      maximized: isMaximized,
    }
    if (isDeepStrictEqual(next, place)) return
    try {
      mkdirSync(dirname(this.file), { recursive: true, mode: 0o700 })
      replaceFile(this.file, JSON.stringify(next))
      this.place = next
    } catch (error) {
      // As on a full disk. The window comes back where it stood before.
      console.error('[window]', error)
    }
  }
}

type Screen = Omit<Place, 'left' | 'top' | 'right' | 'bottom' | 'maximized'>
type Edges = Pick<Place, 'left' | 'top' | 'right' | 'bottom'>

function edgesOf({ left, top, right, bottom }: Edges): Edges {
  return { left, top, right, bottom }
}

// A window that was maximised on another screen comes back there.
function broughtTo(screen: Screen, { left, top, right, bottom }: Edges): Edges {
  const { work_area_left, work_area_top, work_area_right, work_area_bottom } = screen
  const [x, y] = [(left + right) / 2, (top + bottom) / 2]
  const isThere =
    x >= work_area_left && x < work_area_right && y >= work_area_top && y < work_area_bottom
  const toRight = isThere ? 0 : Math.round((work_area_left + work_area_right) / 2 - x)
  const down = isThere ? 0 : Math.round((work_area_top + work_area_bottom) / 2 - y)
  return { left: left + toRight, top: top + down, right: right + toRight, bottom: bottom + down }
}

// Under some window managers the browser tells where the page begins, and puts the frame there next
// time: the window would creep down with each start.
function isMovedByFrame(former: Edges, now: Edges): boolean {
  const [right, down] = [now.left - former.left, now.top - former.top]
  const isFrame = right >= 0 && right <= 10 && down >= 0 && down <= 50
  return isFrame && now.right - former.right === right && now.bottom - former.bottom === down
}
