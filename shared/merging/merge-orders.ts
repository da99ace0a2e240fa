import { longestRise } from '../lists/longest-rise'
import { isSameValue } from '../lists/same-value'

// Orders of ids that several hands have changed, put together.

interface Orders {
  // What both went on from.
  began: readonly string[]
  // The later one.
  mine: readonly string[]
  stored: readonly string[]
}

// All ids of either. Of those that all three know, each stands before whatever one of the two has put it
// before: such wishes never contradict each other. What both dragged goes where the later one has it.
export function mergeOrders({ began, mine, stored }: Orders): string[] {
  const known = among(among(began, mine), stored)
  const order = bothWishes({
    began: known,
    mine: among(mine, known),
    stored: among(stored, known),
  })
  return withOthers(withOthers(order, stored), mine)
}

function bothWishes({ began, mine, stored }: Orders): readonly string[] {
  if (isSameValue(mine, began)) return stored
  if (isSameValue(stored, began) || isSameValue(stored, mine)) return mine
  const theirs = draggedIn(stored, began)
  const both = new Set([...draggedIn(mine, began)].filter(id => theirs.has(id)))
  const wishes = [mine, moveAmong(stored, began, both)].map(placesIn)
  const order: string[][] = []
  for (const run of runsIn(began, wishes)) {
    const at = order.findIndex(([other]) =>
      wishes.some(places => places.get(run[0]!)! < places.get(other!)!),
    )
    order.splice(at < 0 ? order.length : at, 0, run)
  }
  return order.flat()
}

// What stands together in all orders stays together: of thousands of ids there are only a few such runs.
function runsIn(
  began: readonly string[],
  orders: readonly ReadonlyMap<string, number>[],
): string[][] {
  const runs: string[][] = []
  for (const id of began) {
    const run = runs.at(-1)
    const last = run?.at(-1)
    const isNext = last && orders.every(places => places.get(id) === places.get(last)! + 1)
    if (run && isNext) run.push(id)
    else runs.push([id])
  }
  return runs
}

// With the ids that only the second order has, behind the same neighbour.
function withOthers(first: readonly string[], second: readonly string[]): string[] {
  const known = new Set(first)
  return moveAmong(first, second, new Set(second.filter(id => !known.has(id))))
}

// The stored order, with the moved ids where the wanted order has them: behind the same neighbour,
// and behind what others have put there. Those that come first stand before the first neighbour that
// both orders know. Ids that are new to the stored order are moved ones, too.
export function moveAmong(
  stored: readonly string[],
  wanted: readonly string[],
  moved: ReadonlySet<string>,
): string[] {
  const standing = new Set(stored.filter(id => !moved.has(id)))
  const behind = new Map<string, string[]>()
  const first: string[] = []
  let row = first
  for (const id of wanted) {
    if (moved.has(id)) row.push(id)
    else if (standing.has(id)) {
      row = []
      behind.set(id, row)
    }
  }
  const order: string[] = []
  let waiting: readonly string[] = first
  for (const id of standing) {
    const next = behind.get(id)
    if (next) {
      // There can be more of them than a call takes.
      for (const each of waiting) order.push(each)
      waiting = next
    }
    order.push(id)
  }
  return [...order, ...waiting]
}

// The same for what somebody has just dragged. Where its neighbours have changed places meanwhile it
// stands before the second one if it would stay where it was behind the first.
export function dropAmong(
  stored: readonly string[],
  wanted: readonly string[],
  dragged: ReadonlySet<string>,
): string[] {
  const order = moveAmong(stored, wanted, dragged)
  if (!isSameValue(order, stored)) return order
  if (isSameValue(among(stored, wanted), among(wanted, stored))) return order
  return moveAmong(stored.toReversed(), wanted.toReversed(), dragged).toReversed()
}

// `stored`: by which value each stands. Those with the same one stand as they were shown.
export function asShown(
  stored: ReadonlyMap<string, unknown>,
  shown: readonly string[],
): readonly string[] {
  const places = placesIn(shown)
  const values = [...new Set(stored.values())]
  const runs = new Map(values.map((value, run) => [value, run]))
  const run = (id: string) => runs.get(stored.get(id))!
  const place = (id: string) => places.get(id) ?? shown.length
  return [...stored.keys()].sort((a, b) => run(a) - run(b) || place(a) - place(b))
}

// As few as lead from the one order to the other. Of two neighbours that changed places nobody can tell
// which one was dragged: neither counts.
function draggedIn(order: readonly string[], began: readonly string[]): Set<string> {
  const places = placesIn(began)
  const rise = order.map(id => places.get(id)!)
  const kept = longestRise(rise)
  const keptBackwards = longestRise(rise.map(place => -place).reverse())
  return new Set(
    order.filter((_, index) => !kept.has(index) && !keptBackwards.has(order.length - 1 - index)),
  )
}

function among(order: readonly string[], others: readonly string[]): string[] {
  const ids = new Set(others)
  return order.filter(id => ids.has(id))
}

function placesIn(order: readonly string[]): ReadonlyMap<string, number> {
  return new Map(order.map((id, place) => [id, place]))
}
