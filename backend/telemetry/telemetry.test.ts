import { mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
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

    for (minute = 1; minute < 10; minute++) for (let event = 0; event < 100; event++) fail()
    const bytes = statSync(home.telemetry).size + statSync(`${home.telemetry}.old`).size
    expect(bytes).toBeLessThan(5_000_000)

    isProtected = true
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
