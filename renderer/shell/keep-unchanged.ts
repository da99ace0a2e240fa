// `next` with every part of `before` that says the same: what draws them can skip them.
// For JSON values.
export function keepUnchanged<Value>(before: unknown, next: Value): Value {
  return merge(before, next) as Value
}

function merge(before: unknown, next: unknown): unknown {
  if (before === next || !isObject(before) || !isObject(next)) return next
  if (Array.isArray(before) && Array.isArray(next)) return mergeList(before, next)
  return Array.isArray(before) || Array.isArray(next) ? next : mergeRecord(before, next)
}

function mergeRecord(before: Fields, next: Fields): Fields {
  let isSame = true
  let surplus = 0
  for (const key in next) {
    const value = merge(before[key], next[key])
    next[key] = value
    if (value !== before[key]) isSame = false
    surplus += 1
  }
  for (const _ in before) surplus -= 1
  return isSame && surplus === 0 ? before : next
}

// Rows are found by their id: a new one moves all that follow it.
function mergeList(before: unknown[], next: unknown[]): unknown[] {
  let byId: Map<unknown, unknown> | null = null
  let isSame = before.length === next.length
  for (let place = 0; place < next.length; place++) {
    const id = idOf(next[place])
    let known = before[place]
    if (id !== undefined && idOf(known) !== id) {
      byId ??= new Map(before.map(row => [idOf(row), row]))
      known = byId.get(id)
    }
    const value = merge(known, next[place])
    next[place] = value
    if (value !== before[place]) isSame = false
  }
  return isSame ? before : next
}

type Fields = Record<string, unknown>

function isObject(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null
}

function idOf(value: unknown): unknown {
  return isObject(value) ? value.id : undefined
}
