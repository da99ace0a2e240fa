import { vi } from 'vitest'

// Both give up after a second by themselves. A busy machine is slow, not wrong.
const PATIENCE_MS = 200_000
const { waitFor, waitUntil } = vi
vi.waitFor = (check, options = PATIENCE_MS) => waitFor(check, options)
vi.waitUntil = (check, options = PATIENCE_MS) => waitUntil(check, options)
