// npm run check: types, lint and format, borders, tests.
import { checkNode, ensureInstalled, run } from './setup.mjs'

checkNode()
await ensureInstalled()
run('npx', ['tsc', '-b'])
run('npx', ['biome', 'check', '.'])
run('node', ['tools/borders.mjs'])
run('node', ['tools/test.mjs'])
