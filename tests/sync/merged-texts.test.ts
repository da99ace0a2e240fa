/*
 * Lets small fleets of simulated devices write in one page or drawing at the same time, and checks
 * that the bodies end up as one text with nothing lost. A test starts a fleet, saves whole bodies
 * through the devices' own channels, passes them on with exchange or single cycle calls, and then
 * compares bodies, conflicts and versions. The order of saves and cycles is what tells the cases
 * apart: a device that hasn't cycled since another wrote still works from its older text. The last
 * test does the same with random steps and counts words instead of expecting one fixed text.
 */
import { AsyncLocalStorage } from 'node:async_hooks'
import { expect, it, vi } from 'vitest'
import { emptyScene, serializeExcalidrawDiagramBody } from '../../shared/pages/diagram-body'
import { textMark } from '../../shared/text/text-mark'
import type { Device } from './device'
import { exchange, newPage, startFleet, textOf } from './fleet'
import { Random } from './random'

/**
 * This is how many seeds the random test at the end runs for each row, and it stretches the time
 * limit too: the default of 5 gives 300,000 ms for a test.
 */
const SEEDS = Number(process.env.SEEDS ?? 5)
// A busy machine takes its time for them.
vi.setConfig({ testTimeout: SEEDS * 60_000 })

// A neighbour that hasn't updated can put the same texts together in another way.
const otherVersion = new AsyncLocalStorage<boolean>()
// Vitest hoists this call above the imports, so the factory may run before otherVersion has its
// value. That is why the store is read inside the returned function, when a merge takes place, and
// not in the factory itself.
vi.mock(import('../../shared/merging/merge-texts'), async original => {
  const { mergeTexts } = await original()
  return {
    mergeTexts: (base, one, other, ...more) => {
      const both = mergeTexts(base, one, other, ...more)
      // A text that equals one of the two sides goes through as it is. If that were turned round
      // as well, a device could make a new text out of one that was already agreed, and the rounds
      // might not come to rest.
      if (!otherVersion.getStore() || !both || both === one || both === other) return both
      // The lookbehind cuts after a closing tag and leaves the tag in place, so '<p>a</p><p>b</p>'
      // becomes '<p>b</p><p>a</p>' with its markup whole.
      const paragraphs = both.split(/(?<=<\/p>)/)
      return paragraphs.reverse().join('')
    },
  }
})

const p = (...texts: string[]) => texts.map(text => `<p>${text}</p>`).join('')

/**
 * The page is exchanged before the test gets it, so both devices hold the same text and their
 * later edits have a common beginning.
 */
async function startTwo(text: string) {
  const { world, devices } = await startFleet(2)
  const [one, other] = devices as [Device, Device]
  const page = newPage(one, text)
  await exchange(world, devices)
  // The whole body is sent, without began_from. A paragraph that is missing from it therefore
  // counts as taken out, as the T1 test relies on.
  const save = (device: Device, body: string) => device.invoke('items:update', { id: page, body })
  return { world, devices, one, other, page, save }
}

it('T7: what two devices wrote at once in one page stands in it, and nobody is asked', async () => {
  const { world, devices, one, other, page, save } = await startTwo('общее')
  save(one, p('общее', 'билеты'))
  save(other, p('общее и новое'))
  await exchange(world, devices)
  // Both go on from the result of the first exchange, 'общее и новое' and 'билеты', so the second
  // merge has to start from a merged text and not from the page's first one.
  save(one, p('общее и новое', 'билеты', 'паспорт'))
  save(other, p('совсем общее и новое', 'билеты'))
  await exchange(world, devices)
  for (const device of devices) {
    expect(textOf(device, page)).toBe(p('совсем общее и новое', 'билеты', 'паспорт'))
    // The history holds conflicts that have settled already, so an empty one also rules out a
    // conflict that came and went between the exchanges.
    expect(device.invoke('sync:conflicts-history', {})).toEqual([])
  }
})

it('T7: two devices agree on one text, though one would put it together in another way', async () => {
  const { world, devices, one, other, page, save } = await startTwo('общее')
  save(one, p('общее', 'билеты'))
  save(other, p('общее', 'паспорт'))
  // They read each other's texts, and then what the other has made of them.
  for (let round = 0; round < 3; round++) {
    world.time += 1000
    // The flag holds for one.cycle() and all that it awaits. The other cycle starts outside run,
    // so it merges in the plain way although both go on at the same time in one process.
    await Promise.all([otherVersion.run(true, () => one.cycle()), other.cycle()])
  }
  // Both added a paragraph in the same place, so either order would do. What counts is that the
  // devices end with the same one.
  expect(textOf(one, page)).toBe(textOf(other, page))
  expect(devices.flatMap(device => device.invoke('sync:conflicts-list'))).toEqual([])
})

it('T4: texts that meet first where nobody knows what they began from become one all the same', async () => {
  const { world, devices } = await startFleet(3)
  const [one, other, third] = devices as [Device, Device, Device]
  const page = newPage(one, 'общее')
  // The third device is left out here, so it has no copy of 'общее' from before the two edits.
  await exchange(world, [one, other])
  one.invoke('items:update', { id: page, body: p('общее', 'билеты') })
  other.invoke('items:update', { id: page, body: p('новое', 'общее') })
  await Promise.all([one.cycle(), other.cycle()])
  await third.cycle()
  await exchange(world, [other, one, third])
  for (const device of devices) {
    expect(textOf(device, page)).toBe(p('новое', 'общее', 'билеты'))
    expect(device.invoke('sync:conflicts-list')).toEqual([])
  }
  // Its page still shows what was written there.
  const began_from = textMark(p('новое', 'общее'))
  // The body lacks 'билеты', which the merge has brought in since. As began_from names the text
  // without it, the gap isn't read as a deletion and the paragraph stays.
  other.invoke('items:update', { id: page, body: p('новейшее', 'общее'), began_from })
  expect(textOf(other, page)).toBe(p('новейшее', 'общее', 'билеты'))
})

it('T7: a list that one deletes while two write in it stands there once', async () => {
  const { world, devices } = await startFleet(3)
  const [one, other, third] = devices as [Device, Device, Device]
  const list = (...entries: string[]) =>
    `<ul>${entries.map(entry => `<li>${p(entry)}</li>`).join('')}</ul>`
  const page = newPage(one, '')
  const save = (device: Device, body: string) => device.invoke('items:update', { id: page, body })
  save(one, p('дом') + list('хлеб', 'сыр'))
  await exchange(world, devices)
  save(one, p('дом'))
  // The deletion goes out alone, before the other two send their edits of the list.
  await one.cycle()
  save(other, p('дом') + list('хлеб белый', 'сыр'))
  save(third, p('дом') + list('хлеб', 'сыр мягкий'))
  // Both hear of the deletion before they hear of each other.
  await Promise.all([other.cycle(), third.cycle()])
  // By now both writers have set their edited list against the deletion. Two lists that came back
  // separately must be matched entry by entry, or the page would show 'хлеб' and 'сыр' twice.
  await exchange(world, devices)
  for (const device of devices) {
    expect(textOf(device, page)).toBe(p('дом') + list('хлеб белый', 'сыр мягкий'))
  }
})

it('T1: what was written here becomes a version when it goes, not while it stands', async () => {
  const { world, devices, one, other, page, save } = await startTwo('общее')
  const versions = () => one.invoke('versions:list', { itemId: page }).length
  save(one, p('общее', 'билеты'))
  save(other, p('общее и новое'))
  await exchange(world, devices)
  expect(versions()).toBe(1)
  // This is the same body as before, but the page holds 'билеты' by now, so saving it takes that
  // paragraph out. That loss is what raises the count from 1 to 2.
  save(other, p('общее и новое'))
  await exchange(world, devices)
  expect(versions()).toBe(2)
  expect(one.kept(page)).toContain('билеты')
})

it('T5: what came from elsewhere goes into the text that an open page saves', async () => {
  const { world, devices, one, other, page, save } = await startTwo('общее')
  save(other, p('общее и новое'))
  await exchange(world, devices)
  const began_from = textMark(p('общее'))
  const body = p('общее', 'билеты')
  // The stored text is 'общее и новое' while the body was typed from 'общее'. With the mark as the
  // beginning, the first paragraph comes from the store and 'билеты' from the body, and the reply
  // carries the merged text without waiting for a cycle.
  const stored = one.invoke('items:update', { id: page, body, began_from })
  expect(stored.body).toBe(p('общее и новое', 'билеты'))
  expect(one.invoke('sync:conflicts-history', {})).toEqual([])
})

it.each([
  ['a drawing', 0],
  ['a photo of megabytes', 2_000_000],
])('T7: what two devices drew at once in %s stands there, and nobody is asked', async (_, size) => {
  const { world, devices, one, other } = await startTwo('')
  // With size 0 the scene has no files. Otherwise the picture alone makes the body more than two
  // million characters long.
  const dataURL = `data:image/png;base64,${'A'.repeat(size)}`
  const scene = (...ids: string[]) => {
    const files = size > 0 ? { photo: { dataURL } } : {}
    return serializeExcalidrawDiagramBody({
      ...{ ...emptyScene(), files },
      elements: ids.map(id => ({ id })),
    })
  }
  const { id } = one.invoke('items:create', {
    ...{
      type: 'diagram',
      title: 'План',
      project_id: one.idsOf('projects')[0]!,
      body: scene('дом'),
    },
    prepend_note_date: false,
  })
  await exchange(world, devices)
  one.invoke('items:update', { id, body: scene('дом', 'сад') })
  other.invoke('items:update', { id, body: scene('дом', 'пруд') })
  await exchange(world, devices)
  for (const device of devices) {
    const shapes = textOf(device, id).match(/(?<="id": ")[^"]+/g)
    // The shapes are sorted since their order in the drawing may differ.
    expect(shapes?.sort()).toEqual(['дом', 'пруд', 'сад'])
    // The length doesn't depend on the order of the shapes, and it shows that the photo is there
    // whole and once without printing megabytes when the test fails.
    expect(textOf(device, id)).toHaveLength(scene('дом', 'пруд', 'сад').length)
    expect(device.invoke('sync:conflicts-history', {})).toEqual([])
  }
})

it('T4: nobody is asked about a drawing that a third device first saw as two others had changed it', async () => {
  const { world, devices } = await startFleet(3)
  const [one, other, third] = devices as [Device, Device, Device]
  const scene = (...elements: object[]) =>
    serializeExcalidrawDiagramBody({ ...emptyScene(), elements })
  const [pier, buoy] = [
    { id: 'pier', version: 1, x: 0 },
    { id: 'buoy', version: 1, x: 9 },
  ]
  const { id } = one.invoke('items:create', {
    ...{ type: 'diagram', title: 'Порт', project_id: one.idsOf('projects')[0]!, body: scene(pier) },
    prepend_note_date: false,
  })
  await exchange(world, [one, other])
  // The moved pier has version 2 against version 1 in the other drawing. A device without the
  // earlier drawing can't tell from a common beginning who moved it, yet x must end as 5 and not
  // 0.
  const moved = { ...pier, version: 2, x: 5 }
  one.invoke('items:update', { id, body: scene(pier, buoy) })
  other.invoke('items:update', { id, body: scene(moved) })
  await Promise.all([one.cycle(), other.cycle()])
  // It knows of no drawing that both went on from.
  await Promise.all([one.cycle(), other.cycle(), third.cycle()])
  await exchange(world, devices)
  for (const device of devices) {
    expect(textOf(device, id)).toBe(scene(moved, buoy))
    expect(device.invoke('sync:conflicts-list')).toEqual([])
  }
})

it('T2: a word that two changed costs nobody what else he wrote, and one of them is asked once', async () => {
  const { world, devices } = await startFleet(3)
  const [one, other] = devices as [Device, Device, Device]
  const page = newPage(one, '')
  one.invoke('items:update', { id: page, body: p('встреча в среду', 'чай') })
  await exchange(world, devices)
  const mine = p('встреча в четверг', 'чай', 'билеты')
  one.invoke('items:update', { id: page, body: mine })
  world.time += 1000
  // This is written a second later and changes the same word, so 'пятницу' stands in the page.
  // 'зелёный' and 'билеты' touch other places and both have to stay.
  other.invoke('items:update', { id: page, body: p('встреча в пятницу', 'зелёный чай') })
  await exchange(world, devices, 6)
  for (const device of devices) {
    expect(textOf(device, page)).toBe(p('встреча в пятницу', 'зелёный чай', 'билеты'))
    const versions = device.invoke('versions:list', { itemId: page })
    const texts = versions.map(({ id }) => device.invoke('versions:get', { id }).body)
    // The text with 'четверг' must be found among the versions on every device, not just on the
    // one that wrote it.
    expect(texts).toContain(mine)
  }
  const asked = devices.map(device => device.invoke('sync:conflicts-list').length)
  // The counts are in the order of the devices, so it is the second one that is asked, and the
  // third, which wrote nothing, is left alone.
  expect(asked).toEqual([0, 1, 0])
})

it('T4: a conflict settles by itself once the page holds what was lost', async () => {
  const { world, devices, one, other, save } = await startTwo('встреча в среду')
  save(other, p('встреча в четверг'))
  save(one, p('встреча во вторник'))
  await exchange(world, devices)
  const asked = () => devices.flatMap(device => device.invoke('sync:conflicts-list'))
  expect(asked()).toHaveLength(1)
  // The new text holds both 'четверг' and 'вторник', so there is nothing left to decide.
  for (const device of devices) save(device, p('встреча в четверг, нет, встреча во вторник'))
  await exchange(world, devices)
  expect(asked()).toEqual([])
  const settled = devices.flatMap(device => device.invoke('sync:conflicts-history', {}))
  expect(settled).toHaveLength(2)
  // So each is shown as one that nobody had to decide.
  for (const { createdAt, resolvedAt } of settled) expect(resolvedAt).toBe(createdAt)
})

it.each([
  [
    'T2: whoever writes on in a text that lost a conflict keeps all but the word in question',
    false,
  ],
  ['T5: who writes on in one that a save took the place of keeps that, too', true],
])('%s', async (_name, isRead) => {
  const { world, devices, one, other, page, save } = await startTwo('встреча в среду')
  save(one, p('встреча в четверг', 'билеты'))
  await one.cycle()
  world.time += 1000
  if (isRead) await other.cycle()
  // If the other device hasn't read yet, this is the mark of the text it has stored. If it has,
  // the mark is older than the stored text, like that of a page that stayed open meanwhile.
  const began_from = textMark(p('встреча в среду'))
  other.invoke('items:update', { id: page, body: p('встреча в пятницу'), began_from })
  await other.cycle()
  world.time += 1000
  // The first device hasn't heard of 'пятницу' yet and writes on in its own text, so 'паспорт' has
  // to find its way into whichever text stands.
  save(one, p('встреча в четверг', 'билеты', 'паспорт'))
  await exchange(world, devices)
  const meeting = isRead ? 'встреча в четверг' : 'встреча в пятницу'
  for (const device of devices) {
    expect(textOf(device, page)).toBe(p(meeting, 'билеты', 'паспорт'))
  }
  const asked = devices.flatMap(device => device.invoke('sync:conflicts-list'))
  // The one asked is the device whose word doesn't stand: the first when 'пятницу' stays, the
  // second when 'четверг' does.
  expect(asked.map(({ node }) => node)).toEqual([(isRead ? other : one).node()])
})

it.each([
  // In the first run they put their texts together more than ten times.
  [2, 'and nobody is asked', 43],
  [3, 'or ask about it', 1],
])('T7: %i devices that never pause have every word in the end, %s', async (count, _, first) => {
  // With the default of 5, two devices run seeds 43 to 47 and three run 1 to 5.
  for (let seed = first; seed < first + SEEDS; seed++) {
    const random = new Random(seed)
    const { world, devices } = await startFleet(count)
    const page = newPage(devices[0]!, 'общее')
    await exchange(world, devices)
    const words: string[] = []
    const deleted: string[] = []
    for (let step = 0; step < 60; step++) {
      world.time += 1000
      const device = random.pick(devices)
      if (random.oneIn(4)) await device.cycle()
      // None has read yet what the others write.
      else if (random.oneIn(6)) await Promise.all(devices.map(each => each.cycle()))
      else {
        // The number is the count of words so far, so no word comes twice unless a merge doubles
        // it.
        const word = `слово${words.length}`
        words.push(word)
        const paragraphs = textOf(device, page).split(/(?<=<\/p>)/)
        const at = random.below(paragraphs.length)
        // What is taken out is noted down, since its words may rightly be missing at the end. With
        // two devices nothing is deleted, which keeps that case strict.
        if (count === 3 && random.oneIn(8)) deleted.push(...paragraphs.splice(at, 1))
        // The word gets a paragraph of its own or goes to the front of the one at this place:
        // slice(3) drops the '<p>', so '<p>a</p>' becomes '<p>слово7. a</p>'. If the deletion left
        // nothing there, '</p>' closes a new paragraph.
        if (random.oneIn(2)) paragraphs.splice(at, 0, `<p>${word}.</p>`)
        else paragraphs[at] = `<p>${word}. ${paragraphs[at]?.slice(3) ?? '</p>'}`
        device.invoke('items:update', { id: page, body: paragraphs.join('') })
      }
    }
    await exchange(world, devices, 5)
    const [text, ...others] = devices.map(device => textOf(device, page))
    for (const other of others) expect(other).toBe(text)
    const asked = devices.flatMap(device =>
      device
        .invoke('sync:conflicts-list')
        .map(({ versionId }) => device.invoke('versions:get', { id: versionId }).body),
    )
    // One occurrence splits the text into two pieces, so more than two means a double. The full
    // stop keeps 'слово1' from matching in 'слово12'.
    const isTwice = (word: string) => text!.split(`${word}.`).length > 2
    if (count === 2) expect([...asked, ...words.filter(isTwice)]).toEqual([])
    // A word may stand in the page, in a text that somebody is asked about or in a deleted
    // paragraph. If it is in none of them, it was lost, and the next check names it.
    const found = new Set([text, ...asked, ...deleted].join('').match(/слово\d+/g))
    expect(words.filter(word => !found.has(word))).toEqual([])
    for (const device of devices) device.close()
  }
})
