// Of several earlier texts the one that has most of what both texts have and `base` hasn't: the first of
// them where others have as much. Null: none has any of it.
export function textWithMissing(
  base: string,
  one: string,
  other: string,
  earlier: readonly string[],
): string | null {
  if (earlier.length === 0) return null
  const missing = commonIn(wordsBeyond(one, base), wordsBeyond(other, base))
  if (missing.length === 0) return null
  let [found, most]: [string | null, number] = [null, 0]
  for (const text of earlier) {
    const count = commonIn(missing, wordsBeyond(text, base)).length
    if (count > most) [found, most] = [text, count]
  }
  return found
}

// Each as often as the text has it more than the other one.
function wordsBeyond(text: string, other: string): string[] {
  const [now, before] = [text, other].map(each => each.split(/[<\n]/)) as [string[], string[]]
  return beyond(beyond(now, before).flatMap(wordsIn), beyond(before, now).flatMap(wordsIn))
}

// Short ones are in all that anybody writes, unless nothing else stands there. Pictures and drawings are known
// by their ids.
function wordsIn(piece: string): string[] {
  const text = piece.slice(piece.indexOf('>') + 1)
  const words = text.match(/[\p{L}\p{N}]{3,}/gu) ?? text.match(/^.*\p{L}{2}.*$/u) ?? []
  return [...words, ...(piece.match(/(?<=-id=")[^"]+/g) ?? [])]
}

export function beyond(list: readonly string[], other: readonly string[]): string[] {
  const takes = takerOf(other)
  return list.filter(each => !takes(each))
}

export function commonIn(list: readonly string[], other: readonly string[]): string[] {
  return list.filter(takerOf(other))
}

// Whether the list has one more of them.
export function takerOf(list: readonly string[]): (each: string) => boolean {
  const counts = new Map<string, number>()
  for (const each of list) counts.set(each, (counts.get(each) ?? 0) + 1)
  return each => {
    const count = counts.get(each) ?? 0
    if (count > 0) counts.set(each, count - 1)
    return count > 0
  }
}
