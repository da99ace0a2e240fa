/*
 * Feeds written dates to timeOf and small notes to readMarkdownFile, and compares what comes out.
 * Fields that the reader understands must leave the text and become title, tags, schedule or card;
 * what it can't place must come back in a yaml fence above the text. Cases that depend on local
 * hours stub the time zone, so that their results don't hang on the machine.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { timedSlot, wholeDays } from '../../../shared/schedule/schedule'
import { readMarkdownFile, timeOf } from './markdown-file'

// The zone set for one case would otherwise stay for the next ones.
afterEach(() => vi.unstubAllEnvs())

const board = { status: new Map([['Готово', 'done']]), priority: new Map([['Высокий', 'high']]) }

// A day alone means midnight in New York, which is 05:00 UTC on 5 March. On 25 March summer time
// holds, so 14:30 is 18:30 UTC there and not 19:30.
it.each([
  ['2024-03-05', '2024-03-05T05:00:00.000Z'],
  ['05.03.2024', '2024-03-05T05:00:00.000Z'],
  ['25.12.2023, 14:30', '2023-12-25T19:30:00.000Z'],
  ['05-03-2024', '2024-03-05T05:00:00.000Z'],
  ['03/25/2024 2:30 PM', '2024-03-25T18:30:00.000Z'],
  ['March 5, 2024 2:30 PM', '2024-03-05T19:30:00.000Z'],
  ['2024-03-05T10:00:00+03:00', '2024-03-05T07:00:00.000Z'],
  ['32.12.2023', undefined],
  ['вчера', undefined],
])('reads %s as a time in New York', (written, expected) => {
  vi.stubEnv('TZ', 'America/New_York')
  expect(timeOf(written)).toBe(expected)
})

it.each([
  [
    'due: 2026-03-05 14:00\ndue_end: 2026-03-05 15:00',
    timedSlot('2026-03-05T19:00:00.000Z', '2026-03-05T20:00:00.000Z'),
    'Плов',
  ],
  ['due: 2026-03-05\ndue_end: 2026-03-07', wholeDays('2026-03-05', '2026-03-07'), 'Плов'],
  ['due: 2026-03-05\nmood: ok', wholeDays('2026-03-05'), '```yaml\nmood: ok\n```\nПлов'],
  ['due: завтра', undefined, '```yaml\ndue: завтра\n```\nПлов'],
])('takes %s for the date of the page', (fields, schedule, text) => {
  vi.stubEnv('TZ', 'America/New_York')
  const page = readMarkdownFile(`---\n${fields}\n---\nПлов`, 'Плов', board)
  expect([page.schedule, page.text]).toEqual([schedule, text])
})

// One known value isn't enough: the card stays undefined, and both lines stay in the fence.
it.each([
  ['status: Готово\npriority: Высокий', { status: 'done', priority: 'high' }, 'Плов'],
  ['status: Готово', undefined, '```yaml\nstatus: Готово\n```\nПлов'],
  [
    'status: draft\npriority: Высокий',
    undefined,
    '```yaml\nstatus: draft\npriority: Высокий\n```\nПлов',
  ],
])('takes %s for a place on the board, if both are known there', (fields, card, text) => {
  const page = readMarkdownFile(`---\n${fields}\n---\nПлов`, 'Плов', board)
  expect([page.card, page.text]).toEqual([card, text])
})

/**
 * The updated value is letter for letter what timeOf makes of it. That marks the note as our own,
 * so its heading stays.
 */
const own = 'created: 2026-03-05T10:00:00.000Z\nupdated: 2026-03-05T10:00:00.000Z'
// Null in the last column stands for a text that comes back unchanged.
it.each([
  ['a title', '# Плов\n\nРис', 'Рис'],
  ['one that is underlined', '\ufeff\r\nПлов\r\n====\r\nРис', 'Рис'],
  ['a bold one alone', '# **Плов** #', ''],
  ['that of its fields', '---\ntitle: Плов с айвой\n---\n# Плов с айвой\nРис', 'Рис'],
  ['one above a rule', '# Плов\n---\nРис: 1 кг\n\n---\n', '***\nРис: 1 кг\n\n---\n'],
  ['one that says more', '# Плов и лагман\nРис', null],
  ['one that is struck out', '# ~~Плов~~\nРис', null],
  ['one that leads elsewhere', '# [Плов](https://example.com)', null],
  ['a smaller one', '## Плов\nРис\n## Лагман', null],
  ['a remark in code', '    # Плов', null],
  ['one below the text', 'Рис\n# Плов', null],
  ['one in an own export', `---\ntitle: Плов\n${own}\n---\n\n# Плов\n`, '# Плов\n'],
])('a first heading that only says the title goes, and no other: %s', (_, text, rest) => {
  expect(readMarkdownFile(text, 'Плов', board).text).toBe(rest ?? text)
})

it('takes numbers as they are written, and leaves other fields and remarks letter for letter', () => {
  const others = [
    ...['# счета', 'счёт: 40817810099910004312', 'инн:  0278123456', 'телефон: +79161234567'],
    ...['части:', '- 1.10', '# ниже', "'a': |", '    b'],
  ]
  // Fields that are taken stand between and behind those that stay, so each cut has to join the
  // rest without a gap. Read as numbers, 1.10 would become 1.1 and 007 would become 7.
  const fields = [
    ...[...others.slice(0, 2), 'title: 1.10', ...others.slice(2, 4), 'tags:', '  - 007'],
    ...[...others.slice(4), 'created: 2024-05-01'],
  ]
  const page = readMarkdownFile(`---\n${fields.join('\n')}\n---\nПлов`, 'Плов', board)
  expect(page).toMatchObject({ title: '1.10', tags: ['007'] })
  expect(page.text).toBe(`\`\`\`yaml\n${others.join('\n')}\n\`\`\`\nПлов`)
})
