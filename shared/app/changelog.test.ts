import { describe, expect, it } from 'vitest'
import {
  type ChangelogEntry,
  ChangelogSchema,
  compareVersions,
  decideWhatsNew,
  formatChangelogDate,
  isRealIsoDate,
  releasesUpTo,
  SemverSchema,
  splitInlineMarkup,
} from './changelog'
import { CHANGELOG } from './changelog-entries'

const note = { ru: 'а', en: 'a' }
const release = (version: string): ChangelogEntry => ({
  kind: 'release',
  version,
  date: '2026-09-23',
  items: [note],
})
const rollup: ChangelogEntry = { kind: 'rollup', heading: note, period: note, items: [note] }
const versionsOf = (entries: readonly ChangelogEntry[]) =>
  entries.map(entry => (entry.kind === 'release' ? entry.version : 'rollup'))

describe('the list of releases', () => {
  it('that the program carries keeps to the rules', () => {
    expect(ChangelogSchema.safeParse(CHANGELOG).error).toBeUndefined()
  })

  it.each([
    [[release('0.10.0'), release('0.9.0'), rollup], []],
    [[release('0.9.0'), release('0.10.0')], ['порядок не newest-first: 0.10.0 после 0.9.0']],
    [[release('0.9.0'), release('0.9.0')], ['дубль версии 0.9.0']],
    [[rollup, release('0.9.0')], ['release 0.9.0 стоит ниже rollup']],
    [[{ ...release('0.9.0'), date: '2026-02-30' }], ['несуществующая дата']],
  ])('is checked', (entries, messages) => {
    const issues = ChangelogSchema.safeParse(entries).error?.issues ?? []
    expect(issues.map(issue => issue.message)).toEqual(messages)
  })

  it('hides what is newer than the running program', () => {
    const entries = [release('0.3.0'), release('0.2.0'), rollup]
    expect(versionsOf(releasesUpTo(entries, '0.2.0'))).toEqual(['0.2.0', 'rollup'])
  })
})

it('compares versions by their numbers', () => {
  const versions = ['0.10.0', '1.10.0', '0.9.0', '1.9.9']
  expect(versions.toSorted(compareVersions)).toEqual(['0.9.0', '0.10.0', '1.9.9', '1.10.0'])
})

it.each(['1.2', '01.2.3', '1.2.3-beta', 'v1.2.3'])('%s is no version', text => {
  expect(SemverSchema.safeParse(text).success).toBe(false)
})

it('knows the days of the calendar', () => {
  const days = ['2026-02-30', '2026-13-01', '2026-04-00', '2028-02-29', '2028-2-29']
  expect(days.filter(isRealIsoDate)).toEqual(['2028-02-29'])
})

it.each([
  ['2026-01-05', 'ru', '5 января 2026'],
  ['2026-01-05', 'en', 'Jan 5, 2026'],
  ['soon', 'en', 'soon'],
])('writes %s in %s', (iso, locale, text) => {
  expect(formatChangelogDate(iso, locale)).toBe(text)
})

it.each([
  ['a `b` c', 'text:a |code:b|text: c'],
  ['**x**', 'strong:x'],
  ['**a `b`**', 'strong:a `b`'],
  ['``', 'text:``'],
  ['****', 'text:****'],
  ['`open', 'text:`open'],
  ['a *b* c', 'text:a *b* c'],
])('splits the note %s', (text, segments) => {
  expect(
    splitInlineMarkup(text)
      .map(segment => `${segment.kind}:${segment.text}`)
      .join('|'),
  ).toBe(segments)
})

describe('after a start, the card with the news', () => {
  const entries = [release('0.22.0'), release('0.21.0'), release('0.20.0'), rollup]
  const decide = (changes: Partial<Parameters<typeof decideWhatsNew>[0]>, seen?: string) => {
    const decision = decideWhatsNew({
      entries,
      appVersion: '0.22.0',
      settings: { onboardingComplete: true, changelogSeenVersion: seen },
      storageLocked: false,
      onboardedThisSession: false,
      ...changes,
    })
    return decision.kind === 'show' ? versionsOf(decision.releases).join() : decision.kind
  }

  it.each([
    ['shows all that was missed', {}, '0.20.0', '0.22.0,0.21.0'],
    ['shows nothing twice', {}, '0.22.0', 'none'],
    ['skips a version without notes', { appVersion: '0.22.1' }, '0.22.0', 'stamp'],
    ['goes back with the program', {}, '0.23.0', 'stamp'],
    ['shows the current notes to an old user', {}, undefined, '0.22.0'],
    ['has nothing for an old user', { appVersion: '0.22.1' }, undefined, 'stamp'],
    ['leaves a new user alone', { onboardedThisSession: true }, undefined, 'none'],
    ['waits for the store to open', { storageLocked: true }, '0.20.0', 'wait'],
    ['waits for the settings', { settings: null }, undefined, 'wait'],
    [
      'leaves the welcome alone, even over a locked store',
      { settings: { onboardingComplete: false }, storageLocked: true },
      undefined,
      'none',
    ],
  ])('%s', (_name, changes, seen, decision) => {
    expect(decide(changes, seen)).toBe(decision)
  })
})
