/*
 * Checks the placing of cards, the bending of lines, their end points and the arrow keys, with the
 * card size the graph really uses. Overlap is tried on many random but repeatable graphs, the rest
 * on small ones whose numbers can be worked out by hand.
 */
import { expect, it } from 'vitest'
import { computeEdgeBows, edgeId, exitPoint } from './bows'
import { cardToward } from './card-keys'
import { CONNECTIONS_NODE_H, CONNECTIONS_NODE_W, layoutRadialPositions, type Point } from './layout'

const box = { width: CONNECTIONS_NODE_W, height: CONNECTIONS_NODE_H }

// The same numbers for the same seed.
function randomFrom(seed: number): () => number {
  let state = seed
  return () => {
    // The product stays below 2 ** 53, so the arithmetic is exact and a seed gives the same graph
    // on any machine.
    state = (state * 1664525 + 1013904223) % 2 ** 32
    return state / 2 ** 32
  }
}

// As the backend answers: up to 40 items linked with the focus, up to 80 one step beyond.
function randomGraph(seed: number) {
  const random = randomFrom(seed)
  // Squaring favours small counts: for 40, a draw of 0.5 gives 10 rather than 20. `most` itself
  // can still come up.
  const upTo = (most: number) => Math.floor(random() ** 2 * (most + 1))
  const first = Array.from({ length: upTo(40) }, (_, at) => `a${at}`)
  const second = first.length > 0 ? Array.from({ length: upTo(80) }, (_, at) => `b${at}`) : []
  const toRight = random()
  // Sometimes all hang on a few.
  const hubs = Math.max(1, upTo(first.length))
  const edges = [
    ...first.map(id =>
      random() < toRight ? { source: 'focus', target: id } : { source: id, target: 'focus' },
    ),
    ...second.flatMap(id => {
      const other = first[Math.floor(random() * hubs)]
      // About one in ten stays without a parent, to try the cards that are placed at the bottom
      // right.
      return other && random() > 0.1 ? [{ source: id, target: other }] : []
    }),
  ]
  const nodes = [
    { id: 'focus', depth: 0 },
    ...first.map(id => ({ id, depth: 1 })),
    ...second.map(id => ({ id, depth: 2 })),
  ]
  return { nodes, edges }
}

it('never lays one card over another', () => {
  for (let seed = 0; seed < 2000; seed++) {
    const { nodes, edges } = randomGraph(seed)
    const placed = [...layoutRadialPositions(nodes, edges, 'focus')]
    // A card left out would overlap nothing and go unnoticed below.
    expect(placed.length).toBe(nodes.length)
    for (const [at, [id, a]] of placed.entries()) {
      for (const [other, b] of placed.slice(at + 1)) {
        // Two cards need a gap in one direction only: centres 208 apart across, or 42 apart in
        // height.
        const isApart =
          Math.abs(a.x - b.x) >= box.width + 8 || Math.abs(a.y - b.y) >= box.height + 6
        if (!isApart) expect.fail(`graph ${seed}: ${id} and ${other} overlap`)
      }
    }
  }
})

it('puts what the focus refers to on the right, and what lies beyond behind its parent', () => {
  const nodes = ['focus', 'both', 'from', 'child', 'lost'].map((id, at) => ({
    id,
    depth: [0, 1, 1, 2, 2][at]!,
  }))
  // `both` is linked in both directions, and the link from the focus decides its side. `child`
  // hangs on `from` although the link points away from the parent.
  const edges = [
    { source: 'both', target: 'focus' },
    { source: 'focus', target: 'both' },
    { source: 'from', target: 'focus' },
    { source: 'from', target: 'child' },
  ]
  const centers = layoutRadialPositions(nodes, edges, 'focus')
  expect(centers.get('focus')).toEqual({ x: 0, y: 0 })
  expect(centers.get('both')!.x).toBeGreaterThan(0)
  expect(centers.get('from')!.x).toBeLessThan(0)
  expect(centers.get('child')!.x).toBeLessThan(centers.get('from')!.x)
  expect(centers.get('child')!.y).toBeCloseTo(centers.get('from')!.y)
  // Without a parent: at the bottom of the right side.
  expect(centers.get('lost')!.x).toBeGreaterThan(0)
  // The second ring has a radius of 590 here, and its lowest place is at 92% of that, about 543.
  expect(centers.get('lost')!.y).toBeGreaterThan(box.height)
})

it('leads by arrow keys along an arc, and from it to the next one', () => {
  const arc = ['a', 'b', 'c', 'd']
  const nodes = [{ id: 'focus', depth: 0 }, ...arc.map(id => ({ id, depth: 1 }))]
  const edges = arc.map(target => ({ source: 'focus', target }))
  const centers = layoutRadialPositions(nodes, edges, 'focus')
  // The four cards stand at heights -117, -39, 39 and 117, and `b` lies some 20 further right than
  // `a`. That is less than the 100 a step sideways takes, so right from `a` finds nothing.
  const cards = [...centers].map(([id, position]) => ({ id, position }))
  expect(cardToward(cards, 'a', 'ArrowDown')).toBe('b')
  expect(cardToward(cards, 'b', 'ArrowLeft')).toBe('focus')
  expect(cardToward(cards, 'a', 'ArrowRight')).toBeNull()
})

it('bends a line around the card between its ends', () => {
  const edge = { source: 'a', target: 'b' }
  const ends: [string, Point][] = [
    ['a', { x: 0, y: 0 }],
    ['b', { x: 800, y: 0 }],
  ]
  const free = computeEdgeBows(new Map(ends), [edge], box).get(edgeId(edge))!
  const between = new Map([...ends, ['between', { x: 400, y: 0 }]])
  const bent = computeEdgeBows(between, [edge], box).get(edgeId(edge))!
  // It ends at the sides of the cards.
  expect(Math.abs(free)).toBeLessThan(box.height / 2)
  // The card with its margin reaches 30 from the straight line. The first bow of 8 runs into it,
  // the next of 44 passes.
  expect(Math.abs(bent)).toBeGreaterThan(box.height / 2 + 12)
})

// The rectangle reaches 10 to the side and 5 up from its middle: towards (100, 0) the way is cut
// to a tenth, while (3, 2) lies inside and is kept.
it.each([
  ['leaves at the side', { x: 100, y: 0 }, { x: 10, y: 0 }],
  ['leaves at the top', { x: 0, y: -100 }, { x: 0, y: -5 }],
  ['stays inside with the point', { x: 3, y: 2 }, { x: 3, y: 2 }],
])('a line %s', (_name, toward, at) => {
  const { x, y } = exitPoint({ x: -10, y: -5, width: 20, height: 10 }, toward)
  expect([x, y]).toEqual([expect.closeTo(at.x), expect.closeTo(at.y)])
})
