/*
 * Checks the prompt built from a selection: how a language is named or left out, and that 6000
 * characters pass whole while 6001 are cut.
 */
import { expect, it } from 'vitest'
import { buildExplainPrompt } from './explain-selection'

it.each([
  ['names the language', ' SELECT 1 ', 'sql', 'фрагмент (sql), и', '\n\n```sql\nSELECT 1\n```'],
  ['leaves out what is none', 'a', 'plain', 'фрагмент, и', '\n\n```\na\n```'],
  ['takes 6000 letters', 'a'.repeat(6000), null, 'фрагмент, и', `\n${'a'.repeat(6000)}\n\`\`\``],
  ['cuts the rest', 'a'.repeat(6001), null, 'фрагмент, и', 'a\n… (фрагмент обрезан)\n```'],
])('the question %s', (_name, selection, language, opening, end) => {
  const prompt = buildExplainPrompt(selection, language)
  expect(prompt).toContain(opening)
  expect(prompt.endsWith(end)).toBe(true)
  // Holds for the cut case too, which keeps 6000 letters.
  expect(prompt).not.toContain('a'.repeat(6001))
})
