import { z } from 'zod'
import { request } from './channel'

// What the system holds now. "drifted": an entry that leads to another copy of the program.
// "blocked": one that the system's own list has switched off. "unavailable": none can be made here.
export type SystemEntryState = 'on' | 'off' | 'drifted' | 'blocked' | 'unavailable'

export interface SystemEntryStatus {
  state: SystemEntryState
  // What the user asked for last.
  intent: boolean
}

export interface SystemEntryChange {
  state: SystemEntryState
  // Whether the system holds now what was asked.
  outcome: 'confirmed' | 'failed'
}

const change = request(z.object({ enabled: z.boolean() }))

export const systemEntryChannels = {
  // Starts the program when its user signs in.
  'autostart:os-status': request().answers<SystemEntryStatus>(),
  'autostart:set': change.answers<SystemEntryChange>(),
  // Offers the program for text files and diagrams.
  'osOpenWith:status': request().answers<SystemEntryStatus>(),
  'osOpenWith:set': change.answers<SystemEntryChange>(),
}
