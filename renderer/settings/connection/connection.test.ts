/*
 * Checks when the address field is collapsed, visible or required; spaces and a final slash around
 * the usual address make no difference.
 */
import { expect, it } from 'vitest'
import { endpointFieldMode } from './server-fields'

it.each([
  ['openai', '', 'collapsed'],
  ['openai', ' https://api.openai.com/v1/ ', 'collapsed'],
  ['openai', 'https://api.openai.com/v2', 'visible'],
  ['ollama', '', 'visible'],
  ['custom', '', 'required'],
] as const)('shows the address of %s at "%s": %s', (provider, address, mode) => {
  expect(endpointFieldMode(provider, address)).toBe(mode)
})
