// What every command needs before it can do its work. Only Node and npm are
// taken for granted, so nothing here may import an installed package.
import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { enter } from '../host/in-use.js'
import { othersIn } from './others-in.mjs'

export const root = join(dirname(fileURLToPath(import.meta.url)), '..')

export function checkNode() {
  const [major, minor] = process.versions.node.split('.').map(Number)
  if (major > 20 || (major === 20 && minor >= 19)) return
  console.error(`Zelkora needs Node.js 20.19 or newer; this is ${process.versions.node}.`)
  process.exit(1)
}

export async function ensureInstalled() {
  await ensure([installation], requireUnused)
}

export async function ensureBuilt() {
  await ensure([build], requireUnused)
}

// A program that runs needs what it was started from until it ends: its window would lose its pages.
// Somebody may have his own notes there.
export async function requireUnused() {
  const running = await othersIn(places, 'program')
  if (running.length === 0) return true
  console.error(
    `Zelkora runs from this folder (process ${running}). Close it first, then try again.`,
  )
  process.exit(1)
}

// For whoever starts the program: he gets the one that runs.
export async function ensureReady() {
  await ensure([installation, build], async () => {
    const running = await othersIn(places, 'program')
    if (running.length === 0) return true
    console.error(
      `Обновление подождёт: Zelkora открыта (процесс ${running}). Закройте её и запустите снова.\n` +
        `The update waits: Zelkora is running (process ${running}). Close it and start it again.`,
    )
    return false
  })
}

// The program enters there too (host/main.ts).
const places = join(root, 'dist/in-use')

// One process at a time: two that install at once would install into each other.
async function ensure(steps, mayBegin) {
  const isDone = () => steps.every(step => step.isDone())
  if (isDone()) return
  for (let isTold = false; ; ) {
    // Whoever enters first and then finds nobody is alone: all others come later, and find him.
    const leave = await enter(places, 'setup')
    try {
      const others = await othersIn(places, 'setup')
      if (others.length === 0) {
        if (isDone() || !(await mayBegin())) return
        for (const step of steps) if (!step.isDone()) await step.run()
        return
      }
      if (!isTold) console.error(`Waiting for process ${others}, which installs or builds…`)
      isTold = true
    } finally {
      leave()
    }
    await sleep(100 + Math.random() * 400)
  }
}

// The compiled SQLite module fits one version of Node's module interface, so that
// version belongs to the stamp beside the lock file.
const installation = {
  stamp: join(root, 'node_modules/.zelkora-install'),
  wanted() {
    const lock = createHash('sha256').update(readFileSync(join(root, 'package-lock.json')))
    return `${process.versions.modules} ${lock.digest('hex')}`
  },
  isDone() {
    return readStamp(this.stamp) === this.wanted()
  },
  async run() {
    console.error('Installing what the program needs…')
    // Another list of packages leaves the compiled module as it is; compiling it anew
    // would take a minute.
    const isForThisNode = readStamp(this.stamp).startsWith(`${process.versions.modules} `)
    await run(npm, [
      isForThisNode ? 'install' : 'ci',
      '--no-audit',
      '--no-fund',
      '--loglevel=error',
    ])
    writeFileSync(this.stamp, this.wanted())
  },
}

function readStamp(path) {
  return existsSync(path) ? readFileSync(path, 'utf8') : ''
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

// When a source is newer than the last build or was removed since. In a process of its own:
// building sets NODE_ENV, and tests would then get React's production half.
const build = {
  stamp: join(root, 'dist/.built'),
  wanted() {
    const state = createHash('sha256')
    for (const name of sources) describe(join(root, name), state)
    return state.digest('hex')
  },
  isDone() {
    return readStamp(this.stamp) === this.wanted()
  },
  async run() {
    console.error('Building…')
    // Of what was there when it began.
    const wanted = this.wanted()
    await run('node', ['tools/build.mjs'])
    mkdirSync(join(root, 'dist'), { recursive: true })
    writeFileSync(this.stamp, wanted)
  },
}

export const isBuilt = () => build.isDone()

// Whoever builds in another way: the next start builds anew.
export function forgetBuild() {
  rmSync(build.stamp, { force: true })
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

// Ends this program with the other's code when that failed. Meanwhile it answers those who ask who is
// at work here: the system does that for some minutes only.
export async function run(command, args, options = {}) {
  const child = spawn(command, args, {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
    ...options,
  })
  const [status] = await once(child, 'exit').catch(error => {
    console.error(`${command}: ${error.message}`)
    return [1]
  })
  if (status !== 0) process.exit(status ?? 1)
}
