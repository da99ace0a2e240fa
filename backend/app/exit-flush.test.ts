/*
 * Drives ExitFlush through a stub context that records the ids of its questions and counts its
 * toasts. The fake timers also move Date.now, which serves as uptime, so waits of up to a minute
 * pass at once and stay in step with the deadlines. Tests play the pages themselves, with heard,
 * pageGone and complete.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { Sender } from '../basis'
import { ExitFlush } from './exit-flush'

const page: Sender = { id: 'one', page: 'main' }
const other: Sender = { id: 'two', page: 'main' }

let exit: ExitFlush
let asked: string[]
let toasts: number
let result: boolean | undefined

beforeEach(() => {
  vi.useFakeTimers()
  asked = []
  toasts = 0
  result = undefined
  exit = new ExitFlush({
    emit: (name: string, payload: unknown) => {
      if (name === 'app:flush-saves') asked.push((payload as { id: string }).id)
      if (name === 'app:toast') toasts++
    },
    uptime: () => Date.now(),
    host: { window: { show: async () => {} } },
    settings: { onDevice: () => ({ uiLocale: 'ru' }) },
    log: { error: () => {} },
  } as unknown as ConstructorParameters<typeof ExitFlush>[0])
})
afterEach(() => {
  vi.useRealTimers()
})

/**
 * Doesn't wait for the answer: `result` stays undefined as long as the question is open.
 */
function flush() {
  exit.flush().then(isSaved => {
    result = isSaved
  })
}

/**
 * The async variant also runs promise callbacks, so pass(0) is enough to let an answer that was
 * just given reach `result`.
 */
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)

describe('flush', () => {
  it('waits for nothing without a page', async () => {
    exit.heard({ id: 'small', page: 'capture' })
    expect(await exit.flush()).toBe(true)
    expect(asked).toEqual([])
  })

  it('waits for the page of an open window that is cut off', async () => {
    exit.heard(page)
    exit.pageGone(page.id)
    exit.mayClose(true).then(mayClose => {
      result = mayClose
    })
    await pass(5)
    expect(result).toBeUndefined()
    // The returning page takes the place of the cut-off one and is asked again under the same id,
    // so asked[0] still fits.
    exit.heard(page)
    exit.complete(asked[0]!, true, page.id)
    await pass(0)
    expect(result).toBe(true)

    exit.pageGone(page.id)
    const answer = exit.mayClose(true)
    await pass(15)
    expect(await answer).toBe(false)
  })

  it('waits for the answer of every page', async () => {
    exit.heard(page)
    exit.heard(other)
    flush()
    exit.complete('an old question', true, page.id)
    exit.complete(asked[0]!, true, page.id)
    await pass(1)
    expect(result).toBeUndefined()
    // One page that could not save makes the whole answer false.
    exit.complete(asked[0]!, false, other.id)
    await pass(0)
    expect(result).toBe(false)
  })

  it('gives a page time as long as it sends something, but not for ever', async () => {
    exit.heard(page)
    flush()
    await pass(14)
    // Starts the 15 seconds of silence anew: 14 + 14 is still within them, one second more is not.
    exit.heard(page)
    await pass(14)
    expect(result).toBeUndefined()
    await pass(1)
    expect(result).toBe(false)

    flush()
    result = undefined
    // The last sign of life comes at 50 seconds and would allow 65, but the limit of 60 for the
    // whole run cuts that short.
    for (let second = 0; second < 60; second += 10) {
      expect(result).toBeUndefined()
      exit.heard(page)
      await pass(10)
    }
    expect(result).toBe(false)
  })

  it('asks a page again that lost its connection, and lets a closed one go', async () => {
    exit.heard(page)
    flush()
    exit.pageGone(page.id)
    await pass(1)
    exit.heard(page)
    expect(asked).toHaveLength(2)
    await pass(10)
    expect(result).toBeUndefined()
    // Gone for good this time: after 3 seconds nobody is waited for, and no page has reported a
    // failure, so the answer is true.
    exit.pageGone(page.id)
    await pass(3)
    expect(result).toBe(true)
  })
})

describe('closing with unsaved text', () => {
  async function close(): Promise<boolean> {
    const answer = exit.mayClose()
    // The question is already out here, for mayClose runs up to it without a pause.
    exit.complete(asked.at(-1)!, false, page.id)
    return answer
  }

  it('is called off once, and goes through when repeated within a minute', async () => {
    exit.heard(page)
    expect(await close()).toBe(false)
    expect(toasts).toBe(1)
    // 61 seconds are past the minute, so the next close is refused and warned about again. The one
    // 59 seconds after that goes through.
    await pass(61)
    expect(await close()).toBe(false)
    await pass(59)
    expect(await close()).toBe(true)
    expect(toasts).toBe(2)
  })

  it('takes an impatient second click for the same close', async () => {
    exit.heard(page)
    const answers = Promise.all([exit.mayClose(), exit.mayClose()])
    exit.complete(asked[0]!, false, page.id)
    expect(await answers).toEqual([false, false])
    expect(toasts).toBe(1)
  })
})
