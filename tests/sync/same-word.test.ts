/*
 * Lets 2 to 4 devices rewrite the same hour in one page while random words are typed around it. In
 * each of three rounds every device sets its own hour, then 12 steps type or sync at random before
 * an exchange. After a longer exchange the copies must be equal, with each word there exactly once
 * and a single hour left.
 */
import { expect, it } from 'vitest'
import { exchange, newPage, startFleet, textOf } from './fleet'
import { Random } from './random'

// As in the histories.
const [first = 1, last = first] = (process.env.SYNC_SEEDS ?? '1-8').split('-').map(Number)
/**
 * "5" runs seed 5 alone, "3-6" runs 3, 4, 5 and 6.
 */
const seeds = Array.from({ length: last - first + 1 }, (_, index) => first + index)

const p = (...lines: string[]) => lines.map(line => `<p>${line}</p>`).join('')

it.each(seeds)('T2: the hour that all have changed costs no other word, run %i', async seed => {
  const random = new Random(seed)
  const { world, devices } = await startFleet(2 + (seed % 3))
  const page = newPage(devices[0]!, '')
  devices[0]!.invoke('items:update', { id: page, body: p('автобус в 8:30', 'Адлер', 'Брандт') })
  await exchange(world, devices)
  const words: string[] = []
  for (let round = 0; round < 3; round++) {
    for (const [index, device] of devices.entries()) {
      world.time += 1000
      // No two devices agree within a round: in round 1 the device at index 2 writes 11:12 or
      // 11:32.
      const hour = `${10 + round}:${10 + index + random.below(2) * 20}`
      const body = textOf(device, page).replace(/\d+:\d+/, hour)
      device.invoke('items:update', { id: page, body })
    }
    for (let step = 0; step < 12; step++) {
      world.time += 1000
      const device = random.pick(devices)
      if (random.oneIn(3)) {
        await device.cycle()
        continue
      }
      // The closing letter keeps word 1 from being found inside word 10.
      const word = `гость${words.length}к`
      words.push(word)
      const lines = textOf(device, page).split(/(?<=<\/p>)/)
      // Starting at 1 keeps typed words out of the paragraph with the hour.
      const at = 1 + random.below(lines.length - 1)
      if (random.oneIn(2)) lines.splice(at, 0, p(word))
      else lines[at] = lines[at]!.replace('</p>', ` ${word}</p>`)
      device.invoke('items:update', { id: page, body: lines.join('') })
    }
    await exchange(world, devices, 3)
  }
  await exchange(world, devices, 8)
  const texts = devices.map(device => textOf(device, page))
  expect(new Set(texts).size).toBe(1)
  // Splitting gives two pieces for a word that stands there once, one if it is lost, three if
  // doubled.
  expect(words.filter(word => texts[0]!.split(word).length !== 2)).toEqual([])
  expect(texts[0]!.match(/\d+:\d+/g)).toHaveLength(1)
})
