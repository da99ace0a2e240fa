import { chmodSync, mkdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs'
import { hostname } from 'node:os'
import { join } from 'node:path'
import type { BrowserSpelling } from '../../backend/spellcheck/spelling'

// Makes the browser's profile fit for the window. It is kept: the pages' local storage,
// the place of the window and its zoom live there. True when it is new.
export function prepareProfile(profile: string, { languages, ownWords }: BrowserSpelling): boolean {
  const folder = join(profile, 'Default')
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  chmodSync(profile, 0o700)
  removeForeignLock(profile)
  // There the browser would write down what stands in fields. A file in the place of the folder
  // keeps it from that.
  rmSync(join(folder, 'Sessions'), { recursive: true, force: true })
  writeFileSync(join(folder, 'Sessions'), '')

  const file = join(folder, 'Preferences')
  const before = readPreferences(file)
  const after = JSON.stringify(
    merged(before, { ...preferences, spellcheck: { dictionaries: languages } }),
  )
  if (after !== JSON.stringify(before)) writeFileSync(file, after, { mode: 0o600 })
  writeFileSync(join(folder, 'Custom Dictionary.txt'), [...ownWords, ''].join('\n'))
  return Object.keys(before).length === 0
}

// The browser's offers have no place in this program: to translate a page, to keep a
// password, to fill in addresses and what was once typed into a field.
const preferences = {
  translate: { enabled: false },
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
}

type Preferences = Record<string, unknown>

function readPreferences(file: string): Preferences {
  try {
    const found: unknown = JSON.parse(readFileSync(file, 'utf8'))
    return isObject(found) ? found : {}
  } catch {
    // None yet, or damaged: the browser would start anew as well.
    return {}
  }
}

function merged(before: Preferences, wanted: Preferences): Preferences {
  const result = { ...before }
  for (const [name, value] of Object.entries(wanted)) {
    const old = before[name]
    result[name] = isObject(value) ? merged(isObject(old) ? old : {}, value) : value
  }
  return result
}

function isObject(value: unknown): value is Preferences {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

// After a crash the browser's lock stays behind, with the machine's name in it. Under
// another name, which a notebook gets from each network, the browser takes it for a
// second machine and refuses to start. Only one process works on a home folder, so no
// such machine is there.
function removeForeignLock(profile: string): void {
  const lock = join(profile, 'SingletonLock')
  try {
    if (!readlinkSync(lock).startsWith(`${hostname()}-`)) rmSync(lock)
  } catch {
    // There is none, as usual.
  }
}
