import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { defineConfig } from 'vitest/config'
import { BaseSequencer, type TestSpecification } from 'vitest/node'

// They take minutes: begun last, one of them would run on alone.
const LONG = /tests\/(?:sync\/(?:history|steady)|kill\/)/

class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const sorted = await super.sort(files)
    const isLong = ({ moduleId }: TestSpecification) => LONG.test(moduleId)
    return [...sorted.filter(isLong), ...sorted.filter(file => !isLong(file))]
  }
}

// Instead of the user's own. Tests leave files there, and each start of a backend reads all of them.
const stateFolder = mkdtempSync(join(tmpdir(), 'zelkora-tests-'))
process.on('exit', () => {
  try {
    rmSync(stateFolder, { recursive: true, force: true })
  } catch {
    // What was cut off may still be writing there.
  }
})

export default defineConfig({
  test: {
    include: [
      '{shared,bridge,renderer,backend,host,tests/foreign,tests/kill,tests/merging,tests/sync}/**/*.test.{ts,tsx}',
    ],
    environment: 'node',
    globalSetup: ['tools/as-built.mjs'],
    setupFiles: ['tools/patient-waiting.ts'],
    sequence: { sequencer: LongestFirst },
    env: { XDG_STATE_HOME: stateFolder, XDG_RUNTIME_DIR: '' },
    // A busy machine is slow, not wrong. These only end what would never come.
    testTimeout: 300_000,
    hookTimeout: 300_000,
    expect: { poll: { timeout: 200_000 } },
  },
})
