import { constants } from 'node:fs'
import { z } from 'zod'
import { modelServer } from '../../shared/assistant/providers'
import { KanbanSettingsSchema } from '../../shared/board/columns'
import { PrioritySettingsSchema } from '../../shared/board/priorities'
import {
  KanbanProjectKeySchema,
  KanbanSelectedListSchema,
  KanbanSpaceKeySchema,
} from '../../shared/projects/spaces'
import { type AppSettings, AppSettingsSchema, type LlmSettings } from '../../shared/settings/record'
import type { Log } from '../basis'
import {
  chmodSync,
  copyFileSync,
  existsSync,
  ForeignFile,
  linkSync,
  readFileSync,
  rmSync,
} from '../disk/own-files'
import { replaceFile } from '../disk/replace-file'
import { UserError } from '../errors'
import type { Home } from '../home'
import { type WrappedKey, WrappedKeySchema } from '../keys/wrapped-key'
import type { KeyStorePort } from '../ports'
import type { StoreFollower } from '../store/follower'
import type { Store } from '../store/store'
import { keepBackupSettings, readBackupSettings } from './backup-settings'
import { KeySeal, type ModelKeys } from './key-seal'
import { parseLeniently } from './lenient'
import { withKeyOfServer } from './model-server'
import {
  type PrivateSettings,
  privateOf,
  privateOfModel,
  readPrivate,
  storePrivate,
  withPrivate,
} from './private-settings'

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

// The columns and priorities that items refer to.
export const BoardSettingsSchema = z
  .object(storeSchemas)
  .omit({ kanbanModelVersion: true })
  .partial()
export type BoardSettings = z.infer<typeof BoardSettingsSchema>
type StoreSettings = Pick<AppSettings, StoreKey>
export type DeviceSettings = Omit<AppSettings, StoreKey>

// Reads settings.json. A file with faults is used as far as it goes, and a copy
// of it is kept before it is first written over.
export function openSettings(
  home: Home,
  store: Store,
  log: Log,
  keyStore?: KeyStorePort,
): Settings {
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
  const seal = new KeySeal(keyStore, read.sealedKeys)
  const backup = readBackupSettings(home) ?? read.settings.backup
  try {
    keepBackupSettings(home, backup)
  } catch (error) {
    log.error('backup settings', error)
  }
  return new Settings(home, store, { ...read.settings, backup }, isDamaged, seal)
}

export class Settings implements StoreFollower {
  private storeTexts = ''
  private storeSettings: StoreSettings = {}
  private all: AppSettings
  // What an encrypted store keeps of them is not here yet.
  private isPartial = true
  // In the file, for whoever can read that.
  private areKeysOpen: boolean

  constructor(
    private readonly home: Home,
    private readonly store: Store,
    private device: DeviceSettings,
    private isFileDamaged: boolean,
    readonly keySeal: KeySeal,
  ) {
    this.all = device
    this.areKeysOpen = hasModelKeys(device)
  }

  // The whole record with every default filled in, as far as it can be read. It is shared: never
  // change it.
  get(): AppSettings {
    if (this.store.isLocked) return this.device
    // The texts are compared each time: a transaction that was rolled back or
    // another device may have changed them.
    const rows = storedRows(this.store)
    const texts = rows.map(row => `${row.key}${row.value}`).join('\n')
    if (texts !== this.storeTexts) {
      this.storeSettings = readStoreSettings(rows)
      this.storeTexts = texts
      this.all = { ...this.device, ...this.storeSettings }
    }
    return this.all
  }

  storeOpened(): void {
    this.followStore()
  }

  storeRecoded(): void {
    this.followStore()
  }

  storeReplaced(): void {
    this.followStore()
  }

  storeLocked(): void {
    this.storeTexts = ''
    this.storeSettings = {}
    this.device = withPrivate(this.device, {})
    this.all = this.device
    this.isPartial = true
  }

  // What is private moves to where it is safe now.
  private followStore(): void {
    const { device, store } = this
    const own = privateOf(device)
    const known = readPrivate(store)
    // What lies in the file beside a store with a password is a leftover, or somebody else's. Only when
    // the password has just come, the store hasn't got it yet.
    const isTold = this.isPartial && store.key !== null && known !== null
    const next = withPrivate(
      device,
      isTold ? withOlder(known, device) : this.isPartial ? { ...known, ...own } : own,
    )
    const isForeign = this.isPartial ? !isEmpty(own) || known === null : !isEqual(own, known)
    this.isPartial = false
    if (store.key ? isForeign : known !== null) {
      this.keep(next)
      // Copies of the file hold the same secrets.
      if (store.key) removeCopies(this.home.settings)
    } else this.adopt(next)
  }

  // Has the system's place for secrets cover the keys to language models, and answers whether there
  // is one.
  async sealKeys(): Promise<boolean> {
    const canSeal = await this.keySeal.find()
    const { device, store } = this
    if (!canSeal || store.isLocked || store.key) return canSeal
    const found = this.keySeal.open()
    if (!isEmpty(found)) this.adopt({ ...device, llm: withKeyOfServer(device.llm, found) })
    if (this.areKeysOpen) this.writeFile(this.device)
    return true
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
      for (const [key, value] of forStore) writeStored(this.store, key, value)
      // Last: when the file can't be written, the store takes its part back.
      if (forDevice.length > 0) this.saveDevice(forDevice)
    })
  }

  // When somebody has deleted the file.
  writeAgain(): void {
    this.writeFile(this.store.key ? withPrivate(this.device, {}) : this.device)
  }

  private saveDevice(changes: [string, unknown][]): void {
    this.keep({ ...this.device, ...Object.fromEntries(changes) })
  }

  // What moves between the store and the file is in its new place before it leaves the old one.
  private keep(next: DeviceSettings): void {
    const { store } = this
    const own = privateOf(next)
    if (store.isLocked) {
      if (!isEqual(own, privateOf(this.device))) throw new UserError('storage.locked')
      this.writeFile(next)
    } else if (store.key) {
      storePrivate(store, own)
      this.writeFile(withPrivate(next, {}))
    } else {
      this.writeFile(next)
      storePrivate(store, null)
    }
    this.adopt(next)
  }

  private adopt(next: DeviceSettings): void {
    this.device = next
    this.all = { ...next, ...this.storeSettings }
  }

  private writeFile(settings: DeviceSettings): void {
    const { home } = this
    keepBackupSettings(home, settings.backup)
    if (this.isFileDamaged) keepCopy(home.settings)
    const sealedKeys = this.keySeal.close(boundKeys(settings.llm))
    const { apiKey: _, keys: __, ...llm } = settings.llm
    const content = sealedKeys ? { ...settings, llm, sealedKeys } : settings
    // It can hold the assistant's key, hence for its owner only.
    replaceFile(home.settings, `${JSON.stringify(content, null, 2)}\n`)
    this.isFileDamaged = false
    this.areKeysOpen = !sealedKeys && hasModelKeys(settings)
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

function readRecord(text: string | null): {
  settings: DeviceSettings
  sealedKeys: WrappedKey | null
  badKeys: string[]
} {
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
  const sealedKeys = WrappedKeySchema.safeParse(record?.sealedKeys).data ?? null
  return { settings: settings as DeviceSettings, sealedKeys, badKeys }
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

interface StoredRow {
  key: StoreKey
  value: string
}

function storedRows(store: Store): StoredRow[] {
  return store.all<StoredRow>(
    `SELECT key, value FROM store_settings WHERE key IN (${storeKeys.map(() => '?').join()})`,
    ...storeKeys,
  )
}

function writeStored(store: Store, key: string, value: unknown): void {
  if (value === undefined) {
    store.run('DELETE FROM store_settings WHERE key = ?', key)
    return
  }
  store.run(
    `INSERT INTO store_settings (key, value) VALUES (?, ?)
     ON CONFLICT (key) DO UPDATE SET value = excluded.value`,
    key,
    JSON.stringify(value),
  )
}

// Of a store that isn't the program's present one.
export function boardSettingsOf(store: Store): BoardSettings {
  return readStoreSettings(storedRows(store))
}

// Inside a write.
export function writeBoardSettings(store: Store, settings: BoardSettings): void {
  for (const [key, value] of Object.entries(settings)) writeStored(store, key, value)
}

function readStoreSettings(rows: readonly StoredRow[]): StoreSettings {
  const settings: Record<string, unknown> = {}
  for (const { key, value } of rows) {
    const read = parseLeniently(storeSchemas[key], JSON.parse(value)).value
    if (read !== undefined) settings[key] = read
  }
  return settings
}

// Older versions left these in the file also beside a store with a password. That the server is still
// the same one the key in use tells.
function withOlder(known: PrivateSettings, { llm, storage }: DeviceSettings): PrivateSettings {
  const { apiKey, keys = {} } = known
  const isOlder = !known.modelServer && apiKey && keys[modelServer(llm)] === apiKey
  return { ...storage, ...(isOlder && privateOfModel(llm)), ...known }
}

// A key that was written into the file by hand names no server.
function boundKeys(llm: LlmSettings): ModelKeys {
  const { apiKey, keys } = llm
  return apiKey && !keys ? { apiKey, keys: { [modelServer(llm)]: apiKey } } : { apiKey, keys }
}

const hasModelKeys = ({ llm }: DeviceSettings) => Boolean(llm.apiKey || llm.keys)
const isEmpty = (settings: object) => Object.keys(settings).length === 0
const isEqual = (one: object, other: object | null) => JSON.stringify(one) === JSON.stringify(other)

function removeCopies(path: string): void {
  for (let number = 1; existsSync(`${path}.bad-${number}`); number++) {
    rmSync(`${path}.bad-${number}`)
  }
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
      // The file has gone, or was never ours: nothing to keep.
      if (code === 'ENOENT' || error instanceof ForeignFile) return
      if (code !== 'EEXIST') throw error
    }
  }
}
