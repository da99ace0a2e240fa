import type { SearchQuery } from '@codemirror/search'
import type { TriedExpression } from './expression-worker'

// Some expressions take a text longer than anybody waits, and nothing ends them where they have begun. So
// each goes through it in a worker first.
const PATIENCE_MS = 2000

// Answers how to end it, too.
export function tryExpression(
  { search, caseSensitive }: Pick<SearchQuery, 'search' | 'caseSensitive'>,
  texts: readonly string[],
  tell: (isQuick: boolean) => void,
): () => void {
  const worker = new Worker(new URL('./expression-worker.ts', import.meta.url), { type: 'module' })
  let patience: ReturnType<typeof setTimeout> | undefined
  const end = () => {
    clearTimeout(patience)
    worker.terminate()
  }
  const answer = (isQuick: boolean) => {
    end()
    tell(isQuick)
  }
  // Its own start doesn't count.
  worker.onmessage = ({ data: step }: MessageEvent<'begun' | 'through'>) => {
    if (step === 'through') answer(true)
    else patience = setTimeout(answer, PATIENCE_MS, false)
  }
  worker.postMessage({ search, caseSensitive, texts } satisfies TriedExpression)
  return end
}
