// npm run sync -- [seed | first-last]: devices share a storage in which everything fails by
// chance, and in the end they have to be equal, without a lost text.
import { checkNode, ensureInstalled, run } from './setup.mjs'

checkNode()
ensureInstalled()
run('npx', ['vitest', 'run', 'tests/sync/history.test.ts'], {
  env: { ...process.env, SYNC_SEEDS: process.argv[2] ?? '1-1000' },
})
