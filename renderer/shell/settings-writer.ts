// Settings that follow the user's typing or dragging: the latest write runs after a
// quiet time, writes never overlap, and leaving the program can wait for them.

// Starts a save and answers when it is stored. It reads the values when it runs.
export type SettingsWrite = () => Promise<unknown>

export interface DebouncedSettingsWriter {
  // Runs after the delay, in place of the write armed before.
  arm(run: SettingsWrite): void
  cancel(): void
  // Runs as soon as the writes before it have settled.
  write(run: SettingsWrite): Promise<void>
  // Runs an armed write now. With none, answers when the last one has settled, and
  // fails if that one ran from its delay and nobody has heard of its failure yet.
  flush(): Promise<void>
}

export function createDebouncedSettingsWriter(delayMs: number): DebouncedSettingsWriter {
  let timer: ReturnType<typeof setTimeout> | undefined
  let armed: SettingsWrite | null = null
  let running = 0
  // Settles with the last queued write and never fails.
  let tail: Promise<void> = Promise.resolve()
  let report: Promise<void> = tail

  function enqueue(run: SettingsWrite): Promise<void> {
    const start = async () => {
      await run()
    }
    const result = running === 0 ? start() : tail.then(start)
    running += 1
    tail = result.then(swallow, swallow).then(() => {
      running -= 1
    })
    return result
  }

  function cancel(): void {
    clearTimeout(timer)
    armed = null
  }

  function write(run: SettingsWrite): Promise<void> {
    const result = enqueue(run)
    report = tail
    return result
  }

  return {
    arm(run) {
      cancel()
      armed = run
      timer = setTimeout(() => {
        armed = null
        report = enqueue(run)
        // The next flush tells of a failure; until then it is not an unhandled one.
        report.catch(swallow)
      }, delayMs)
    },
    cancel,
    write,
    flush() {
      if (armed) {
        const run = armed
        cancel()
        return write(run)
      }
      const pending = report
      report = tail
      return pending
    },
  }
}

type Flush = () => Promise<unknown>

const flushes = new Map<string, Flush>()

// Names a writer that may hold an unsent write. A late unregister leaves alone what was
// registered under the name since.
export function registerPendingSettingsFlush(name: string, flush: Flush): () => void {
  flushes.set(name, flush)
  return () => {
    if (flushes.get(name) === flush) flushes.delete(name)
  }
}

// True when nothing was lost.
export async function flushPendingSettingsWrites(): Promise<boolean> {
  const names = [...flushes.keys()]
  const outcomes = await Promise.allSettled([...flushes.values()].map(async flush => flush()))
  outcomes.forEach((outcome, index) => {
    if (outcome.status === 'fulfilled') return
    console.error(`[выход] запись настроек «${names[index]}» не сохранена:`, outcome.reason)
  })
  return outcomes.every(outcome => outcome.status === 'fulfilled')
}

function swallow(): void {}
