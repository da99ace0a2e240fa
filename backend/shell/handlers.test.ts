import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import type { Basis, Sender } from '../basis'
import { hasRunnableName, pathsOfFileLink } from './file-link'
import { shellHandlers } from './handlers'

const sender: Sender = { id: 'page', page: 'main' }
let folder: string
let done: string[]
let context: Basis

beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'zelkora-shell-'))
  mkdirSync(join(folder, 'C#'))
  const files: Record<string, string> = {
    'план 100%.txt': 'text',
    'C#/notes.txt': 'text',
    'start.desktop': 'text',
    'a:b.desktop': 'text',
    'setup.EXE': 'text',
    program: '\x7fELF',
    script: '#!/bin/sh',
  }
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text)
  // The link has a harmless name but leads to a starter. The table below expects it to be shown,
  // not opened, under the link's own path.
  symlinkSync(join(folder, 'start.desktop'), join(folder, 'letter.pdf'))
})
afterAll(() => rmSync(folder, { recursive: true }))

beforeEach(() => {
  done = []
  // Cuts off the random folder name so that expectations can be fixed strings.
  const record = (what: string) => async (value: string) => {
    done.push(`${what} ${value.replace(`${folder}/`, '')}`)
    return true
  }
  context = {
    settings: { onDevice: () => ({ uiLocale: 'ru' }) },
    host: {
      desktop: {
        openUrl: record('browse'),
        openPath: record('open'),
        showInFolder: record('show'),
      },
    },
    log: { error: () => {} },
  } as unknown as Basis
})

describe.skipIf(process.platform === 'win32')('shell:open-path', () => {
  // "C#/notes.txt#part" is tried whole first, then cut at its last mark, which gives the existing
  // "C#/notes.txt". An unencoded "100%.txt" can't be decoded and is taken as it stands.
  it.each([
    [`${encodeURI('план 100%.txt')}`, 'open план 100%.txt'],
    ['план 100%.txt', 'open план 100%.txt'],
    ['C#/notes.txt#part', 'open C#/notes.txt'],
    ['C%23/notes.txt?x=1', 'open C#/notes.txt'],
    ['C%23', 'open C#'],
    ['start.desktop', 'show start.desktop'],
    ['a:b.desktop', 'show a:b.desktop'],
    ['setup.EXE', 'show setup.EXE'],
    ['program', 'show program'],
    ['script', 'show script'],
    ['letter.pdf', 'show letter.pdf'],
  ])('%s', async (name, expected) => {
    const answer = await shellHandlers['shell:open-path'](
      { href: `file://${folder}/${name}` },
      context,
      sender,
    )
    expect(answer).toEqual({ ok: true })
    expect(done).toEqual([expected])
  })

  // "%00" decodes to a null character, which leaves no path, hence the same refusal as for a web
  // address.
  it.each([
    ['file:///nowhere/a.txt', 'Файл не найден: /nowhere/a.txt'],
    ['https://example.org/a.txt', 'Это не ссылка на файл'],
    ['file:///etc/host%00s', 'Это не ссылка на файл'],
  ])('refuses %s', async (href, error) => {
    expect(await shellHandlers['shell:open-path']({ href }, context, sender)).toEqual({
      ok: false,
      error,
    })
  })
})

it.each([
  ['file:///C:/Docs/%D0%B0.txt', ['C:\\Docs\\а.txt']],
  ['file://server/share/a.txt', ['\\\\server\\share\\a.txt']],
  ['file://./pipe/x', []],
  ['file:///etc/passwd', []],
])('reads %s as Windows does', (href, paths) => {
  expect(pathsOfFileLink(href, 'win32')).toEqual(paths)
})

// The name counts as Windows reads it: without dots and blanks at the end, without what follows a
// colon, and by its last extension.
it.each(['a.exe. ', 'a.exe::$DATA', 'a.pdf.lnk'])('sees the program in "%s"', name => {
  expect(hasRunnableName(`C:\\Docs\\${name}`)).toBe(true)
})

// The desktop gets the address as the parser writes it, with the blank as "%20"; refused ones
// never reach it.
it.each([
  ['http://example.org/a b', { opened: true }, ['browse http://example.org/a%20b']],
  ['javascript:alert(1)', { opened: false, reason: 'invalid' }, []],
  ['file:///etc/passwd', { opened: false, reason: 'invalid' }, []],
  [`https://example.org/${'a'.repeat(2048)}`, { opened: false, reason: 'too-long' }, []],
])('shell:open-external %s', async (url, answer, calls) => {
  expect(await shellHandlers['shell:open-external']({ url }, context, sender)).toEqual(answer)
  expect(done).toEqual(calls)
})
