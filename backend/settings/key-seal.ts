import { randomBytes } from 'node:crypto'
import type { LlmSettings } from '../../shared/settings/record'
import { unwrapKey, type WrappedKey, wrapKey } from '../keys/wrapped-key'
import type { KeyStorePort } from '../ports'

export type ModelKeys = Pick<LlmSettings, 'apiKey' | 'keys'>

const NAME = 'settings'

// Seals what gives access to other places and would lie in a plain file, where the system has a place
// for the secret that opens it: the keys to language models in the settings' file, and the password
// of the storage for sync. What it doesn't give out now stays sealed for a later run.
export class KeySeal {
  private secret: Buffer | null = null
  private search: Promise<boolean> | null = null
  // The desktop has answered.
  hasLooked = false

  constructor(
    private readonly keyStore: KeyStorePort | undefined,
    // From the file.
    private unopened: WrappedKey | null,
  ) {}

  get hasBegun(): boolean {
    return this.search !== null
  }

  // Whether there is such a place. The desktop may take seconds to say so. `isInUse`: something else
  // than the settings is sealed already.
  find(isInUse = false): Promise<boolean> {
    this.search ??= this.findSecret(isInUse).then(secret => {
      this.secret = secret
      this.hasLooked = true
      return secret !== null
    })
    return this.search
  }

  // Null: nothing can be sealed here, or not yet.
  seal(text: string): WrappedKey | null {
    return this.secret && wrapKey(Buffer.from(text), this.secret)
  }

  // Null: it was sealed elsewhere, or the system doesn't give out now what opens it.
  unseal(sealed: WrappedKey): string | null {
    return (this.secret && unwrapKey(sealed, this.secret)?.toString()) ?? null
  }

  // Opens the keys once.
  open(): ModelKeys {
    const text = this.unopened && this.unseal(this.unopened)
    if (text) this.unopened = null
    // Nothing but `close` writes it.
    return text ? (JSON.parse(text) as ModelKeys) : {}
  }

  // Null: nothing is sealed, these keys least of all.
  close({ apiKey, keys }: ModelKeys): WrappedKey | null {
    if (!apiKey && !keys) return this.unopened
    this.unopened = null
    return this.seal(JSON.stringify({ apiKey, keys }))
  }

  private async findSecret(isInUse: boolean): Promise<Buffer | null> {
    const known = await this.keyStore?.read(NAME)
    if (known) return Buffer.from(known, 'base64')
    // There is one, which is not given out now: another one must not take its place.
    if (this.unopened || isInUse) return null
    const secret = randomBytes(32)
    return (await this.keyStore?.write(NAME, secret.toString('base64'))) ? secret : null
  }
}
