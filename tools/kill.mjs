// npm run kill -- [rounds]: kills the program in the middle of its writes, hundreds of
// times, and looks what is left.
import { checkNode, ensureBuilt, ensureInstalled, run } from './setup.mjs'

checkNode()
await ensureInstalled()
await ensureBuilt()
await run('npx', ['vitest', 'run', 'tests/kill'], {
  env: { ...process.env, KILL_ROUNDS: process.argv[2] ?? '300' },
})
