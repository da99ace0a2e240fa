/*
 * Runs the extraction from end to end against a test backend that is started anew for each test,
 * with one note to hang files on. The helpers build on each other: a file is written and linked,
 * opened as a session, searched, and its findings are made into a page. Answers come from the
 * requests themselves, but the profile of a file arrives as an event, so all events are collected
 * from the start.
 */
import { appendFileSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import iconv from 'iconv-lite'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import type { ExtractProfile, ExtractQuery, ExtractResult } from '../../shared/channels/extract'
import { startTestBackend, type TestBackend } from '../testing'

let app: TestBackend
let events: [string, object][]
let pageId: string
beforeEach(() => {
  app = startTestBackend()
  events = []
  app.backend.onEvent((name, payload) => events.push([name, payload as object]))
  pageId = app.invoke('items:create', {
    type: 'note',
    title: 'Журналы',
    project_id: app.projectId,
  }).id
})
afterEach(() => app.close())

const onDisk = (name: string) => join(app.home.root, 'disk', name)

/**
 * Writes the file first, then gets a token for its path, which the link needs. The same name
 * overwrites the earlier file.
 */
async function link(content: string | Uint8Array, name = 'server.log') {
  mkdirSync(onDisk(''), { recursive: true })
  writeFileSync(onDisk(name), content)
  const bridge = { id: 'bridge', page: 'main' } as const
  const path = onDisk(name)
  const token = String(await app.backend.request('files:grant-read-path', { path }, bridge, true))
  return app.invoke('files:link', { itemId: pageId, name, mime: '', token })
}

/**
 * The answer does not wait for the profile. Tests that need the first scan finished await
 * `profileOf` as well.
 */
async function open(content: string | Uint8Array, name?: string): Promise<string> {
  const { id: fileId } = await link(content, name)
  return (await app.invoke('extract:open', { fileId })).sessionId
}

/**
 * Gives failures back as they are, for tests that expect one. `find` throws on them instead.
 */
function search(sessionId: string, query: Partial<ExtractQuery>) {
  const basis: ExtractQuery = {
    query: '',
    caseSensitive: false,
    allWords: false,
    mode: 'windows',
    encoding: 'auto',
    plain: true,
  }
  return app.invoke('extract:run', { sessionId, query: { ...basis, ...query } })
}

async function find(sessionId: string, query: Partial<ExtractQuery>): Promise<ExtractResult> {
  const answer = await search(sessionId, query)
  if ('failed' in answer) throw new Error(answer.message)
  return answer
}

async function pageOf(sessionId: string, { runId }: ExtractResult) {
  const answer = await app.invoke('extract:to-page', { sessionId, runId })
  if ('failed' in answer) throw new Error(answer.message)
  return { ...answer, item: app.invoke('items:get', { id: answer.itemId }) }
}

/**
 * Looks again every 10 ms and has no limit of its own: if the profile does not come, the test runs
 * into its timeout.
 */
async function profileOf(sessionId: string): Promise<ExtractProfile> {
  for (;;) {
    const found = events.find(
      ([name, payload]) =>
        name === 'extract:profile' && 'sessionId' in payload && payload.sessionId === sessionId,
    )
    if (found) return (found[1] as { profile: ExtractProfile }).profile
    await new Promise(resolve => setTimeout(resolve, 10))
  }
}

describe('what a file says of itself', () => {
  // The markup below has 6 newlines: one after the declaration, one after `<записи>` and four from
  // these records. Its last line has none.
  const records = '<запись код="1">а</запись>\n'.repeat(4)
  // The broken bytes are 0xff 0xfe in the middle of a file. They must neither be taken for the
  // mark of UTF-16 nor turn the whole text into windows-1251.
  it.each<[string, string | Uint8Array, Partial<ExtractProfile>]>([
    [
      'markup in windows-1251',
      iconv.encode(`<?xml version="1.0"?>\n<записи>\n${records}</записи>`, 'win1251'),
      {
        encoding: 'windows-1251',
        newlineCount: 6,
        recordCandidates: [{ token: '<запись ', count: 4 }],
      },
    ],
    [
      'a JSON list on one line',
      JSON.stringify({ rows: [1, 2, 3].map(id => ({ id, name: 'а' })) }),
      { encoding: 'utf-8', singleLine: true, recordCandidates: [{ token: '{"id"', count: 3 }] },
    ],
    [
      'a log with a few broken bytes',
      Buffer.concat([Buffer.from('Ошибка записи\n'), Buffer.from([0xff, 0xfe, 0x0a])]),
      { encoding: 'utf-8', newlineCount: 2, recordCandidates: [] },
    ],
    ['nothing', '', { totalBytes: 0, singleLine: true, recordCandidates: [] }],
  ])('%s', async (_name, content, expected) => {
    expect(await profileOf(await open(content))).toMatchObject(expected)
  })
})

describe('the text around matches', () => {
  it.each([
    ['utf-8', 'utf8'],
    ['windows-1251', 'win1251'],
    ['UTF-16 with its mark', 'utf16'],
    ['UTF-16, the other way round', 'utf16-be'],
  ])('is found in %s whatever the letters size', async (_name, encoding) => {
    const filler = 'я'.repeat(3000)
    const text = `начало ${filler}ОШИБКА диска${filler} потом ошибка сети`
    // The mark is added for UTF-16 alone.
    const session = await open(iconv.encode(text, encoding, { addBOM: encoding.includes('16') }))
    const { stats, preview } = await find(session, { query: 'ошибка' })
    expect(stats).toMatchObject({ matches: 2, written: 2, truncated: false, replacedChars: 0 })
    // 500 characters on each side of the match: after `ОШИБКА` come the 6 of ` диска` and 494 of
    // the filler. Before the second match stand the 7 of ` потом ` and 493 of the filler, and
    // behind it the text ends early.
    const around = `${'я'.repeat(500)}ОШИБКА диска${'я'.repeat(494)}`
    expect(preview[0]?.text).toBe(around)
    expect(preview[1]?.text).toBe(`${'я'.repeat(493)} потом ошибка сети`)
    expect((await find(session, { query: 'ошибка', caseSensitive: true })).stats.matches).toBe(1)
  })

  it('finds each match once where the file is read in pieces', async () => {
    const piece = 4 * 1024 * 1024
    const lines = Buffer.alloc(3 * piece, '.')
    // The first needle lies across the edge of a piece, the fourth begins right on one, and the
    // last ends with the file.
    const places = [piece - 3, piece + 600, 2 * piece - 500, 2 * piece, 3 * piece - 6]
    for (const place of places) lines.write('needle', place)
    const session = await open(lines)
    const { stats, preview } = await find(session, { query: 'needle' })
    expect(stats).toMatchObject({ matches: 5, written: 3 })
    // Windows that overlap become one. The first reaches from piece - 503 to piece + 503 and the
    // second begins at piece + 100, so together they end at piece + 1106, which makes 1609
    // characters. The third and fourth join in the same way to 1506. The last has nothing behind
    // it: 500 + 6.
    expect(preview.map(({ offset }) => offset)).toEqual([
      piece - 503,
      2 * piece - 1000,
      3 * piece - 506,
    ])
    expect(preview.map(({ text }) => text.length)).toEqual([1609, 1506, 506])
  })

  it('goes on counting when the page is full', async () => {
    // Each word with its space takes 13 bytes, so the text has 13 million, far more than a page
    // holds. The matches are so close that all windows run into one.
    const session = await open('ошибка '.repeat(1_000_000))
    const result = await find(session, { query: 'ошибка' })
    expect(result.stats).toMatchObject({ matches: 1_000_000, written: 1, truncated: true })
    const { item } = await pageOf(session, result)
    const size = Buffer.byteLength(item?.body ?? '')
    expect(size).toBeLessThanOrEqual(5 * 1024 * 1024)
    // The cut falls between characters, so a few bytes may stay unused, but fewer than the 4 of
    // the longest character.
    expect(size).toBeGreaterThan(5 * 1024 * 1024 - 4)
  })
})

describe('whole records', () => {
  // The third row has 3 + 6,000,000 + 7 + 4 + 1 = 6,000,015 bytes in UTF-8 and fits on no page. It
  // is left out, yet the row behind it is still written.
  const rows = [
    '<r><b>Стол</b> дуб</r>\n',
    '<r><b>Стул</b> дуб</r>\n',
    `<r>${'x'.repeat(6_000_000)} дуб</r>\n`,
    '<r>дуб и стол</r>\n',
  ]
  const records = { mode: 'records', delimiter: '<r>' } as const

  // `matches` counts records, not places: `xxx` is found all over the third row and still gives 1.
  // Without a query nothing matches, and records are taken in their order.
  it.each<[string, Partial<ExtractQuery>, object, string[]]>([
    ['with the query', { query: 'СТОЛ' }, { matches: 2, totalRecords: 4 }, [rows[0]!, rows[3]!]],
    ['with all words', { query: 'дуб стол', allWords: true }, { matches: 2 }, [rows[0]!, rows[3]!]],
    [
      'small enough',
      { query: 'дуб' },
      { matches: 4, written: 3, truncated: true },
      [rows[0]!, rows[1]!, rows[3]!],
    ],
    ['from the first on', {}, { matches: 0, written: 3 }, [rows[0]!, rows[1]!, rows[3]!]],
    [
      'too large',
      { query: 'xxx' },
      { matches: 1, written: 0, firstMatchedRecordBytes: 6_000_015 },
      [],
    ],
    ['without the delimiter', { delimiter: '<q>' }, { totalRecords: 0, written: 0 }, []],
  ])('%s', async (_name, query, stats, texts) => {
    // The line before the first delimiter belongs to no record.
    const found = await find(await open(`шапка\n${rows.join('')}`), { ...records, ...query })
    expect(found.stats).toMatchObject(stats)
    expect(found.preview.map(({ text }) => text)).toEqual(texts)
  })

  it('says when a record can have no end', async () => {
    // The only delimiter stands at the beginning, so the record would be nearly 70 MiB long, above
    // the limit of 64 MiB.
    const content = Buffer.alloc(70 * 1024 * 1024, 'x')
    content.write('<r>', 1)
    const session = await open(content)
    expect(await search(session, records)).toMatchObject({ failed: 'record-too-long' })
    // That failure leaves the session open, and a search for windows still works in it.
    expect((await find(session, { query: '<r>' })).stats.matches).toBe(1)
  })
})

describe('a page of the findings', () => {
  it('stands beside the file, once', async () => {
    const session = await open('строка\r\nошибка 1\r\n')
    const result = await find(session, { query: 'ошибка', plain: false })
    // Both requests pass the first check, but the one that makes the page ends the session, and
    // the other finds it stale.
    const answers = await Promise.allSettled([pageOf(session, result), pageOf(session, result)])
    const made = answers.filter(({ status }) => status === 'fulfilled')
    expect(made).toHaveLength(1)
    expect(made[0]).toMatchObject({
      value: {
        stats: { matches: 1, written: 1 },
        item: { title: 'ошибка — server.log', project_id: app.projectId, body_format: 'text' },
      },
    })
    // The note and a single page of findings.
    expect(app.invoke('items:list')).toHaveLength(2)
  })

  // A file that grew still has the text that was searched, so its findings hold. The other changes
  // must leave no page behind.
  it.each<[string, () => void, object]>([
    ['grew', () => appendFileSync(onDisk('server.log'), 'ещё\n'), { stats: { written: 1 } }],
    [
      'was written anew',
      () => writeFileSync(onDisk('server.log'), 'другое'),
      { failed: 'source-changed' },
    ],
    ['is gone', () => rmSync(onDisk('server.log')), { failed: 'source-changed' }],
    [
      'belongs to a page that got a lock',
      () => app.store.run('UPDATE items SET locked = 1'),
      { failed: 'locked' },
    ],
  ])('when the file %s', async (_name, change, expected) => {
    const session = await open('ошибка\n')
    const { runId } = await find(session, { query: 'ошибка' })
    change()
    expect(await app.invoke('extract:to-page', { sessionId: session, runId })).toMatchObject(
      expected,
    )
  })
})

describe('a search that ends early', () => {
  it('is stopped by the user and by the next one', async () => {
    // Large enough that a scan is still running when the next request comes.
    const session = await open(Buffer.alloc(64 * 1024 * 1024, 'abc\n'))
    await profileOf(session)
    const first = search(session, { query: 'abd' })
    const second = search(session, { query: 'abe' })
    expect(await first).toMatchObject({ failed: 'cancelled' })
    app.invoke('extract:cancel', { sessionId: session })
    expect(await second).toMatchObject({ failed: 'cancelled' })
    expect((await find(session, { query: 'abd' })).stats.matches).toBe(0)
  })

  it('tells of a file that is gone, and forgets it', async () => {
    const session = await open('ошибка')
    // A profile still reading could fail on the missing file and end the session before the search
    // does.
    await profileOf(session)
    rmSync(onDisk('server.log'))
    expect(await search(session, { query: 'ошибка' })).toMatchObject({ failed: 'unreadable' })
    expect(await search(session, { query: 'ошибка' })).toMatchObject({ failed: 'stale-session' })
  })

  it('is no other page’s', async () => {
    const sessionId = await open('ошибка')
    const other = { id: 'another-page', page: 'main' } as const
    // Sessions are kept by page, so the id alone does not let another page close this one.
    app.backend.request('extract:close', { sessionId }, other)
    expect((await find(sessionId, { query: 'ошибка' })).stats.matches).toBe(1)
    app.backend.pageGone('test-page')
    expect(await search(sessionId, {})).toMatchObject({ failed: 'stale-session' })
  })
})
