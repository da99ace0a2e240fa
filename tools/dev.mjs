// npm run dev: the program with its pages rebuilt and reloaded on every change.
// A change of the backend or the host starts the whole program anew.
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { checkNode, ensureInstalled, forgetBuild, requireUnused, root } from './setup.mjs'

checkNode()
await ensureInstalled()
// From here on it builds under its own program.
await requireUnused()
forgetBuild()
const { buildAll } = await import('./build.mjs')

let program = null
let started = false

function start() {
  program = spawn(
    process.execPath,
    ['--enable-source-maps', join(root, 'dist/host/main.js'), ...process.argv.slice(2)],
    {
      stdio: ['inherit', 'inherit', 'inherit', 'ipc'],
      env: { ...process.env, ZELKORA_DEV: '1' },
    },
  )
  const own = program
  // Closing the window ends the work; ending for a restart doesn't.
  program.on('exit', code => {
    if (program === own) process.exit(code ?? 0)
  })
}

function restart() {
  const old = program
  program = null
  old.once('exit', start)
  old.kill('SIGTERM')
}

// The program saves first, and its end is this one's.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
  process.on(signal, () => (program ? program.kill(signal) : process.exit()))
}

await buildAll({
  development: true,
  watch: true,
  onBuilt: part => {
    if (!started || !program) return
    if (part === 'host') restart()
    else program.send?.('reload')
  },
})
started = true
start()
