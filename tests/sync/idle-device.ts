/*
 * Plays a seeded random session in which two or three devices type into their own named places of
 * one page, and returns what went wrong as strings. `wanted` holds what each writer typed last,
 * and `shown` the page as each device has it open; a save is built on `shown`, not on the stored
 * page. After each save or cycle the stored words are compared with `wanted`, and open conflicts
 * are looked for on all devices. Final rounds of exchange must leave all devices showing the same
 * page.
 */
import {
  emptyScene,
  parseDiagramItemBody,
  serializeExcalidrawDiagramBody,
} from '../../shared/pages/diagram-body'
import { Device } from './device'
import { exchange, saveAsPage, textOf } from './fleet'
import { Random } from './random'
import { SlowFiles } from './slow-files'
import { createWorld } from './world'

const SAVES = 40
const SECOND_MS = 1000
const NAMES = ['Anna', 'Boris', 'Clara']

const row = (name: string) => `<tr><td><p>${name}:</p></td><td><p>3</p></td></tr>`
/**
 * In each body the three names stand with a colon, since `Anna:` is how a writer finds his place.
 * The other rows and items only lie in between.
 */
const pages: Record<string, string> = {
  prose: '<p>Above</p><p>Anna:</p><p>Between them</p><p>Boris:</p><p>Clara:</p><p>End</p>',
  list: '<ul><li><p>milk</p></li><li><p>Anna:</p></li><li><p>bread</p></li><li><p>Boris:</p></li><li><p>tea</p></li><li><p>Clara:</p></li></ul>',
  table: `<table class="note-table"><tbody>${['Carl', 'Anna', 'Dora', 'Boris', 'Emil', 'Clara'].map(row).join('')}</tbody></table>`,
  drawing: serializeExcalidrawDiagramBody({
    ...emptyScene(),
    elements: NAMES.map(id => ({ id, type: 'text', text: `${id}:`, version: 1 })),
  }),
}

// Two write in one page, or three, each in a place of his own, and now and then begin their last word
// anew. A third device of two only exchanges. Answers who was asked, and whose words went back.
export async function lieThere(seed: number): Promise<string[]> {
  const random = new Random(seed)
  const files = new SlowFiles(random)
  const world = createWorld(random, files)
  files.now = () => world.time
  const devices = [Device.create(world), Device.create(world), Device.create(world)] as const
  const [first, ...others] = devices
  await first.found()
  for (const other of others) await other.join(first)
  files.longestMs = 5 * SECOND_MS
  const kind = random.pick(Object.keys(pages))
  const { id } = first.invoke('items:create', {
    ...{ type: kind === 'drawing' ? 'diagram' : 'note', title: 'Page', body: pages[kind] },
    ...{ project_id: first.idsOf('projects')[0] as string, prepend_note_date: false },
  })
  await exchange(world, [...devices])

  const shown = devices.map(device => textOf(device, id))
  const writers = random.oneIn(3) ? NAMES : NAMES.slice(0, 2)
  const wanted = writers.map(() => '')
  const troubles = new Set<string>()
  const look = () => {
    for (const [at, name] of writers.entries()) {
      const text = writtenBy(name, textOf(devices[at] as Device, id))
      if (text !== wanted[at]) troubles.add(`${kind}: ${name} has "${text}", not "${wanted[at]}"`)
    }
    for (const device of devices) {
      if (device.invoke('sync:conflicts-list').length > 0)
        troubles.add(`${kind}: somebody is asked`)
    }
  }
  const cycle = async (at: number) => {
    await devices[at]?.cycle()
    // The open page takes over what came.
    shown[at] = textOf(devices[at] as Device, id)
    look()
  }
  for (let save = 0; save < SAVES; save++) {
    world.time += SECOND_MS
    if (random.oneIn(2)) await cycle(random.below(devices.length))
    else {
      const at = random.below(writers.length)
      const name = writers[at] as string
      // From `ab cd`, a popped word leaves `ab`; the letters `ef` then give `ab ef` as a new word
      // or `abef` as more of the old one. An empty string splits into one empty word, so the first
      // text may begin with a space, which the trim takes off.
      const words = (wanted[at] ?? '').split(' ')
      if (random.oneIn(3)) words.pop()
      const letters = Array.from({ length: 1 + random.below(4) }, () => random.pick([...'abcdef']))
      const isNew = words.length === 0 || random.oneIn(6)
      const text = isNew
        ? [...words, letters.join('')].join(' ')
        : words.join(' ') + letters.join('')
      wanted[at] = text.trim()
      const body = written(kind, shown[at] ?? '', name, wanted[at])
      shown[at] = saveAsPage(devices[at] as Device, id, shown[at] ?? '', body)
      look()
    }
  }
  // Thirty seconds a round outlast the longest delay of five set above, so late files can still
  // arrive before the pages are compared.
  for (let round = 0; round < 12; round++) {
    world.time += 30 * SECOND_MS
    for (const at of devices.keys()) await cycle(at)
  }
  if (new Set(shown).size > 1) troubles.add(`${kind}: the pages differ`)
  for (const device of devices) device.close()
  return [...troubles]
}

/**
 * Reads up to the first character that is neither a small letter nor a space, such as the next
 * tag. A lost name gives `?`, which equals no wanted text and so counts as a trouble.
 */
function writtenBy(name: string, body: string): string {
  return new RegExp(`${name}:([a-z ]*)`).exec(body)?.[1] ?? '?'
}

function written(kind: string, body: string, name: string, words: string): string {
  const text = `${name}:${words}`
  if (kind !== 'drawing') return body.replace(new RegExp(`${name}:[a-z ]*`), text)
  const scene = parseDiagramItemBody(body)
  if (scene.kind !== 'excalidraw') throw new Error('No drawing')
  const elements = (scene.payload.elements as { id: string; version: number }[]).map(shape =>
    shape.id === name ? { ...shape, text, version: shape.version + 1 } : shape,
  )
  return serializeExcalidrawDiagramBody({ ...scene.payload, elements })
}
