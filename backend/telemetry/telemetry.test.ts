/*
 * Lets `Telemetry` write real files in a temporary home, with a clock that the tests set. The
 * first test checks what reaches the files and how large they grow, the second how often a failure
 * is logged.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { openHome } from '../home'
import { unprotected } from '../keys/protection'
import { Telemetry } from './telemetry'

it('cuts texts, drops a flood, keeps the files small and a protected text out of them', () => {
  const home = openHome(mkdtempSync(join(tmpdir(), 'zelkora-telemetry-')))
  let minute = 0
  let isProtected = false
  const telemetry = new Telemetry({
    home,
    now: () => new Date(minute * 60_000),
    protection: { ...unprotected, isProtected: () => isProtected },
    log: { error: () => {} },
  })
  const fail = () =>
    telemetry.record({
      src: 'renderer',
      kind: 'renderer-error',
      scope: 'window.onerror',
      msg: 'a'.repeat(50_000),
      stack: 'Error: my\nsecret\n    at open (page.js:1:2)',
    })
  try {
    for (let event = 0; event < 150; event++) fail()
    const lines = readFileSync(home.telemetry, 'utf8').trim().split('\n')
    expect(lines).toHaveLength(100)
    expect(JSON.parse(lines[0]!).msg).toHaveLength(10_000)

    // 900 events of about 10,000 characters are some 9 MB. Two files that change over at 2 MiB
    // hold little more than 4 MB of them.
    for (minute = 1; minute < 10; minute++) for (let event = 0; event < 100; event++) fail()
    const bytes = statSync(home.telemetry).size + statSync(`${home.telemetry}.old`).size
    expect(bytes).toBeLessThan(5_000_000)

    isProtected = true
    // A new minute, so that the limit of 100 can't swallow this event.
    minute++
    fail()
    expect(
      JSON.parse(readFileSync(home.telemetry, 'utf8').trim().split('\n').at(-1)!),
    ).toMatchObject({
      msg: '',
      stack: '    at open (page.js:1:2)',
    })
  } finally {
    rmSync(home.root, { recursive: true })
  }
})

it('says once that nothing can be written, and again after it could', () => {
  const home = openHome(mkdtempSync(join(tmpdir(), 'zelkora-telemetry-')))
  const error = vi.fn()
  const context = { home, now: () => new Date(0), protection: unprotected, log: { error } }
  const telemetry = new Telemetry(context)
  const record = () => telemetry.record({ src: 'renderer', kind: 'longtask', ms: 99, name: 'self' })
  try {
    for (const failures of [1, 2]) {
      // A folder in the place of the file makes every write fail. Five failures in a row may log
      // one error.
      mkdirSync(home.telemetry)
      for (let event = 0; event < 5; event++) record()
      expect(error).toHaveBeenCalledTimes(failures)
      rmSync(home.telemetry, { recursive: true })
      // This write succeeds and ends the row of failures, so the second round logs again. The file
      // is then removed to make way for the next folder.
      record()
      rmSync(home.telemetry)
    }
  } finally {
    rmSync(home.root, { recursive: true })
  }
})
