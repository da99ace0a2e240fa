import { setTimeout as sleep } from 'node:timers/promises'
import type { KeyStorePort } from '../../backend/ports'

const SERVICE = 'Zelkora'
// A desktop may ask its user first, or have a service that hangs.
const PATIENCE_MS = 3000

// Compiled for each system, so it can be missing. It is loaded when it is first asked.
const LIBRARY: string = '@napi-rs/keyring'

interface Library {
  AsyncEntry: new (service: string, name: string) => Entry
}

interface Entry {
  getPassword(): Promise<string | null>
  setPassword(secret: string): Promise<void>
  deletePassword(): Promise<boolean>
}

// The keychain of the desktop. A machine without one refuses every request, which is an answer
// like any other.
export const keyStore: KeyStorePort = {
  read: async name => (await ask(name, entry => entry.getPassword())) ?? null,
  write: async (name, secret) =>
    (await ask(name, async entry => {
      await entry.setPassword(secret)
      return (await entry.getPassword()) === secret
    })) ?? false,
  async remove(name) {
    await ask(name, entry => entry.deletePassword())
  },
}

// Undefined: it was refused.
async function ask<T>(name: string, request: (entry: Entry) => Promise<T>): Promise<T | undefined> {
  try {
    const { AsyncEntry } = (await import(LIBRARY)) as Library
    const silence = sleep(PATIENCE_MS, undefined, { ref: false })
    return await Promise.race([request(new AsyncEntry(SERVICE, name)), silence])
  } catch {
    return undefined
  }
}
