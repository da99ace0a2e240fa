import { z } from 'zod'
import { BACKUP_FAILURE_REASONS } from '../../../shared/channels/backup'
import { MAX_BACKUP_SETTINGS } from '../../../shared/settings/record'
import { readFileSync } from '../../disk/own-files'
import { randomId } from '../../ids'
import { KINDS } from '../backup-names'

// What is known of a store's backups. The folder of the store and the machine both keep it, and the
// machine's word counts.

export const MOST_STORES = 20
export const MOST_FOLDERS = 20
// As many as the user can have kept, in the chosen folder and those before it: an image elsewhere
// whose name is forgotten would count as another program's.
export const MOST_NAMES =
  Object.keys(KINDS).length * MAX_BACKUP_SETTINGS.keepCount * (1 + MOST_FOLDERS)

export const MarkSchema = z.string().regex(/^\w{6}$/)

const StateSchema = z.object({
  // The id of the store that was here last. It stands in the names of its images: the program counts
  // and thins out no others, although several stores may use the same folder.
  mark: MarkSchema.default(() => randomId(6)),
  // Of the stores before it. What they left in the home gets the present password all the same.
  formerMarks: z.array(MarkSchema).default([]),
  // The same in folders outside the home, once that turned out to be a copy of another one.
  outsideMark: MarkSchema.optional(),
  // Where the home lies. Earlier versions didn't say so.
  root: z.string().optional(),
  // The names of all, in the order in which they were made: a clock can be set in between.
  made: z.array(z.string()).default([]),
  // The folders that the user chose for them, and where their disks appear.
  elsewhere: z.array(z.object({ path: z.string(), mount: z.string() })).default([]),
  lastBackupAt: z.string().nullable(),
  lastFailure: z
    .object({
      at: z.string(),
      reason: z.enum(BACKUP_FAILURE_REASONS),
      count: z.number().optional(),
    })
    .nullable(),
  // When a store that had been set aside took its place again: what the other one left can lie open
  // beside a password.
  putBackAt: z.string().optional(),
  // It also says so after a power cut.
  isUnderWay: z.boolean().default(false),
})
export type State = z.infer<typeof StateSchema>

// Null: there is none, or it can't be read.
export function readState(path: string): State | null {
  try {
    return StateSchema.parse(JSON.parse(readFileSync(path, 'utf8')))
  } catch {
    return null
  }
}

export const newState = () => StateSchema.parse({ lastBackupAt: null, lastFailure: null })
