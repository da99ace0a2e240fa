import { request } from './channel'

// A file that the system asked the program to open.
export type OsOpenEntry =
  // The token is good for reading this one file.
  | { name: string; size: number; token: string }
  | {
      kind: 'rejected'
      reason: 'network-path' | 'unsupported' | 'missing' | 'directory'
      name: string
    }

export const osOpenChannels = {
  // Null: no more of them.
  'osOpen:take-next': request().answers<OsOpenEntry | null>(),
}

export interface OsOpenEvents {
  'osOpen:pending': undefined
}
