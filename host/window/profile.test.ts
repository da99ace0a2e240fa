import { mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { hostname, tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { prepareProfile } from './profile'

let profile: string
beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'zelkora-profile-'))
})
afterEach(() => rmSync(profile, { recursive: true }))

it('switches the offers off, sets the languages and leaves all other preferences', () => {
  expect(prepareProfile(profile, { languages: ['ru', 'en-US'], ownWords: [] })).toBe(true)
  const file = join(profile, 'Default/Preferences')
  writeFileSync(file, '{"translate":{"enabled":true,"recent":["de"]},"zoom":2}')
  expect(prepareProfile(profile, { languages: ['de'], ownWords: ['Zelkora', 'дедлайн'] })).toBe(
    false,
  )
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({
    translate: { enabled: false, recent: ['de'] },
    credentials_enable_service: false,
    spellcheck: { dictionaries: ['de'] },
    zoom: 2,
  })
})

it.skipIf(process.platform === 'win32').each([
  ['removes a lock left under a former name of the machine', 'former-name-1234', false],
  ['leaves the lock of this machine to the browser', `${hostname()}-1234`, true],
])('%s', (_name, owner, isKept) => {
  symlinkSync(owner, join(profile, 'SingletonLock'))
  prepareProfile(profile, { languages: [], ownWords: [] })
  expect(readdirSync(profile).includes('SingletonLock')).toBe(isKept)
})
