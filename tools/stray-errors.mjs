// Keeps the errors that belong to no test, which fail a run all the same: tools/test.mjs tells them
// at its end, where they are seen.
import { mkdirSync, writeFileSync } from 'node:fs'

export default class StrayErrors {
  onTestRunEnd(_modules, errors) {
    const results = 'dist/test-results'
    mkdirSync(results, { recursive: true })
    const told = errors.map(error => error.stack ?? error.message ?? String(error))
    writeFileSync(`${results}/stray-errors.json`, JSON.stringify(told))
  }
}
