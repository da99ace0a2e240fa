/*
 * Makes profiles in a real temporary folder and looks at what a later one has from an earlier one:
 * the window's place and nothing that was written into the old folder. It also covers where a
 * profile lies, in memory if a folder can be made there and otherwise on the disk. Each test opens
 * a home in its own folder, and calls makeProfile more than once with the same paths, since the
 * effect shows in what the next call finds and removes.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { openHome } from '../../backend/home'
import { makeProfile, removeProfiles } from './profile'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zelkora-profile-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

const wishes = { isDark: false, zoom: 1, spelling: { languages: ['ru'], ownWords: ['дедлайн'] } }
const onScreen = {
  work_area_left: 0,
  work_area_top: 0,
  work_area_right: 1600,
  work_area_bottom: 900,
}
/**
 * These are edges, not sizes: the window is 1500 - 300 = 1200 wide and 850 - 200 = 650 high.
 */
const place = { left: 300, top: 200, right: 1500, bottom: 850, maximized: true, ...onScreen }

// One field of the wrong kind spoils the whole place, so in the second case nothing of it may
// arrive, not even the good edges.
it.each([
  ['the place of the window', place, place],
  ['no place that is none', { ...place, left: '<script>' }, undefined],
])('begins anew with each run, and takes over %s', async (_name, kept, taken) => {
  const { machine } = openHome(folder)
  const { profile: former, isPlaced } = await makeProfile(machine, wishes)
  expect(isPlaced).toBe(false)
  const preferences = (profile: string) => join(profile, 'Default/Preferences')
  // What somebody else could write there.
  writeFileSync(preferences(former), JSON.stringify({ extensions: { planted: {} } }))
  mkdirSync(dirname(machine.window), { recursive: true })
  writeFileSync(machine.window, JSON.stringify(kept))
  mkdirSync(join(former, 'Default/Service Worker'))

  const { profile } = await makeProfile(machine, wishes)
  // The former run's folder must be gone by now, not just unused.
  expect(readdirSync(dirname(profile))).toHaveLength(1)
  // The list is exact, so the Service Worker folder made above would show here if it were carried
  // over.
  expect(readdirSync(join(profile, 'Default')).sort()).toEqual([
    'Custom Dictionary.txt',
    'Preferences',
    'Sessions',
    'Sessions_Encrypted',
  ])
  const found = JSON.parse(readFileSync(preferences(profile), 'utf8'))
  expect(found).toMatchObject({ spellcheck: { dictionaries: ['ru'] } })
  expect(found).not.toHaveProperty('extensions')
  expect(found.browser?.app_window_placement['zelkora.localhost_/']).toEqual(taken)
  removeProfiles(machine)
  // The parent folder stays and is only emptied.
  expect(readdirSync(dirname(profile))).toEqual([])
})

it('lies in memory while the session has room there, and leaves nothing on the disk', async () => {
  const machine = { ...openHome(folder).machine, profileInMemory: join(folder, 'session/browser') }
  const { profile: onDisk } = await makeProfile({ ...machine, profileInMemory: null }, wishes)
  const { profile } = await makeProfile(machine, wishes)
  expect(dirname(profile)).toBe(machine.profileInMemory)
  // Going over to memory also clears away what an earlier run left on the disk.
  expect(existsSync(onDisk)).toBe(false)

  // A file in the place of the folder: nothing can be made there.
  rmSync(join(folder, 'session'), { recursive: true })
  writeFileSync(join(folder, 'session'), '')
  const { profile: next } = await makeProfile(machine, wishes)
  // The failure in memory isn't passed on: the profile goes to the disk instead.
  expect(dirname(next)).toBe(machine.profile)
})
