// npm run typing -- [seed | first-last]: types into the real window while everything around
// it fails, and looks what is left.
import { ensureBrowser } from './browser.mjs'
import { checkNode, ensureBuilt, ensureInstalled, run } from './setup.mjs'

checkNode()
await ensureInstalled()
await ensureBuilt()
const env = {
  ...process.env,
  TYPING_SEEDS: process.argv[2] ?? '1-100',
  ZELKORA_BROWSER: await ensureBrowser(),
}
const texts = [
  'renderer/workspace/save/typing.test.ts',
  'renderer/page-editor/tables/table-walk.test.ts',
  'renderer/page-editor/history/written-by-two.test.ts',
]
await run('npx', ['vitest', 'run', ...texts], { env })
const walks = [
  'typing',
  'walking',
  'pressing',
  'selecting-walk',
  'day-walk',
  'table-walk',
  'drawing-walk',
  'two-windows',
  'shared-lists',
].map(name => `${name}.journey`)
await run('npx', ['playwright', 'test', ...walks], { env })
