import type { Stats } from 'node:fs'
import { stat, statfs } from 'node:fs/promises'
import { dirname } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { mounts } from './mount'

// Node has four threads for all its work on files, for the keys of passwords too. A disk that hangs,
// as that of a server does which is gone, keeps each one that asks it. So it is asked once, whoever
// waits, and for nothing below a folder before that has answered.
interface Question {
  // Of the first one that still waits, for this path or a folder above.
  since: number
  // Null: nothing can be seen there.
  answer: Promise<Stats | null>
}

const questions = new Map<string, Question>()

// A disk that sleeps needs ten seconds.
export const PATIENCE_MS = 20 * 1000
// What some systems say after minutes. Anything else is an answer.
const UNREACHABLE = new Set(['EHOSTDOWN', 'EHOSTUNREACH', 'EIO', 'ENOTCONN', 'ETIMEDOUT'])

// To be waited for before anything else is asked there. Rejects when its server can't be reached.
export async function hasAnswered(path: string): Promise<void> {
  await ask(path).answer
}

// For work below a folder that can be done twice. What a disk was asked that hung is never answered once
// it is mounted anew: so it is asked again.
export async function answerFrom<Answer>(
  folder: string,
  work: () => Promise<Answer>,
): Promise<Answer> {
  const answer = work()
  if (!(await isMountedAnew(folder, answer))) return answer
  await hasAnswered(folder)
  return answerFrom(folder, work)
}

// For whoever can't wait for ever. Undefined: its disk doesn't answer. While it hangs nobody waits twice.
export function statSoon(
  path: string,
  patienceMs = PATIENCE_MS,
): Promise<Stats | null | undefined> {
  const { answer, since } = ask(path)
  const restMs = Math.max(0, since + patienceMs - performance.now())
  return Promise.race([answer.catch(() => undefined), sleep(restMs, undefined, { ref: false })])
}

export async function answersSoon(path: string): Promise<boolean> {
  return (await statSoon(path)) !== undefined
}

function ask(path: string): Question {
  const known = questions.get(path)
  if (known) return known
  const answer = look(path)
  const since = questions.get(dirname(path))?.since ?? performance.now()
  const question = { since, answer }
  questions.set(path, question)
  const forget = () => questions.delete(path)
  question.answer.then(forget, forget)
  return question
}

async function look(path: string): Promise<Stats | null> {
  const parent = dirname(path)
  const above = parent === path ? null : await ask(parent).answer
  const answer = lookAt(path, above)
  return (await isMountedAnew(path, answer)) ? look(path) : answer
}

async function lookAt(path: string, above: Stats | null): Promise<Stats | null> {
  let found: Stats | null = null
  try {
    found = await stat(path)
    // What the system remembers it tells for a minute after the server has gone. This it has to ask.
    if (found.dev !== above?.dev) await statfs(path)
  } catch (error) {
    if (UNREACHABLE.has((error as NodeJS.ErrnoException).code ?? '')) throw error
  }
  return found
}

// Questions that are open for more than a second. Some stay so, each with its thread.
let silent = 0
// One thread is left for everything else.
const MOST_SILENT = 3

// Whether another disk was mounted in the place of one that doesn't answer, and now never will.
async function isMountedAnew(path: string, answer: Promise<unknown>): Promise<boolean> {
  // Without the answer itself: it can be long, and would stay in memory for that second.
  const isOver = answer.then(
    () => true,
    () => true,
  )
  const isOverSoon = () => Promise.race([isOver, sleep(1000, false, { ref: false })])
  if (await isOverSoon()) return false
  silent++
  isOver.then(() => silent--)
  const former = mounts()
  const places = [...former.keys()]
  const isBack = () => {
    const now = mounts()
    const isAnother = (place: string) => now.has(place) && now.get(place) !== former.get(place)
    if (places.some(place => `${path}/`.startsWith(`${place}/`) && isAnother(place))) return true
    // A path that shows none can be a link to one. Nobody tells which without asking: all must be back.
    return !former.has(path) && places.every(place => now.has(place)) && places.some(isAnother)
  }
  while (silent >= MOST_SILENT || !isBack()) {
    if (await isOverSoon()) return false
  }
  return true
}
