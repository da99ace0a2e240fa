import type { TodayData } from '../channel-payloads'
import { request } from './channel'

export const sidebarChannels = {
  'sidebar:today': request().answers<TodayData>(),
}
