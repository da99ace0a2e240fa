import { defineConfig } from '@playwright/test'

// Journeys: what a user does, in the real window against the real backend.
export default defineConfig({
  testDir: 'tests/journeys',
  testMatch: '**/*.journey.ts',
  fullyParallel: true,
  workers: 4,
  timeout: 60_000,
  expect: { timeout: 10_000 },
  outputDir: 'dist/test-results/journeys',
  reporter: [['list'], ['json', { outputFile: 'dist/test-results/journeys.json' }]],
})
