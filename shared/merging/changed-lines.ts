import { longDifferences } from '../lists/long-differences'
import { commonValues } from '../text/common-ends'
import { type Change, MAX_CELLS, type Parts, Unmergeable } from './merge-sequences'

// Which lines of code are gone and which have come, told as Git tells it. Of equal lines beside each other
// any could be the new one: there it is one that stands instead of a line that is gone, or else the last.
export function changedLines(old: Parts, now: Parts): Change[] {
  const { start, end } = commonValues(old, now)
  const [before, after] = [old, now].map(lines => lines.slice(start, lines.length - end))
  const differences = longDifferences(before!, after!, MAX_CELLS)
  if (!differences) throw new Unmergeable()
  const [gone, come] = [new Uint8Array(old.length), new Uint8Array(now.length)]
  for (const { from, to, start: first, end: last } of differences) {
    gone.fill(1, start + from, start + to)
    come.fill(1, start + first, start + last)
  }
  settle(old, gone, come)
  settle(now, come, gone)
  return changesBy(gone, come, now)
}

// Moves each row of changed lines along equal ones.
function settle(lines: Parts, changed: Uint8Array, others: Uint8Array): void {
  const isInstead = besideKept(others)
  // How many lines before the row are kept.
  let kept = 0
  for (let from = 0; from < lines.length; from++) {
    if (!changed[from]) {
      kept += 1
      continue
    }
    let to = from
    while (changed[to]) to += 1
    const back = () => {
      if (from === 0 || lines[from - 1] !== lines[to - 1]) return false
      changed[--from] = 1
      changed[--to] = 0
      while (changed[from - 1]) from -= 1
      kept -= 1
      return true
    }
    const on = () => {
      if (to === lines.length || lines[from] !== lines[to]) return false
      changed[from++] = 0
      changed[to++] = 1
      while (changed[to]) to += 1
      kept += 1
      return true
    }
    // Two rows that meet can go further together.
    for (let length = 0; length !== to - from; ) {
      length = to - from
      while (back());
      while (on());
    }
    while (!isInstead[kept] && back());
    if (!isInstead[kept]) while (on());
    from = to - 1
  }
}

// Whether there are changed lines behind so many that are kept.
function besideKept(changed: Uint8Array): Uint8Array {
  const found = new Uint8Array(changed.length + 1)
  let kept = 0
  for (const isChanged of changed) {
    if (isChanged) found[kept] = 1
    else kept += 1
  }
  return found
}

function changesBy(gone: Uint8Array, come: Uint8Array, now: Parts): Change[] {
  const changes: Change[] = []
  for (let [at, next] = [0, 0]; at < gone.length || next < come.length; at++, next++) {
    const [from, start] = [at, next]
    while (gone[at]) at += 1
    while (come[next]) next += 1
    if (at > from || next > start) changes.push({ from, to: at, parts: now.slice(start, next) })
  }
  return changes
}
