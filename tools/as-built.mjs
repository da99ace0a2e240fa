// Before unit tests. They run the threads of the built program: whoever starts one test by itself has
// to know when those are older than what he wrote.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { isBuilt, root } from './setup.mjs'

export default function () {
  if (isBuilt()) return
  const advice = '`npm test -- unit FILE` builds first.'
  if (existsSync(join(root, 'dist/host/program.js'))) {
    console.error(`Something changed since the last build, and threads run as built: ${advice}`)
    return
  }
  console.error(`Nothing is built yet, and tests run the threads of the built program: ${advice}`)
  process.exit(1)
}
