import { openSource } from './open-source'
import type { Contents, ReadEntry, ReadJob, Source } from './source'
import { EmlReader } from './sources/eml'

// What a worker is asked for, and its answers, one after another.
export interface ImportWork {
  source: Source
  // Absent: only what the source holds.
  job?: ReadJob
  isPreview?: boolean
}

export interface ImportAnswer {
  contents?: Contents
  mail?: { subject: string; from: string; attachments: number }
  entries?: ReadEntry[]
}

const BATCH_ENTRIES = 100
const BATCH_CHARS = 512 * 1024

export async function* answerWork({
  isPreview,
  job,
  source,
}: ImportWork): AsyncGenerator<ImportAnswer> {
  if (isPreview) {
    yield { mail: await new EmlReader(source).preview() }
    return
  }
  const reader = openSource(source)
  try {
    if (!job) {
      yield { contents: sorted(await reader.list()) }
      return
    }
    let entries: ReadEntry[] = []
    let chars = 0
    for await (const entry of reader.read(job)) {
      entries.push(entry)
      if ('body' in entry) {
        chars += entry.body.length
        // Makes one string of the thousand pieces it was put together from: the collector would
        // else carry them all along until the batch is sent.
        entry.body.charCodeAt(0)
      }
      if (entries.length < BATCH_ENTRIES && chars < BATCH_CHARS) continue
      yield { entries }
      entries = []
      chars = 0
    }
    yield { entries }
  } finally {
    reader.close()
  }
}

function sorted(contents: Contents): Contents {
  const byName = new Intl.Collator('ru', { numeric: true })
  const compare = (a: { name: string }, b: { name: string }) => byName.compare(a.name, b.name)
  // Outer folders still come first: each stands behind those that were there before.
  return { ...contents, entries: contents.entries.toSorted(compare) }
}
