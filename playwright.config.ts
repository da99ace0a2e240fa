import { defineConfig } from '@playwright/test'

// Journeys: what a user does, in the real window against the real backend.
export default defineConfig({
  testDir: 'tests/journeys',
  testMatch: '**/*.journey.ts',
  fullyParallel: true,
  workers: 4,
  // A busy machine is slow, not wrong. These only end what would never come.
  timeout: 300_000,
  expect: { timeout: 100_000 },
  outputDir: 'dist/test-results/journeys',
  reporter: [['list'], ['json', { outputFile: 'dist/test-results/journeys.json' }]],
})
