import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    include: ['{shared,bridge,renderer,backend,host}/**/*.test.{ts,tsx}'],
    environment: 'node',
  },
})
