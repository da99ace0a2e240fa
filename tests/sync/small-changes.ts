import { mergeTexts } from '../../shared/merging/merge-texts'
import { type Change, changed } from '../merging/changes'
import { entriesOf, sayingOf } from '../merging/entries'
import { htmlOf, type Part, readPage } from '../merging/page'
import { changesAtOnce, saying } from '../merging/runs'
import { type Trouble, Verdict } from '../merging/verdict'
import { PAGES, Writer } from '../merging/writer'
import type { Device } from './device'
import { exchange, newPage, saveAsPage, startFleet, textOf } from './fleet'
import { Random } from './random'

const ROUNDS = 8
const KINDS = PAGES.filter(kind => kind !== 'text')

// 2 or 3 people change a few things in one page, without knowing of each other, and then exchange.
// Answers what is lost then, or stands there twice.
export async function changeAtOnce(seed: number): Promise<string[]> {
  const random = new Random(seed)
  const { devices, world } = await startFleet(random.oneIn(3) ? 3 : 2)
  const [first] = devices as [Device]
  const id = newPage(first, '')
  const troubles: string[] = []
  // What the page has said in the rounds before.
  const former = new Set<string>()
  for (let round = 0; round < ROUNDS && troubles.length === 0; round++) {
    const page = new Writer(random, 'o').page(random.pick(KINDS))
    first.invoke('items:update', { id, body: htmlOf(page) })
    await exchange(world, devices)
    const hands = changesAtOnce(page, ['a', 'b', 'c'].slice(0, devices.length), random)
    const asked = conflictsOf(devices)
    // Each has the page open, and it is saved now and then.
    const saves = hands.flatMap((changes, hand) =>
      savesOf(page, changes).map(save => [hand, save] as const),
    )
    const began = devices.map(() => htmlOf(page))
    let isTold = false
    while (saves.length > 0) {
      const hand = random.pick(saves)[0]
      const [[, body]] = saves.splice(
        saves.findIndex(([each]) => each === hand),
        1,
      ) as [[number, string]]
      world.time += 4000
      const [device, before] = [devices[hand] as Device, began[hand] ?? '']
      // Then the page says that the other text is in its history.
      isTold ||= mergeTexts(before, body, textOf(device, id), 'html') === null
      saveAsPage(device, id, before, body)
      began[hand] = body
      if (random.oneIn(3)) await random.pick(devices).cycle()
    }
    // What nobody can put together yet waits for two minutes.
    await exchange(world, devices, 5)
    const texts = devices.map(device => textOf(device, id))
    const pages = hands.map(changes => changed(page, changes))
    const tell = (trouble: string) =>
      troubles.push(
        [trouble, ...[page, ...pages, ...texts.map(text => readPage(text) ?? [])].map(saying)].join(
          '\n',
        ),
      )
    if (new Set(texts).size > 1) tell('the pages differ')
    const merged = readPage(texts[0] ?? '')
    // What they were asked about can be anything.
    const isAsked = isTold || conflictsOf(devices) > asked
    const judged = () =>
      merged ? new Verdict(page, pages).on(merged) : { kind: 'no page', about: '' }
    const trouble = isAsked ? null : judged()
    // Where one writes again what was deleted, and another that and more, it is taken for one line of both:
    // nobody's word is missing.
    const isInOther = ({ about, kind }: Trouble) =>
      kind === 'lost' && former.has(about) && merged?.some(part => isSaidIn(about, part))
    // What both have moved may stand in either order.
    if (trouble && trouble.kind !== 'order' && !isInOther(trouble))
      tell(`${trouble.kind}: ${trouble.about}`)
    for (const entry of [page, ...pages].flatMap(parts => entriesOf(parts)))
      former.add(sayingOf(entry))
  }
  for (const device of devices) device.close()
  return troubles
}

function isSaidIn(text: string, part: Part): boolean {
  return entriesOf([part]).some(entry => {
    const words = sayingOf(entry).split(' ')
    return text.split(' ').every(word => words.includes(word))
  })
}

// After each change, unless he takes back in the end what he wrote, ticked, moved or turned first: others can
// have heard of it.
function savesOf(page: readonly Part[], changes: readonly Change[]): string[] {
  const versions = changes.map((_, at) => changed(page, changes.slice(0, at + 1)))
  const linesOf = (parts: readonly Part[]) =>
    entriesOf(parts).flatMap(({ isDone, texts, where }) =>
      Object.values(texts).map(text => `${where} ${isDone} ${text}`),
    )
  const known = new Set([...linesOf(page), ...linesOf(versions.at(-1) ?? [])])
  const isLeft = versions.every(version => linesOf(version).every(line => known.has(line)))
  return (isLeft ? versions : versions.slice(-1)).map(htmlOf)
}

function conflictsOf(devices: readonly Device[]): number {
  return devices.flatMap(device => device.invoke('sync:conflicts-history', {})).length
}
