/*
 * Declares the one request for today's data; it takes no payload.
 */
import type { TodayData } from '../items/lists'
import { request } from './channel'

export const sidebarChannels = {
  'sidebar:today': request().answers<TodayData>(),
}
