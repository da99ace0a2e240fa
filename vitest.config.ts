import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    include: ['{shared,bridge,renderer,backend,host,tests/kill,tests/sync}/**/*.test.{ts,tsx}'],
    environment: 'node',
    // A busy machine is slow, not wrong.
    testTimeout: 30_000,
  },
})
