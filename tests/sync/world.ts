import type { Random } from './random'
import type { SharedFiles } from './shared-files'

// What all devices of a fleet share, and what the judge notes down about them.
export interface World {
  shared: SharedFiles
  time: number
  randomId(length: number): string
  // What a segment's writer knew of the records in it.
  written: Map<string, { length: number; known: (readonly [string, Set<string>])[] }>
  writers: Map<string, string>
  // Ids under which two programs wrote: what they did until they noticed can't be told apart. Also
  // those of devices that left the fleet.
  sharedNodes: Set<string>
  // Somebody who knew this text wrote another one.
  followed: Set<string>
  // Goals in pages that somebody deleted for good or wrote over.
  deletedGoals: Set<string>
  // What those knew who deleted the record for good.
  deleted: Map<string, Set<string>>
  // The same for the trash.
  trashed: Map<string, Set<string>>
  // Pages that somebody ever locked.
  locked: Set<string>
  // Entries of lists that somebody took out, and ticks that somebody took back.
  removed: Set<string>
  unticked: Set<string>
  // Entries that somebody ticked or wrote in.
  touched: Set<string>
  // "item level": somebody took the level away who knew that the item has it.
  levelsLetGo: Set<string>
}

export function createWorld(random: Random, shared: SharedFiles): World {
  return {
    shared,
    time: Date.UTC(2026, 0, 1),
    randomId: length => random.share().toString(36).slice(2).padEnd(length, '0').slice(0, length),
    written: new Map(),
    writers: new Map(),
    sharedNodes: new Set(),
    followed: new Set(),
    deletedGoals: new Set(),
    deleted: new Map(),
    trashed: new Map(),
    locked: new Set(),
    removed: new Set(),
    unticked: new Set(),
    touched: new Set(),
    levelsLetGo: new Set(),
  }
}
