/*
 * Runs each comparison in a worker of its own, which ends with its answer, or earlier when the
 * texts change or the component goes.
 */
import { useEffect, useState } from 'react'
import type { ItemVersion } from '../../shared/records'
import type { ComparedTexts, ComparedVersions } from './compare-worker'

// Undefined until the texts are compared, null when they are too large for it.
export function useTextDiff(older: ItemVersion, newer: ItemVersion): ComparedTexts | undefined {
  // The pair is kept with its lines, so that a result for earlier texts is never returned for new
  // ones. Versions are compared by identity: an equal copy starts a new comparison.
  const [found, setFound] = useState<{ of: ItemVersion[]; lines: ComparedTexts }>()
  useEffect(() => {
    const worker = new Worker(new URL('./compare-worker.ts', import.meta.url), { type: 'module' })
    worker.onmessage = ({ data }: MessageEvent<ComparedTexts>) => {
      setFound({ of: [older, newer], lines: data })
      worker.terminate()
    }
    worker.postMessage({ older, newer } satisfies ComparedVersions)
    return () => worker.terminate()
  }, [older, newer])
  return found?.of[0] === older && found.of[1] === newer ? found.lines : undefined
}
