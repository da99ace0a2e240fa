import { heirOf } from './changed-parts'
import { placesOfSingle } from './long-differences'

type Texts = [base: string, one: string, other: string]

// One has put a line into a list or a frame, say, and the other has written in it: as if it had said
// that from the beginning, so that only the move is left to be merged. Null: there is none.
export function withEditsFromTheStart(texts: Readonly<Texts>): Texts | null {
  const now = [...texts] as Texts
  for (const [writer, mover] of [
    [1, 2],
    [2, 1],
  ] as const) {
    const [old, written, moved] = [texts[0], texts[writer], texts[mover]].map(linesOf)
    if (!old || !written || !moved || old.size * written.size > MAX_PAIRS) return null
    const heirs = [...written.keys()].filter(line => !old.has(line))
    for (const line of old.keys()) {
      if (written.has(line) || !moved.has(line)) continue
      const heir = heirOf(line, heirs)
      if (heir === null) continue
      const [text = ''] = heirs.splice(heir, 1)
      for (const place of [0, mover] as const) now[place] = now[place].replace(line, () => text)
    }
  }
  return now[0] === texts[0] ? null : now
}

const MAX_PAIRS = 250_000

// The lines that stand there once, with their places.
function linesOf(html: string): Map<string, number> {
  const lines = html.match(/<(p|h[1-3])(?: [^>]*)?>.*?<\/\1>/gs) ?? []
  return placesOfSingle(lines.filter(line => /[\p{L}\p{N}]/u.test(line.replace(/<[^>]*>/g, ''))))
}
