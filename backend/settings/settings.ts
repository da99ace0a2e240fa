import { chmodSync, constants, copyFileSync, linkSync, readFileSync } from 'node:fs'
import { z } from 'zod'
import { KanbanSettingsSchema } from '../../shared/board/columns'
import { PrioritySettingsSchema } from '../../shared/board/priorities'
import {
  KanbanProjectKeySchema,
  KanbanSelectedListSchema,
  KanbanSpaceKeySchema,
} from '../../shared/projects/spaces'
import { type AppSettings, AppSettingsSchema, type LlmSettings } from '../../shared/settings/record'
import type { Log } from '../context'
import { UserError } from '../errors'
import type { Home } from '../home'
import { STORE_LOCKED, type Store } from '../store/store'
import { parseLeniently } from './lenient'
import { hasModelKeys, readModelKeys, storeModelKeys, withoutModelKeys } from './model-keys'
import { replaceFile } from './replace-file'

// These refer to ids in the store and travel with it. Everything else lies in a
// file of its own, which can be read before the store is open.
// The maps are read without the caps on their writing: those of two devices
// together can be larger.
const storeSchemas = {
  kanbanBySpace: z.record(KanbanSpaceKeySchema, KanbanSettingsSchema),
  kanbanColumnsByProject: z.record(KanbanProjectKeySchema, KanbanSelectedListSchema),
  priorities: PrioritySettingsSchema,
  kanbanModelVersion: z.int().positive(),
}
type StoreKey = keyof typeof storeSchemas
const storeKeys = Object.keys(storeSchemas)
type StoreSettings = Pick<AppSettings, StoreKey>
export type DeviceSettings = Omit<AppSettings, StoreKey>

// Reads settings.json. A file with faults is used as far as it goes, and a copy
// of it is kept before it is first written over.
export function openSettings(home: Home, store: Store, log: Log): Settings {
  let text: string | null = null
  let isDamaged = false
  try {
    text = readFileSync(home.settings, 'utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
      isDamaged = true
      log.error('settings.json', error)
    }
  }
  const read = readRecord(text)
  // Only the names: values can be secrets.
  if (read.badKeys.length > 0) {
    isDamaged = true
    log.error('settings.json', new Error(`Not readable: ${read.badKeys.join(', ')}`))
  }
  return new Settings(home.settings, store, read.settings, isDamaged)
}

export class Settings {
  private storeTexts = ''
  private storeSettings: StoreSettings = {}
  private all: AppSettings

  constructor(
    private readonly path: string,
    private readonly store: Store,
    private device: DeviceSettings,
    private isFileDamaged: boolean,
  ) {
    this.all = device
  }

  // The whole record with every default filled in, as far as it can be read. It is shared: never
  // change it.
  get(): AppSettings {
    if (this.store.isLocked) return this.device
    // The texts are compared each time: a transaction that was rolled back or
    // another device may have changed them.
    const rows = this.store.all<{ key: StoreKey; value: string }>(
      `SELECT key, value FROM store_settings WHERE key IN (${storeKeys.map(() => '?').join()})`,
      ...storeKeys,
    )
    const texts = rows.map(row => `${row.key}${row.value}`).join('\n')
    if (texts !== this.storeTexts) {
      this.storeSettings = readStoreSettings(rows)
      this.storeTexts = texts
      this.all = { ...this.device, ...this.storeSettings }
    }
    return this.all
  }

  // The store was locked.
  forgetStore(): void {
    this.storeTexts = ''
    this.storeSettings = {}
    this.device = { ...this.device, llm: withoutModelKeys(this.device.llm) }
    this.all = this.device
  }

  // The store was opened or exchanged, or its password came or went.
  followStore(): void {
    const { llm } = this.device
    const known = readModelKeys(this.store)
    const isInPlace = this.store.key ? !hasModelKeys(llm) : !hasModelKeys(known)
    if (isInPlace && !hasModelKeys(known)) return
    this.saveDevice([['llm', { ...known, ...llm }]])
  }

  // What can be read at any time, also while the store can't.
  onDevice(): DeviceSettings {
    return this.device
  }

  // Replaces the given keys, each as a whole; `undefined` takes a key back to its
  // default. All or nothing, and durable on return.
  save(changes: Partial<AppSettings>): void {
    const parsed = parseChanges(changes)
    const forStore = parsed.filter(([key]) => isStoreKey(key))
    const forDevice = parsed.filter(([key]) => !isStoreKey(key))
    if (forStore.length === 0) {
      // Also while the store is locked.
      if (forDevice.length > 0) this.saveDevice(forDevice)
      return
    }
    this.store.write(() => {
      for (const [key, value] of forStore) {
        if (value === undefined) {
          this.store.run('DELETE FROM store_settings WHERE key = ?', key)
        } else {
          this.store.run(
            `INSERT INTO store_settings (key, value) VALUES (?, ?)
             ON CONFLICT (key) DO UPDATE SET value = excluded.value`,
            key,
            JSON.stringify(value),
          )
        }
      }
      // Last: when the file can't be written, the store takes its part back.
      if (forDevice.length > 0) this.saveDevice(forDevice)
    })
  }

  // Answers whether they are out of the file.
  private placeModelKeys(llm: LlmSettings): boolean {
    const { store } = this
    if (store.isLocked) {
      if (hasModelKeys(llm)) throw new UserError(STORE_LOCKED)
      return true
    }
    const { apiKey, keys } = llm
    storeModelKeys(store, store.key ? { apiKey, keys } : {})
    return store.key !== null
  }

  private saveDevice(changes: [string, unknown][]): void {
    const next: DeviceSettings = { ...this.device, ...Object.fromEntries(changes) }
    if (this.isFileDamaged) keepCopy(this.path)
    const isEncrypted = this.placeModelKeys(next.llm)
    const inFile = isEncrypted ? { ...next, llm: withoutModelKeys(next.llm) } : next
    // It can hold the assistant's key, hence for its owner only.
    replaceFile(this.path, `${JSON.stringify(inFile, null, 2)}\n`)
    this.isFileDamaged = false
    this.device = next
    this.all = { ...next, ...this.storeSettings }
  }
}

const fields = Object.entries(AppSettingsSchema.shape)

function parseChanges(changes: Partial<AppSettings>): [string, unknown][] {
  return fields
    .filter(([key]) => key in changes)
    .map(([key, schema]) => [key, schema.parse(changes[key as keyof AppSettings])])
}

function isStoreKey(key: string): key is StoreKey {
  return Object.hasOwn(storeSchemas, key)
}

function readRecord(text: string | null): { settings: DeviceSettings; badKeys: string[] } {
  const record = text === null ? {} : parseObject(text)
  const badKeys = record ? [] : ['file']
  const settings: Record<string, unknown> = {}
  for (const [key, schema] of fields) {
    if (isStoreKey(key)) continue
    const { value, isWhole } = parseLeniently(schema, record?.[key])
    if (!isWhole) badKeys.push(key)
    const known = value ?? schema.parse(key === 'llm' ? {} : undefined)
    if (known !== undefined) settings[key] = known
  }
  // Each field went through its own schema.
  return { settings: settings as DeviceSettings, badKeys }
}

function parseObject(text: string): Record<string, unknown> | null {
  try {
    // Some text editors put a byte order mark in front.
    const value: unknown = JSON.parse(text.replace(/^\uFEFF/, ''))
    return typeof value === 'object' && value !== null && !Array.isArray(value)
      ? (value as Record<string, unknown>)
      : null
  } catch {
    return null
  }
}

function readStoreSettings(rows: { key: StoreKey; value: string }[]): StoreSettings {
  const settings: Record<string, unknown> = {}
  for (const { key, value } of rows) {
    const read = parseLeniently(storeSchemas[key], JSON.parse(value)).value
    if (read !== undefined) settings[key] = read
  }
  return settings
}

// The copy is the old file itself under a second name where the disk can do
// that: it needs no space and can't be cut short.
function keepCopy(path: string): void {
  for (let number = 1; ; number++) {
    const copy = `${path}.bad-${number}`
    try {
      try {
        linkSync(path, copy)
      } catch (error) {
        if (['EEXIST', 'ENOENT'].includes((error as NodeJS.ErrnoException).code ?? '')) throw error
        copyFileSync(path, copy, constants.COPYFILE_EXCL)
        chmodSync(copy, 0o600)
      }
      return
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException
      if (code === 'ENOENT') return // it has gone: nothing to keep
      if (code !== 'EEXIST') throw error
    }
  }
}
