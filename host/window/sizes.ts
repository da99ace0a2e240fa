/*
 * Holds fixed sizes; WINDOW_SIZE also serves where no place was kept.
 */
import type { Size } from './app-browser'

export const WINDOW_SIZE: Size = { width: 1280, height: 800 }
export const CAPTURE_SIZE: Size = { width: 560, height: 200 }
