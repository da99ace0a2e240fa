import type { Stats } from 'node:fs'
import { stat, statfs } from 'node:fs/promises'
import { dirname } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

// Node has four threads for all its work on files, for the keys of passwords too. A disk that hangs,
// as that of a server does which is gone, keeps each one that asks it. So it is asked once, whoever
// waits, and for nothing below a folder before that has answered.
interface Question {
  since: number
  // The number of the disk on which the path lies.
  answer: Promise<number>
}

const questions = new Map<string, Question>()

// A disk that sleeps needs ten seconds.
const PATIENCE_MS = 20 * 1000
// What some systems say after minutes. Anything else is an answer.
const UNREACHABLE = new Set(['EHOSTDOWN', 'EHOSTUNREACH', 'EIO', 'ENOTCONN', 'ETIMEDOUT'])

// To be waited for before anything else is asked there. Rejects when its server can't be reached.
export async function hasAnswered(path: string): Promise<void> {
  await ask(path).answer
}

// For whoever can't wait for ever. While it hangs nobody waits twice.
export function answersSoon(path: string, patienceMs = PATIENCE_MS): Promise<boolean> {
  const { answer, since } = ask(path)
  const restMs = Math.max(0, since + patienceMs - performance.now())
  return Promise.race([
    answer.then(
      () => true,
      () => false,
    ),
    sleep(restMs, false, { ref: false }),
  ])
}

// Null: nothing is there, or its disk doesn't answer.
export async function statSoon(path: string): Promise<Stats | null> {
  return (await answersSoon(path)) ? stat(path).catch(() => null) : null
}

function ask(path: string): Question {
  const known = questions.get(path)
  if (known) return known
  const question = { since: performance.now(), answer: diskOf(path) }
  questions.set(path, question)
  const forget = () => questions.delete(path)
  question.answer.then(forget, forget)
  return question
}

async function diskOf(path: string): Promise<number> {
  const parent = dirname(path)
  const above = parent === path ? -1 : await ask(parent).answer
  try {
    const { dev } = await stat(path)
    // What the system remembers it tells for a minute after the server has gone. This it has to ask.
    if (dev !== above) await statfs(path)
    return dev
  } catch (error) {
    if (UNREACHABLE.has((error as NodeJS.ErrnoException).code ?? '')) throw error
    return above
  }
}
