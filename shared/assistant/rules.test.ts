import { expect, it } from 'vitest'
import { t } from '../translate'
import { capturePreview, detectCapture } from './capture'
import {
  AssistantModesStateSchema,
  availableModes,
  localizeChatMode,
  normalizeAgainst,
  resolveModes,
} from './modes'
import { classifyLlmEndpoint, isLlmConfigured, pickDefaultModel } from './providers'

it.each([
  ['Протокол встречи: обсудили релиз и сроки', 'Протокол встречи', 'обсудили релиз и сроки'],
  ['ЗАМЕТКА какао купить в магазине', 'Заметка', 'какао купить в магазине'],
  ['заметками поделись со мной', 'Заметка', 'ми поделись со мной'],
  ['протокол:\nпервая строка\nвторая', 'Протокол', 'первая строка\nвторая'],
  ['заметка: купить хлеб', undefined, undefined],
  ['заметка: как настроить прокси в системе', undefined, undefined],
  ['заметка: есть  ли у нас прокси в системе', undefined, undefined],
  ['заметка: нужно обновить прокси в системе?', undefined, undefined],
  ['#t_x1 заметка: обновить прокси в системе', undefined, undefined],
])('captures %j', (message, titleBase, body) => {
  const capture = detectCapture(message)
  expect([capture?.titleBase, capture?.body]).toEqual([titleBase, body])
})

it('announces a capture by its first line', () => {
  expect(capturePreview(` ${'я'.repeat(41)}\nдальше`)).toBe(`${'я'.repeat(40)}…`)
})

it.each([
  ['a hosted service without its key', { provider: 'openai' }, false],
  ['any key', { provider: 'openai', apiKey: 'k' }, true],
  ['a server of the user', { provider: 'openai', endpoint: 'http://localhost:1/v1' }, true],
  ['a hosted service by its address', { endpoint: 'https://API.openai.com.:443/v2/' }, false],
  ['a local service', { provider: 'ollama', endpoint: ' ' }, true],
  ['no address at all', { provider: 'custom', endpoint: '' }, false],
  ['a proxy without an address', { provider: 'custom', useProxy: true }, true],
  [
    'a hosted service as the proxy',
    { useProxy: true, proxyEndpoint: 'https://api.deepseek.com' },
    false,
  ],
] as const)('knows whether %s will do', (_name, llm, expected) => {
  expect(isLlmConfigured({ provider: 'custom', ...llm })).toBe(expected)
})

it.each([
  [' http://[::1]:80/v1// ', { kind: 'loopback', origin: 'http://[::1]', href: 'http://[::1]/v1' }],
  ['https://api.openai.com/v2', { kind: 'known', origin: 'https://api.openai.com' }],
  ['http://api.openai.com/v1', { kind: 'custom' }],
  ['https://api.openai.com.evil.example/v1', { kind: 'custom' }],
  ['https://me:secret@host/v1', { kind: 'invalid' }],
  ['https://host/v1?key=1', { kind: 'invalid' }],
  ['ftp://host/v1', { kind: 'invalid' }],
  ['localhost', { kind: 'invalid' }],
  [`https://host/${'a'.repeat(2048)}`, { kind: 'invalid' }],
])('judges the address %j', (address, expected) => {
  expect(classifyLlmEndpoint(address)).toMatchObject(expected)
})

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
  ['takes none in a folder of others', 'x', ['x/gpt-5'], 'openai', undefined],
  ['takes the first of a server of the user', 'x', [' ', 'llama'], 'ollama', 'llama'],
] as const)('%s', (_name, chosen, offered, provider, expected) => {
  expect(pickDefaultModel(chosen, offered, provider)).toBe(expected)
})

const mode = { label: 'Own', iconName: '', placeholder: '', promptHint: '', order: 1 }
const ownMode = { ...mode, id: 'mode-1', behavioral: true, builtin: true, enabled: true }

it('puts the modes of the user between the built-in ones, never as behavioral ones', () => {
  const state = AssistantModesStateSchema.parse({
    overrides: { ask: { order: 5, behavioral: true } },
    custom: [ownMode],
  })
  const modes = resolveModes(state)
  expect(modes.map(each => each.id)).toEqual(['capture', 'mode-1', 'agent', 'ask'])
  expect(modes.filter(each => each.behavioral).map(each => each.id)).toEqual(['agent'])
  expect(normalizeAgainst('agent', availableModes(state))).toBe('capture')
})

it('always offers a mode', () => {
  const off = { enabled: false }
  const state = { overrides: { ask: off, capture: off }, custom: [] }
  expect(availableModes(state).map(each => each.id)).toEqual(['ask', 'capture'])
  expect(normalizeAgainst(null, [])).toBe('ask')
})

it('translates only what the user left alone', () => {
  const [ask] = resolveModes({ overrides: { ask: { label: 'Протокол' } } })
  expect(localizeChatMode(ask!, key => t('en', key))).toMatchObject({
    label: 'Протокол',
    placeholder: 'Ask about tasks and notes…',
  })
})
