// What every command needs before it can do its work. Only Node and npm are
// taken for granted, so nothing here may import an installed package.
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = join(dirname(fileURLToPath(import.meta.url)), '..')

export function checkNode() {
  const [major, minor] = process.versions.node.split('.').map(Number)
  if (major > 20 || (major === 20 && minor >= 19)) return
  console.error(`Zelkora needs Node.js 20.19 or newer; this is ${process.versions.node}.`)
  process.exit(1)
}

// The compiled SQLite module fits one version of Node's module interface, so that
// version belongs to the stamp beside the lock file.
export function ensureInstalled() {
  const lock = createHash('sha256').update(readFileSync(join(root, 'package-lock.json')))
  const wanted = `${process.versions.modules} ${lock.digest('hex')}`
  const stamp = join(root, 'node_modules/.zelkora-install')
  const installed = existsSync(stamp) ? readFileSync(stamp, 'utf8') : ''
  if (installed === wanted) return
  console.error('Installing what the program needs…')
  // Another list of packages leaves the compiled module as it is; compiling it anew
  // would take a minute.
  const isForThisNode = installed.startsWith(`${process.versions.modules} `)
  run(npm, [isForThisNode ? 'install' : 'ci', '--no-audit', '--no-fund', '--loglevel=error'])
  writeFileSync(stamp, wanted)
}

const sources = [
  'shared',
  'bridge',
  'renderer',
  'backend',
  'host',
  'tools/build.mjs',
  'vite.config.ts',
  'package-lock.json',
]

// Builds when a source is newer than the last build or was removed since. In a process
// of its own: building sets NODE_ENV, and tests would then get React's production half.
export function ensureBuilt() {
  const state = createHash('sha256')
  for (const name of sources) describe(join(root, name), state)
  const wanted = state.digest('hex')
  const stamp = join(root, 'dist/.built')
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return
  console.error('Building…')
  run('node', ['tools/build.mjs'])
  mkdirSync(join(root, 'dist'), { recursive: true })
  writeFileSync(stamp, wanted)
}

function describe(path, state) {
  const entry = statSync(path, { throwIfNoEntry: false })
  if (!entry) return
  if (entry.isDirectory()) {
    for (const name of readdirSync(path).sort()) {
      if (name !== 'node_modules') describe(join(path, name), state)
    }
  } else if (!/\.test\.tsx?$/.test(path)) state.update(`${path} ${entry.size} ${entry.mtimeMs}\n`)
}

const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm'

// Ends this program with the other's code when that failed.
export function run(command, args, options = {}) {
  const { status, error } = spawnSync(command, args, {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
    ...options,
  })
  if (error) console.error(`${command}: ${error.message}`)
  if (status !== 0) process.exit(status ?? 1)
}
