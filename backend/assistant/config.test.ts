/*
 * Checks that the assistant's persona and modes are kept in one file but judged apart. The first
 * test saves and reads through the backend's channels. The second calls readConfig and savePart
 * directly on a file that it spoils by hand, to show what is refused and what survives.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { startTestBackend, type TestBackend } from '../testing'
import { readConfig, savePart } from './config'

let app: TestBackend
beforeEach(() => {
  app = startTestBackend()
})
afterEach(() => app.close())

it('keeps persona and modes apart, and only what may be changed of a mode', () => {
  const mode = { id: 'mode-1', label: 'Мой', iconName: '', placeholder: '', promptHint: 'Кратко' }
  app.request('assistant:save-persona', { text: 'Ты — редактор' })
  // An override comes back with its enabled alone, so the iconName sent here is dropped. The
  // custom mode comes back with behavioral and builtin false, though both were sent as true.
  app.request('assistant:save-modes', {
    state: {
      overrides: { agent: { enabled: true, iconName: 'X' } },
      custom: [{ ...mode, behavioral: true, builtin: true, enabled: true, order: 3 }],
    },
  })
  expect(app.invoke('assistant:get-config')).toEqual({
    persona: { status: 'ok', value: 'Ты — редактор' },
    modesState: {
      status: 'ok',
      value: {
        overrides: { agent: { enabled: true } },
        custom: [{ ...mode, behavioral: false, builtin: false, enabled: true, order: 3 }],
      },
    },
  })
})

it('never writes over what it cannot read', () => {
  const context = { home: app.home, log: { error() {} } }
  const path = join(app.home.root, 'assistant.json')
  writeFileSync(path, '{"persona": "Я", "modes": {"custom": 7}, "later": 1}')
  expect(readConfig(context)).toMatchObject({
    persona: { status: 'ok', value: 'Я' },
    modesState: { status: 'unreadable' },
  })
  expect(() => savePart(context, 'modes', {})).toThrow('оставлены как есть')
  // Unreadable modes don't block the persona: savePart checks only the part it replaces, and
  // carries the rest over, even the unknown key.
  savePart(context, 'persona', 'Ты')
  expect(JSON.parse(readFileSync(path, 'utf8'))).toEqual({
    ...{ persona: 'Ты', modes: { custom: 7 }, later: 1 },
  })
  // JSON that breaks off spoils both parts at once, so even the persona is refused now.
  writeFileSync(path, '{"persona":')
  expect(readConfig(context).persona.status).toBe('unreadable')
  expect(() => savePart(context, 'persona', '')).toThrow('оставлены как есть')
})
