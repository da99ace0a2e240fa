/*
 * Checks which status line is chosen for a set of dictionaries, and that none is chosen while
 * spellcheck is off.
 */
import { expect, it } from 'vitest'
import type { DictionaryStatus } from '../../../shared/channels/spellcheck'
import { resolveSpellcheckStatusLine } from './spellcheck-dictionary'

type Language = DictionaryStatus['languages'][number]

const ready: Language = { code: 'ru', state: 'ready' }
const failed: Language = { code: 'it', state: 'failed' }
const downloading: Language = { code: 'de', state: 'downloading' }

// Each row gives a name, the languages, whether the system does the checking, and the expected
// line. The third row mixes all three states to show that a failure outranks a download.
it.each([
  ['all are there', [ready], false, { kind: 'ready' }],
  ['one is on its way', [ready, downloading], false, { kind: 'downloading' }],
  ['one is missing', [downloading, failed, ready], false, { kind: 'failed', codes: ['it'] }],
  ['the system checks, whatever is missing', [failed], true, { kind: 'os' }],
  ['there is no language', [], false, null],
])('tells about the dictionaries: %s', (_name, languages, managedByOs, line) => {
  expect(resolveSpellcheckStatusLine(true, { languages, managedByOs })).toEqual(line)
  expect(resolveSpellcheckStatusLine(false, { languages, managedByOs })).toBeNull()
})
