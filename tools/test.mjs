// npm test: everything from a fresh checkout, browser included.
//   node tools/test.mjs [unit|journeys] [file…]
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { ensureBrowser } from './browser.mjs'
import { checkNode, ensureBuilt, ensureInstalled, root } from './setup.mjs'

checkNode()
await ensureInstalled()

const [kind, ...files] = process.argv.slice(2)
const results = join(root, 'dist/test-results')
// A report left from an earlier run would be counted again, since readJson only looks whether the
// file exists.
rmSync(results, { recursive: true, force: true })

await ensureBuilt()
const env = { ...process.env, ZELKORA_BROWSER: await ensureBrowser() }
const runs = []
// Without "unit" or "journeys" as the first word, both kinds run, one after the other, and a
// failure in the first doesn't stop the second.
if (kind !== 'journeys') {
  runs.push(
    runTests('vitest', [
      'run',
      '--reporter=default',
      '--reporter=json',
      '--reporter=./tools/stray-errors.mjs',
      `--outputFile.json=${results}/unit.json`,
      ...files,
    ]),
  )
}
if (kind !== 'unit') runs.push(runTests('playwright', ['test', ...files]))

const unit = readJson('unit.json')
const journeys = readJson('journeys.json')
// What failed before the journeys ran is far above by now, or cut off.
const unitFailures = (unit?.testResults ?? []).flatMap(file => {
  const failed = file.assertionResults.filter(test => test.status === 'failed')
  // A file that breaks outside its tests, say on an import, has no failed test to list, so its own
  // message stands in.
  if (file.status === 'failed' && failed.length === 0) return [`${file.name}\n${file.message}`]
  return failed.map(test => `${test.fullName}\n${test.failureMessages[0]}`)
})
const strayErrors = (readJson('stray-errors.json') ?? []).map(error => `In no test: ${error}`)
for (const failure of [...unitFailures, ...strayErrors]) console.log(`\n✘ ${failure}`)

const passed = (unit?.numPassedTests ?? 0) + (journeys?.stats.expected ?? 0)
const failed = (unit?.numFailedTests ?? 0) + (journeys?.stats.unexpected ?? 0) + strayErrors.length
console.log(`\n${passed} passed, ${failed} failed`)
// A runner ended by a signal has the status null, which fails here too. So does a run in which
// nothing passed, even if each status is 0.
process.exit(runs.every(status => status === 0) && passed > 0 ? 0 : 1)

function runTests(name, args) {
  // On Windows npx is a command script, which needs a shell to start.
  return spawnSync('npx', [name, ...args], {
    cwd: root,
    env,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  }).status
}

function readJson(name) {
  const file = join(results, name)
  // Null stands for a runner that was left out or ended before it wrote its report.
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : null
}
