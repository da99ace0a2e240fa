/*
 * Tries the spelling and the paste of the editor's context menu through a whole test backend. The
 * tests share that backend, so loaded dictionaries, settings and files left by one are there for
 * the next. Since a check says "correct" while in doubt, a mistake is pressed again until it is
 * reported.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startTestBackend, type TestBackend } from '../testing'

let app: TestBackend
beforeAll(async () => {
  app = startTestBackend()
  // This loads the Russian dictionary only: a Cyrillic word isn't asked of the English one, which
  // waits for the first Latin word.
  await pressMistake('карова')
})
afterAll(() => app.close())

async function press(word: string) {
  return app.invoke('editor:context-press', {
    x: 10,
    y: 20,
    keyboardGesture: false,
    canCut: false,
    canCopy: false,
    canPaste: true,
    canSelectAll: true,
    word,
  })
}

// No menu waits for the dictionaries for long. They load at the first word, and a busy machine is
// late with any.
async function pressMistake(word: string) {
  // It has no end of its own: a word that is never reported runs into the time limit of the test.
  for (;;) {
    const menu = await press(word)
    if (menu.misspelledWord !== '') return menu
  }
}

// With null the word must pass. "v2" has a digit and belongs to no language, and "до́ма" loses its
// accent before the lookup. "Превет" tries the order: "Привет" costs 0.5 for letters that sound
// alike, "Ревет" 1 for a lost letter.
it.each([
  ['карова', 'корова'],
  ['Превет', 'Привет'],
  ['зделать', 'сделать'],
  ['програма', 'программа'],
  ['adress', 'address'],
  ['recieve', 'receive'],
  ['ёлка', null],
  ['Кто-то', null],
  ['до\u0301ма', null],
  ['don’t', null],
  ['v2', null],
  ['', null],
])('%j: %s', async (word, suggestion) => {
  const menu = await (suggestion ? pressMistake(word) : press(word))
  expect(menu.misspelledWord).toBe(suggestion ? word : '')
  expect(menu.suggestions.length).toBeLessThanOrEqual(5)
  expect(menu.suggestions[0] ?? null).toBe(suggestion)
})

it('also suggests beside a language that nobody has a dictionary for', async () => {
  const { editor } = await app.invoke('settings:get')
  const spellcheckLanguages = ['ru', 'en-US', 'de']
  await app.invoke('settings:save', { editor: { ...editor, spellcheckLanguages } })
  await expect.poll(async () => (await press('adress')).suggestions[0]).toBe('address')
  // The browser checks by that one, and what it knows can't be asked.
  const folder = app.home.machine.dictionaries
  mkdirSync(folder, { recursive: true })
  // The name alone counts, by its "de-", so the file can be empty. "adress" might now be German,
  // and the check answers "correct". The file stays, but the Cyrillic words of the next test
  // aren't touched by it.
  writeFileSync(join(folder, 'de-DE-3-0.bdic'), '')
  expect((await press('adress')).misspelledWord).toBe('')
})

it('learns words from the menu, keeps them in a plain list and forgets them', async () => {
  const { token } = await pressMistake('дедлайн')
  app.invoke('editor:context-action', { token, action: 'addToDictionary' })
  // The word was kept in small letters, and the lookup also tries the small letters of what is
  // asked.
  expect((await press('Дедлайн')).misspelledWord).toBe('')
  expect(app.invoke('spellcheck:list-words')).toEqual(['дедлайн'])
  expect(app.invoke('spellcheck:remove-word', { word: 'дедлайн' })).toEqual({ outcome: 'removed' })
  expect((await pressMistake('дедлайн')).misspelledWord).toBe('дедлайн')
})

it('approves one paste for each menu, within a minute', async () => {
  const paste = (token: string) =>
    app.invoke('editor:context-action', { token, action: 'paste', snapshotHash: 'a'.repeat(64) })
  const first = await press('')
  // Run in order: the first paste uses up the token, the second finds it expired.
  expect([paste(first.token), paste(first.token)]).toEqual([
    { ok: true },
    { ok: false, reason: 'expired' },
  ])
  const second = await press('')
  app.clock.pass(60_001)
  expect(paste(second.token)).toEqual({ ok: false, reason: 'expired' })
})
