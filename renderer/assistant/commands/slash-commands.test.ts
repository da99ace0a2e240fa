/*
 * Pins down how typed text is read as a command, a prompt, a note title or a mode, and when the
 * composer offers suggestions. The functions are called directly with plain strings, and the
 * tables pair an input with its result. The expected prompts are Russian, so the messages have to
 * resolve to that language here.
 */
import { expect, it } from 'vitest'
import { askedBefore } from '../composer/suggestions'
import {
  applyPromptPreset,
  deriveNoteTitle,
  matchSlashCommands,
  parseSlashInput,
  resolveModeArg,
} from './slash-commands'

it.each([
  ['/ЗАМЕТКА  Купить молоко', 'create-note', 'Купить молоко'],
  [' /task\nПозвонить', 'create-task', 'Позвонить'],
  ['/заметкаX', undefined, undefined],
  ['заметка', undefined, undefined],
])('reads %j', (input, kind, arg) => {
  const parsed = parseSlashInput(input)
  expect([parsed?.command.kind, parsed?.arg]).toEqual([kind, arg])
})

// A command counts once however many of its words fit: "з" finds /заметка and /задача, "S" finds
// /search and /summary.
it.each([
  ['', 8],
  ['з', 2],
  ['S', 2],
  ['нет', 0],
])('offers for "%s" %i commands', (query, count) => {
  expect(matchSlashCommands(query)).toHaveLength(count)
})

it('gives the model the words of a prompt as they were typed', () => {
  // In a replacement string `$&` would insert the matched text, and {text} looks like the prompt's
  // own placeholder.
  expect(applyPromptPreset('/поясни $& {text}')).toBe('Кратко поясни: $& {text}')
  expect(applyPromptPreset('/очистить всё')).toBe('/очистить всё')
  expect(applyPromptPreset('/суммируй', '#n_1')).toBe('Сделай сжатое резюме: #n_1')
})

it('names a page by its first line', () => {
  expect(deriveNoteTitle(`\n  ${'я'.repeat(81)}\nb`)).toBe(`${'я'.repeat(80)}…`)
  expect(deriveNoteTitle(' \n')).toBeUndefined()
})

it.each([
  ['АГ', 'agent'],
  ['ask', 'ask'],
  ['спрос', 'ask'],
  [' ', null],
  ['x', null],
])('takes "%s" for a mode', (arg, id) => {
  const modes = [
    { id: 'ask', label: 'Спросить' },
    { id: 'agent', label: 'Агент' },
  ]
  expect(resolveModeArg(arg, modes)).toBe(id)
})

// A "/" counts only at the very start and until the first blank; a page's name after "@" may hold
// blanks.
it.each([
  ['/за', 'command', 'за'],
  [' /за', undefined, undefined],
  ['/за ', undefined, undefined],
  ['Сверь @сме', 'item', 'сме'],
  ['(@план переезда', 'item', 'план переезда'],
  ['me@host', undefined, undefined],
])('suggests after %j', (text, kind, query) => {
  const asked = askedBefore(text)
  expect([asked?.kind, asked?.query]).toEqual([kind, query])
})
