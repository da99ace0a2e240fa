import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { root } from './setup.mjs'

// The browser that the tests drive, found as the built program finds it. On a Debian
// machine run by root it is installed when there is none.
export async function ensureBrowser() {
  const { findBrowser } = await import(pathToFileURL(join(root, 'dist/host/find-browser.js')).href)
  const found = findBrowser()
  if (found) return found
  if (process.getuid?.() === 0 && existsSync('/etc/debian_version')) {
    console.error('Installing the package chromium…')
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    const steps = [
      ['update', '-q'],
      ['install', '-q', '-y', '--no-install-recommends', 'chromium'],
    ]
    for (const args of steps) spawnSync('apt-get', args, { env, stdio: ['ignore', 2, 2] })
    const installed = findBrowser()
    if (installed) return installed
  }
  console.error(
    'The tests need Chromium, Chrome or Edge: install one, or name it in ZELKORA_BROWSER.',
  )
  process.exit(1)
}
