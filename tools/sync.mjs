// npm run sync -- [seed | first-last]: devices share a storage in which everything fails by
// chance, and in the end they have to be equal, without a lost text.
import { spawn } from 'node:child_process'
import { availableParallelism } from 'node:os'
import { checkNode, ensureBuilt, ensureInstalled, root } from './setup.mjs'

checkNode()
await ensureInstalled()
await ensureBuilt()

const [first, last = first] = (process.argv[2] ?? '1-1000').split('-').map(Number)
const count = last - first + 1
const atOnce = Math.min(availableParallelism(), count)
const share = Math.min(5, Math.ceil(count / atOnce))
let next = first

// A run takes some ten seconds of one core.
await Promise.all(
  Array.from({ length: atOnce }, async () => {
    while (next <= last) {
      const from = next
      next = Math.min(from + share, last + 1)
      await runSeeds(from, next - 1)
    }
  }),
)

async function runSeeds(from, to) {
  const files = ['history', 'steady-typing', 'small-changes', 'idle-device', 'same-word'].map(
    name => `tests/sync/${name}.test.ts`,
  )
  const child = spawn('npx', ['vitest', 'run', ...files], {
    cwd: root,
    env: { ...process.env, SYNC_SEEDS: `${from}-${to}` },
    shell: process.platform === 'win32',
  })
  let output = ''
  for (const stream of [child.stdout, child.stderr]) stream.on('data', text => (output += text))
  const status = await new Promise(resolve => child.once('close', resolve))
  console.log(status === 0 ? `Runs ${from} to ${to}: equal, nothing lost` : output)
  if (status !== 0) process.exitCode = 1
}
