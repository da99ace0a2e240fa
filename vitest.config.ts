import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    include: ['{shared,bridge,renderer,backend,host,tests/kill,tests/sync}/**/*.test.{ts,tsx}'],
    environment: 'node',
    // Instead of the user's own.
    env: { XDG_STATE_HOME: join(tmpdir(), 'zelkora-tests') },
    // A busy machine is slow, not wrong. These only end what would never come.
    testTimeout: 300_000,
    hookTimeout: 300_000,
    expect: { poll: { timeout: 30_000 } },
  },
})
