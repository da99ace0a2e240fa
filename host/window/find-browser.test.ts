/*
 * Runs findBrowser against made-up systems: each row gives a platform, an environment and the
 * paths that count as programs, and names the path expected back. The real disk is never looked
 * at, and paths are joined by the rules of the row's platform, so the Windows row passes on Linux
 * too.
 */
import { expect, it } from 'vitest'
import { findBrowser } from './find-browser'

const chromeForMac = '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome'
const edge = 'C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe'

// The third row pins the order of the search: /usr/bin stands first in PATH, yet its
// chromium-browser loses to /snap/bin/chromium, because a name is tried in all folders before the
// next name.
it.each([
  {
    name: 'the one that the user names comes first',
    platform: 'linux',
    env: { ZELKORA_BROWSER: '/opt/mine', PATH: '/usr/bin' },
    programs: ['/usr/bin/chromium', '/opt/mine'],
    found: '/opt/mine',
  },
  {
    name: 'a named one that is not there is passed over',
    platform: 'linux',
    env: { ZELKORA_BROWSER: '/opt/gone', PATH: '/usr/local/bin:/usr/bin' },
    programs: ['/usr/bin/google-chrome'],
    found: '/usr/bin/google-chrome',
  },
  {
    name: 'a real Chromium goes before a hint to install one',
    platform: 'linux',
    env: { PATH: '/usr/bin:/snap/bin' },
    programs: ['/usr/bin/chromium-browser', '/snap/bin/chromium'],
    found: '/snap/bin/chromium',
  },
  {
    name: 'applications of macOS',
    platform: 'darwin',
    env: { PATH: '/usr/bin', HOME: '/Users/a' },
    programs: [chromeForMac],
    found: chromeForMac,
  },
  {
    name: 'Edge is there on every Windows',
    platform: 'win32',
    env: { PATH: 'C:\\Windows', 'PROGRAMFILES(X86)': 'C:\\Program Files (x86)' },
    programs: [edge],
    found: edge,
  },
  { name: 'none', platform: 'linux', env: { PATH: '' }, programs: [], found: null },
])('$name', ({ platform, env, programs, found }) => {
  const isProgram = (path: string) => (programs as string[]).includes(path)
  expect(findBrowser({ platform, env, isProgram })).toBe(found)
})
