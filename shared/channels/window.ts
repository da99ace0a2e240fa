import { request } from './channel'

export const windowChannels = {
  'window:minimize': request().answers<void>(),
  'window:toggle-maximize': request().answers<void>(),
  'window:is-maximized': request().answers<boolean>(),
  'window:close': request().answers<void>(),
}

export interface WindowEvents {
  'window:maximized-changed': boolean
}
