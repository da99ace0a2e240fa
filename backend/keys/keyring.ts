import { hkdfSync, randomBytes } from 'node:crypto'
import type { Locale } from '../../shared/settings/record'
import { OWNER_WANTED } from '../../shared/wire/refusal'
import { mkdirSync } from '../disk/own-files'
import { CodedRefusal, UserError } from '../errors'
import type { Home } from '../home'
import type { KeyStorePort } from '../ports'
import { databaseId } from '../store/connect'
import { readKeys, type WrappedKeys, writeKeys } from './key-file'
import { forgetAddress, knownAddress, rememberAddress } from './known-address'
import { makePhrase, phraseText } from './phrases/phrase'
import type { KeyUse, Protection } from './protection'
import { addressOf, type Letter, openLetter, sealLetter } from './sealed-letter'
import { Tries } from './tries'
import {
  GUESS_COST,
  type SecretWrap,
  SecretWrapSchema,
  unwrapBySecret,
  unwrapKey,
  wrapBySecret,
  wrapKey,
} from './wrapped-key'

const KEY_BYTES = 32
const PHRASE_WORDS = 12

export interface NewKeys {
  key: Buffer
  wrapped: WrappedKeys
  phrase: string
}

// By a password or a phrase, also before they are anybody's here.
export async function isOpenedBy(keys: WrappedKeys, secret: string): Promise<boolean> {
  if (await unwrapBySecret(keys.password, secret)) return true
  for (const wrap of [keys.phrase, keys.newPhrase]) {
    if (wrap && (await unwrapBySecret(wrap, phraseText(secret)))) return true
  }
  return false
}

// Holds the key of the store while it is open, and knows who may open it.
export class Keyring implements Protection {
  private wrapped: WrappedKeys | null
  // Null: the store is locked, or has no password.
  private storeKey: Buffer | null = null
  private readonly tries = new Tries()
  private isOwnerConfirmed = false

  constructor(
    private readonly home: Home,
    private readonly keyStore?: KeyStorePort,
    private readonly guessCost = GUESS_COST,
  ) {
    this.wrapped = readKeys(home)
  }

  isProtected(): boolean {
    return this.wrapped !== null
  }

  get hasPhrase(): boolean {
    return this.isPhraseSaved || Boolean(this.wrapped?.newPhrase)
  }

  // Its user has said that he wrote it down.
  get isPhraseSaved(): boolean {
    return Boolean(this.wrapped?.phrase)
  }

  key(use: KeyUse): Buffer | null {
    return this.storeKey && keyFor(this.storeKey, use)
  }

  async checkPassword(password: string): Promise<boolean> {
    return (await this.keyBehindPassword(password)) !== null
  }

  async confirmOwner(password: string): Promise<boolean> {
    this.isOwnerConfirmed = await this.checkPassword(password)
    return this.isOwnerConfirmed
  }

  // Each password is good for one thing.
  requireOwner(): void {
    if (this.isProtected() && !this.isOwnerConfirmed) throw new CodedRefusal(OWNER_WANTED)
    this.isOwnerConfirmed = false
  }

  lockKeyForOthers(): SecretWrap | null {
    return this.wrapped?.pageLocks ?? null
  }

  async openLockKey(wrapped: unknown, password: string): Promise<Buffer | null> {
    const wrap = SecretWrapSchema.safeParse(wrapped)
    return wrap.success ? this.tries.next(() => unwrapBySecret(wrap.data, password)) : null
  }

  // Each answers whether the key is here now.
  async openByPassword(password: string): Promise<boolean> {
    return this.take(await this.keyBehindPassword(password))
  }

  async openByDevice(): Promise<boolean> {
    const { keyStore, wrapped } = this
    if (!wrapped?.device || !keyStore) return false
    const secret = await keyStore.read(wrapped.database)
    return this.take(secret ? unwrapKey(wrapped.device, Buffer.from(secret, 'base64')) : null)
  }

  // Until somebody gives the password: who finds the window locked could start the program again.
  async distrustDevice(): Promise<void> {
    if (this.wrapped?.device) await this.keyStore?.remove(this.wrapped.database)
  }

  async trustDeviceAgain(): Promise<void> {
    const { keyStore, storeKey, wrapped } = this
    if (!wrapped?.device || !keyStore || !storeKey) return
    const secret = randomBytes(KEY_BYTES)
    const device = wrapKey(storeKey, secret)
    const isKept = await keyStore.write(wrapped.database, secret.toString('base64'))
    if (isKept && storeKey === this.storeKey) this.rewrap({ device })
  }

  // From now on only the new password opens it, beside the phrase.
  async openByPhrase(phrase: string, newPassword: string): Promise<boolean> {
    const words = phraseText(phrase)
    // Evidently the latest one was written down, if it is that.
    let confirmed: Partial<WrappedKeys> = {}
    const key = await this.tries.next(async () => {
      const { phrase: former, newPhrase } = this.wrapped ?? {}
      const found = newPhrase ? await unwrapBySecret(newPhrase, words) : null
      if (found) confirmed = { phrase: newPhrase, newPhrase: undefined }
      return found ?? (former ? unwrapBySecret(former, words) : null)
    })
    if (key) this.rewrap({ ...confirmed, ...(await this.wrapByPassword(key, newPassword)) })
    return this.take(key)
  }

  // False: that is not the present password.
  async changePassword(current: string, next: string): Promise<boolean> {
    const key = await this.keyBehindPassword(current)
    if (key) this.rewrap(await this.wrapByPassword(key, next))
    return key !== null
  }

  // Whoever finds the store open must not get a key of his own. Null: that is not the password.
  async makePhrase(password: string, locale: Locale): Promise<string | null> {
    const key = await this.keyBehindPassword(password)
    if (!key) return null
    const phrase = makePhrase(PHRASE_WORDS, locale)
    this.rewrap({ newPhrase: await this.wrap(key, phraseText(phrase)) })
    return phrase
  }

  // The new phrase is written down: the former one opens nothing any more.
  confirmPhrase(): void {
    const { newPhrase } = this.wrapped ?? {}
    if (newPhrase) this.rewrap({ phrase: newPhrase, newPhrase: undefined })
  }

  sealLetter(text: string): Letter {
    const { address } = this.wrapped ?? {}
    // Somebody else would read what is sealed for another one. Then it stays in the window.
    if (!address || knownAddress(this.home) !== address) throw new UserError('storage.locked')
    return sealLetter(text, address)
  }

  // Null: it is for another store.
  openLetter(letter: Letter): string | null {
    const key = this.key('letters')
    return key && openLetter(letter, key)
  }

  async makeKeys(password: string, trustsDevice: boolean, locale: Locale): Promise<NewKeys> {
    const key = randomBytes(KEY_BYTES)
    const phrase = makePhrase(PHRASE_WORDS, locale)
    const database = databaseId(keyFor(key, 'database'))
    const wrapped: WrappedKeys = {
      database,
      ...(await this.wrapByPassword(key, password)),
      phrase: null,
      newPhrase: await this.wrap(key, phraseText(phrase)),
      device: null,
    }
    if (trustsDevice && this.keyStore) {
      const secret = randomBytes(KEY_BYTES)
      if (await this.keyStore.write(database, secret.toString('base64'))) {
        wrapped.device = wrapKey(key, secret)
      }
    }
    return { key, wrapped, phrase }
  }

  // Before its password goes: from then on a database without one is right.
  expectNone(): void {
    forgetAddress(this.home)
  }

  // Before the database changes: whichever is there then can be opened.
  announce(next: WrappedKeys): void {
    writeKeys(this.home, [this.wrapped, next])
  }

  // After it. Without a key the store is locked.
  enter(next: WrappedKeys | null, key: Buffer | null): void {
    const former = this.wrapped
    this.forget()
    this.wrapped = next
    this.storeKey = key
    try {
      writeKeys(this.home, [next])
      if (next) rememberAddress(this.home, key && addressOf(keyFor(key, 'letters')))
    } catch {
      // The step is done. What is too much in the file opens nothing that is there.
    }
    if (former?.device) void this.keyStore?.remove(former.database)
  }

  // Their file was deleted, and the database is about to be written anew.
  writeAgain(): void {
    if (!this.wrapped) return
    mkdirSync(this.home.root, { recursive: true, mode: 0o700 })
    writeKeys(this.home, [this.wrapped])
  }

  // For a backup, which nobody but its owner opens: what this device may do stays here.
  forBackup(): WrappedKeys | null {
    return this.wrapped && { ...this.wrapped, device: null }
  }

  get isRestored(): boolean {
    return Boolean(this.wrapped?.isRestored)
  }

  confirmRestored(): void {
    this.rewrap({ isRestored: false })
  }

  forget(): void {
    this.isOwnerConfirmed = false
    this.storeKey?.fill(0)
    this.storeKey = null
  }

  private take(key: Buffer | null): boolean {
    // An open store stays open, whatever was typed.
    if (key) {
      this.storeKey ??= key
      this.checkAddress(key)
    }
    return key !== null
  }

  // Anybody can write another one beside the store.
  private checkAddress(key: Buffer): void {
    const address = addressOf(keyFor(key, 'letters'))
    try {
      if (this.wrapped?.address !== address) this.rewrap({ address })
      rememberAddress(this.home, address)
    } catch {
      // On a full disk the store opens all the same.
    }
  }

  private keyBehindPassword(password: string): Promise<Buffer | null> {
    return this.tries.next(async () => {
      const wrap = this.wrapped?.password
      return wrap ? unwrapBySecret(wrap, password) : null
    })
  }

  private async wrapByPassword(
    key: Buffer,
    password: string,
  ): Promise<Pick<WrappedKeys, 'password' | 'pageLocks' | 'address'>> {
    const wraps = [key, keyFor(key, 'page locks')].map(each => this.wrap(each, password))
    const [whole, pageLocks] = (await Promise.all(wraps)) as [SecretWrap, SecretWrap]
    return { password: whole, pageLocks, address: addressOf(keyFor(key, 'letters')) }
  }

  private wrap(key: Buffer, secret: string): Promise<SecretWrap> {
    return wrapBySecret(key, secret, this.guessCost)
  }

  private rewrap(change: Partial<WrappedKeys>): void {
    if (!this.wrapped) throw new Error('The store has no password')
    const next = { ...this.wrapped, ...change }
    writeKeys(this.home, [next])
    this.wrapped = next
  }
}

export function keyFor(storeKey: Buffer, use: KeyUse): Buffer {
  return Buffer.from(hkdfSync('sha256', storeKey, '', `zelkora ${use}`, KEY_BYTES))
}
