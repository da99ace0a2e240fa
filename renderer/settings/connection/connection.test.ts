import { expect, it } from 'vitest'
import { pickDefaultModel } from './connection-check'
import { endpointFieldMode } from './server-fields'

it.each([
  ['keeps the chosen one', 'x', ['a', 'x'], 'openai', undefined],
  ['takes the best that is there', 'x', ['gpt-4o-mini', 'gpt-5'], 'openai', 'gpt-5'],
  ['takes none that only looks like it', 'x', ['a', 'gpt-5-mini-2025'], 'openai', undefined],
  [
    'finds it in a folder of Yandex',
    'x',
    ['a', 'gpt://f1/yandexgpt-5-lite'],
    'yandexgpt',
    'gpt://f1/yandexgpt-5-lite',
  ],
  ['takes the first of a server of the user', 'x', [' ', 'llama'], 'ollama', 'llama'],
] as const)('%s', (_name, chosen, offered, provider, expected) => {
  expect(pickDefaultModel(chosen, offered, provider)).toBe(expected)
})

it.each([
  ['openai', '', 'collapsed'],
  ['openai', ' https://api.openai.com/v1/ ', 'collapsed'],
  ['openai', 'https://api.openai.com/v2', 'visible'],
  ['ollama', '', 'visible'],
  ['custom', '', 'required'],
] as const)('shows the address of %s at "%s": %s', (provider, address, mode) => {
  expect(endpointFieldMode(provider, address)).toBe(mode)
})
