import { randomBytes } from 'node:crypto'
import type { LlmSettings } from '../../shared/settings/record'
import type { KeyStorePort } from '../ports'
import { unwrapKey, type WrappedKey, wrapKey } from '../storage/wrapped-key'

type ModelKeys = Pick<LlmSettings, 'apiKey' | 'keys'>

const NAME = 'settings'

// Seals the keys to language models in the settings' file, where the system has a place for the
// secret that opens them. What it doesn't give out now stays sealed for a later run.
export class KeySeal {
  private secret: Buffer | null = null
  private search: Promise<boolean> | null = null

  constructor(
    private readonly keyStore: KeyStorePort | undefined,
    // From the file.
    private unopened: WrappedKey | null,
  ) {}

  get hasBegun(): boolean {
    return this.search !== null
  }

  // Whether there is such a place. The desktop may take seconds to say so.
  find(): Promise<boolean> {
    this.search ??= this.findSecret().then(secret => {
      this.secret = secret
      return secret !== null
    })
    return this.search
  }

  // Once.
  open(): ModelKeys {
    if (!this.secret || !this.unopened) return {}
    const text = unwrapKey(this.unopened, this.secret)
    if (text) this.unopened = null
    // Nothing but `close` writes it.
    return text ? (JSON.parse(text.toString()) as ModelKeys) : {}
  }

  // Null: nothing is sealed, these keys least of all.
  close({ apiKey, keys }: ModelKeys): WrappedKey | null {
    if (!apiKey && !keys) return this.unopened
    this.unopened = null
    return this.secret && wrapKey(Buffer.from(JSON.stringify({ apiKey, keys })), this.secret)
  }

  private async findSecret(): Promise<Buffer | null> {
    const known = await this.keyStore?.read(NAME)
    if (known) return Buffer.from(known, 'base64')
    // There is one, which is not given out now: another one must not take its place.
    if (this.unopened) return null
    const secret = randomBytes(32)
    return (await this.keyStore?.write(NAME, secret.toString('base64'))) ? secret : null
  }
}
