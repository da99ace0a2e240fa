/*
 * Defines the requests that steer the window, plus one event. Whether it is maximized can be asked
 * for, and the event carries the same boolean.
 */
import { z } from 'zod'
import { request } from './channel'

export const windowChannels = {
  'window:minimize': request().answers<void>(),
  'window:toggle-maximize': request().answers<void>(),
  'window:is-maximized': request().answers<boolean>(),
  'window:close': request().answers<void>(),
  'window:limit-drawing': request(z.object({ isDrawing: z.boolean() })).answers<void>(),
}

export interface WindowEvents {
  'window:maximized-changed': boolean
}
