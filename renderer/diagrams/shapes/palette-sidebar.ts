import { hasMod, type KeyPress } from '../../shell'

// By this name the whiteboard knows the palette among its sidebars.
export const SHAPE_PALETTE_SIDEBAR = 'zelkora-shapes'

// The whiteboard makes it 8 pixels narrower than canvas.css says.
export const PALETTE_WIDTH_PX = 242

export const SHAPE_PALETTE_HOTKEY = 'Mod+Shift+K'

export function isShapePaletteHotkey(press: KeyPress): boolean {
  return hasMod(press) && press.shiftKey && !press.altKey && press.code === 'KeyK'
}
