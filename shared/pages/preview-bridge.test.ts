/*
 * Hashes the script with the message names already filled in, so a name changed in
 * `preview-messages` fails here too.
 */
import { createHash } from 'node:crypto'
import { expect, it } from 'vitest'
import { PREVIEW_BRIDGE_DIGEST, PREVIEW_BRIDGE_JS } from './preview-bridge'

it('is the script that content policies let run', () => {
  const digest = createHash('sha256').update(PREVIEW_BRIDGE_JS).digest('base64')
  expect(PREVIEW_BRIDGE_DIGEST).toBe(`sha256-${digest}`)
})
