import { type JsonValidation, validateJson } from '../../../shared/code/structured/json-tools'
import { askWorker } from '../../ui'
import { computeHeavy, type HeavyStats } from '../editor/editor-stats'
import type { TextTask } from './text-worker'

// Going through all of a long text, as after each pause in the typing, would hold up whoever goes
// on writing: a worker does it.
const AT_ONCE_MAX_CHARS = 64_000

export function countText(text: string, tell: (found: HeavyStats) => void): void {
  if (text.length <= AT_ONCE_MAX_CHARS) tell(computeHeavy(text))
  else void ask<HeavyStats>({ kind: 'count', text }).then(tell)
}

export async function checkJson(text: string): Promise<JsonValidation> {
  return text.length <= AT_ONCE_MAX_CHARS ? validateJson(text) : ask({ kind: 'checkJson', text })
}

let worker: Worker | undefined

function ask<Answer>(task: TextTask): Promise<Answer> {
  worker ??= new Worker(new URL('./text-worker.ts', import.meta.url), { type: 'module' })
  return askWorker(worker, task)
}
