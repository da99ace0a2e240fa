// What a line can say that several have changed. None: that can only be a conflict.
export function joinedLines(old: string, texts: readonly string[]): string[] {
  const changed = [...new Set(texts)].filter(text => text !== old)
  const [one, ...others] = changed
  if (one === undefined) return [old]
  if (others.length === 0) return [one]
  const joined = changed.flatMap((text, at) =>
    joinedLines(old, changed.toSpliced(at, 1)).flatMap(rest => joinedPair(old, text, rest)),
  )
  return [...new Set(joined)]
}

interface Edit {
  from: number
  to: number
  come: readonly string[]
}

function joinedPair(old: string, one: string, other: string): string[] {
  const splitAtBlanks = (text: string) => (text === '' ? [] : text.split(' '))
  const [words, mine, theirs] = [old, one, other].map(splitAtBlanks) as [
    string[],
    string[],
    string[],
  ]
  const edits = [editOf(words, mine), editOf(words, theirs)] as const
  const [first, second] = edits
  const meets = first.from < second.to && second.from < first.to
  const isSamePlace = first.from === second.from && first.to === second.to
  const joined: string[] = []
  // Each has a line of its own.
  if (old === '') joined.push(`${one}\n${other}`, `${other}\n${one}`)
  // One has typed on what the other has, too.
  if (holdsAll(mine, theirs) && !isAdded(first, second)) joined.push(one)
  if (holdsAll(theirs, mine) && !isAdded(first, second)) joined.push(other)
  if (isAdded(first, second) && isSamePlace) {
    // All that the other has put there, and more.
    if (holdsRow(first.come, second.come)) joined.push(one)
    if (holdsRow(second.come, first.come)) joined.push(other)
    joined.push(withEdit(words, { ...first, come: [...first.come, ...second.come] }).join(' '))
    joined.push(withEdit(words, { ...first, come: [...second.come, ...first.come] }).join(' '))
  } else if (meets || isSamePlace) {
    const letters = joinedLetters(old, one, other)
    if (letters !== null) joined.push(letters)
  } else if (!isOnePlace(words, first, second)) {
    const [before, behind] =
      first.to <= second.from && first.from < second.to ? edits : [second, first]
    joined.push(withEdit(withEdit(words, behind), before).join(' '))
  }
  return [...joined, ...joinedApart(words, editsOf(words, mine), editsOf(words, theirs))]
}

// Each has changed other words of it, whichever stands first of what both have put into one place.
function joinedApart(old: readonly string[], mine: readonly Edit[], theirs: readonly Edit[]) {
  // A word stays that one has deleted and the other has mended, or at the end of a line, has written before.
  const isKept = (gone: Edit) => (by: Edit) =>
    by.come.length > 0 &&
    by.from < gone.to &&
    (gone.from < by.to || (gone.to === old.length && gone.from === by.from))
  const without = (edits: readonly Edit[], others: readonly Edit[]) =>
    edits.filter(edit => edit.come.length > 0 || !others.some(isKept(edit)))
  // What both have changed in the same way.
  const isSame = (edit: Edit) => (each: Edit) =>
    each.from === edit.from && each.to === edit.to && each.come.join() === edit.come.join()
  const own = theirs.filter(edit => !mine.some(isSame(edit)))
  const [one, other] = [without(mine, own), without(own, mine)]
  const isApart = (mine: Edit, theirs: Edit) => {
    const meets = mine.from < theirs.to && theirs.from < mine.to
    return !meets && !isOnePlace(old, mine, theirs)
  }
  if (!one.every(mine => other.every(theirs => isApart(mine, theirs)))) return []
  return [
    [...one, ...other],
    [...other, ...one],
    [...one, ...other].sort((mine, theirs) => (mine.come.join() < theirs.come.join() ? -1 : 1)),
  ].map(edits =>
    edits
      .sort((mine, theirs) => mine.from - theirs.from || mine.to - theirs.to)
      .reduceRight(withEdit, old)
      .join(' '),
  )
}

// With the words between them that are left.
function editsOf(old: readonly string[], now: readonly string[], start = 0): Edit[] {
  const { come, from, to } = editOf(old, now)
  const gone = old.slice(from, to)
  const at = gone.findIndex(word => come.includes(word))
  if (at < 0)
    return gone.length + come.length > 0 ? [{ from: start + from, to: start + to, come }] : []
  const next = come.indexOf(gone[at] ?? '')
  return [
    ...editsOf(gone.slice(0, at), come.slice(0, next), start + from),
    ...editsOf(gone.slice(at + 1), come.slice(next + 1), start + from + at + 1),
  ]
}

function editOf(old: readonly string[], now: readonly string[]): Edit {
  let from = 0
  while (from < old.length && from < now.length && old[from] === now[from]) from += 1
  let end = 0
  const most = Math.min(old.length, now.length) - from
  while (end < most && old.at(-1 - end) === now.at(-1 - end)) end += 1
  return { from, to: old.length - end, come: now.slice(from, now.length - end) }
}

function withEdit(words: readonly string[], { come, from, to }: Edit): string[] {
  return words.toSpliced(from, to - from, ...come)
}

function isAdded(...edits: readonly Edit[]): boolean {
  return edits.every(({ from, to }) => from === to)
}

function holdsAll(words: readonly string[], others: readonly string[]): boolean {
  return others.every(word => words.includes(word))
}

function holdsRow(words: readonly string[], others: readonly string[]): boolean {
  return ` ${words.join(' ')} `.includes(` ${others.join(' ')} `)
}

// Two neighbours, each replaced by another hand: a sum, a day or a name that nobody wrote. A letter
// mended in one of them changes nothing of that.
function isOnePlace(words: readonly string[], one: Edit, other: Edit): boolean {
  const isBeside = one.to === other.from || other.to === one.from
  const isReplaced = ({ come, from, to }: Edit) =>
    from < to && come.length > 0 && !isMended(words.slice(from, to).join(' '), come.join(' '))
  return isBeside && isReplaced(one) && isReplaced(other)
}

function isMended(old: string, now: string): boolean {
  return /^\p{L}+$/u.test(old) && (now.startsWith(old) || now.endsWith(old))
}

// Both ends of one word, say.
function joinedLetters(old: string, one: string, other: string): string | null {
  const edits = [one, other].map(text => editOf([...old], [...text])) as [Edit, Edit]
  const [before, behind] = edits.sort((mine, theirs) => mine.from - theirs.from)
  if (before.to >= behind.from || /\d/.test(old.slice(before.from, behind.to))) return null
  return withEdit(withEdit([...old], behind), before).join('')
}
