import type { ExcalidrawProps } from '@excalidraw/excalidraw/types'
import type { MouseEvent } from 'react'

// What the whiteboard brings along and the program has its own of, or places differently.

// In a wider canvas the palette can stay open beside the drawing.
export const DOCKED_ABOVE_PX = 860

// Files go through the page's own menu.
export const CANVAS_OPTIONS: ExcalidrawProps['UIOptions'] = {
  canvasActions: {
    loadScene: false,
    export: false,
    saveToActiveFile: false,
    saveAsImage: false,
    toggleTheme: false,
  },
  dockedSidebarBreakpoint: DOCKED_ABOVE_PX,
}

// The whiteboard places its menu as if the canvas began at the window's corner: beside the tree
// a part of it would be cut off.
export function keepMenuInside({ currentTarget: host }: MouseEvent<HTMLElement>): void {
  requestAnimationFrame(() => {
    const menu = host.querySelector('.context-menu')?.parentElement
    if (!menu) return
    const { offsetLeft, offsetTop, offsetWidth, offsetHeight } = menu
    const fitted = (start: number, length: number, room: number) =>
      `${Math.max(0, Math.min(start, room - length - MENU_MARGIN_PX))}px`
    menu.style.left = fitted(offsetLeft, offsetWidth, host.clientWidth)
    menu.style.top = fitted(offsetTop, offsetHeight, host.clientHeight)
  })
}

const MENU_MARGIN_PX = 8

// So it does with what covers its canvas: a text that was found stayed under the list of the search,
// and a drawing was fitted into a part of the free place. It asks its container for them.
export function keepClearOfPanels(host: HTMLElement): void {
  const container = host.querySelector('.excalidraw-container')
  if (!container) return
  const find = (selector: string) => Element.prototype.querySelector.call(container, selector)
  container.querySelector = (selector: string) => {
    const found = find(selector)
    if (!found || !PANELS.has(selector)) return found
    const { x, y, width, height } = found.getBoundingClientRect()
    const corner = container.getBoundingClientRect()
    const place = new DOMRect(x - corner.x, y - corner.y, width, height)
    return Object.create(found, { getBoundingClientRect: { value: () => place } })
  }
}

const PANELS = new Set(['.sidebar', '.App-menu__left'])
