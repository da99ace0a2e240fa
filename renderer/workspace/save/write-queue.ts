// The writes of one item run one after the other, whoever starts them: a request that
// overtook another would put an older text over a newer one.

const tails = new Map<string, Promise<unknown>>()

export function enqueueTabWrite<Result>(
  itemId: string,
  write: () => Promise<Result>,
): Promise<Result> {
  const result = (tails.get(itemId) ?? Promise.resolve()).then(write)
  const tail = result.then(
    () => release(),
    () => release(),
  )
  const release = () => {
    if (tails.get(itemId) === tail) tails.delete(itemId)
  }
  tails.set(itemId, tail)
  return result
}

const writes = new Map<string, number>()

export function noteWrite(itemId: string): void {
  writes.set(itemId, (writes.get(itemId) ?? 0) + 1)
}

// Called before an item is read. The answer tells whether a write has left since: then
// what was read may be older than the text of its tab.
export function watchWrites(itemId: string): () => boolean {
  const before = writes.get(itemId)
  return () => writes.get(itemId) !== before
}
