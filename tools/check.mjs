// npm run check: types, lint and format, borders, tests.
import { checkNode, ensureInstalled, run } from './setup.mjs'

checkNode()
await ensureInstalled()
await run('npx', ['tsc', '-b'])
await run('npx', ['biome', 'check', '.'])
await run('node', ['tools/borders.mjs'])
await run('node', ['tools/test.mjs'])
