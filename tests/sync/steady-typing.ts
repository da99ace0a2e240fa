import { Device } from './device'
import { newPage, saveAsPage, textOf } from './fleet'
import { Random } from './random'
import { SlowFiles } from './slow-files'
import { createWorld } from './world'

const MINUTE_MS = 60_000
// How long a cloud program can take for a file.
const DELAYS_MS = [MINUTE_MS / 2, 2 * MINUTE_MS, 10 * MINUTE_MS, 60 * MINUTE_MS]
const SAVES = 150

// 2 or 3 people write in one page without a pause, each in a paragraph of his own, and the exchange
// is slow. Answers what is wrong once all has arrived.
export async function typeSteadily(seed: number): Promise<string[]> {
  const random = new Random(seed)
  const shared = new SlowFiles(random)
  const world = createWorld(random, shared)
  shared.now = () => world.time
  const names = random.oneIn(3) ? ['Анна', 'Борис', 'Вера'] : ['Анна', 'Борис']
  const devices = names.map(() => Device.create(world))
  const [first, ...others] = devices as [Device, ...Device[]]
  await first.found()
  for (const other of others) await other.join(first)
  const longestMs = random.pick(DELAYS_MS)
  shared.longestMs = longestMs
  // Until nobody writes any more. They can put two texts together ten times in a row.
  const settle = async () => {
    for (let round = 0; round < 30; round++) {
      const { writes } = shared
      // What others are about to put together is waited for.
      world.time += longestMs + 2 * MINUTE_MS
      for (const device of devices) await device.cycle()
      if (shared.writes === writes) return true
    }
    return false
  }

  const page = newPage(first, names.join('</p><p>'))
  await settle()
  const typists = devices.map((device, at) => new Typist(device, page, names[at] ?? ''))
  for (let save = 0; save < SAVES; save++) {
    world.time += 4000
    for (const typist of typists) {
      if (random.oneIn(10)) typist.takeBack(1 + random.below(3))
      typist.type(1 + random.below(20))
      if (random.oneIn(4)) await typist.device.cycle()
    }
  }
  const problems = (await settle()) ? [] : ['they never come to rest']

  const [text = '', ...texts] = devices.map(device => textOf(device, page))
  if (texts.some(each => each !== text)) problems.push('the pages differ')
  const asked = devices.flatMap(device =>
    device
      .invoke('sync:conflicts-list')
      .map(({ versionId }) => device.invoke('versions:get', { id: versionId }).body ?? ''),
  )
  // A third one can know a text by what the second made of it alone.
  if (devices.length === 2 && asked.length > 0) problems.push(`${asked.length} questions`)
  for (const typist of typists) problems.push(...typist.missingIn([text, ...asked]))
  for (const device of devices) device.close()
  return problems
}

// Has the page open all the time, and writes on and on in a paragraph that begins with his name.
class Typist {
  private shown: string
  // The word, or as much of it as is typed, behind which his caret stands. It stays there when words
  // come from elsewhere behind it.
  private last = ''
  // What he wants to see there. Of the last word the rest isn't typed yet.
  private words: string[] = []
  private rest = ''
  private count = 0

  constructor(
    readonly device: Device,
    private readonly page: string,
    private readonly name: string,
  ) {
    this.shown = textOf(device, page)
  }

  // A save can come in the middle of a word.
  type(letters: number): void {
    let typed = ''
    while (typed.length < letters) {
      if (this.rest === '') typed += ` ${this.nextWord()}`
      typed += this.rest[0]
      this.rest = this.rest.slice(1)
    }
    this.change(text => text + typed)
  }

  takeBack(count: number): void {
    this.rest = ''
    const gone = this.words.splice(-count)
    if (gone.length > 0) this.change(text => text.split(' ').slice(0, -gone.length).join(' '))
  }

  missingIn(texts: readonly string[]): string[] {
    const found = new Set(texts.flatMap(text => this.paragraphIn(text).split(' ')))
    const whole = this.rest === '' ? this.words : this.words.slice(0, -1)
    return whole.filter(word => !found.has(word)).map(word => `${this.name} lost ${word}`)
  }

  // Answers its first letter.
  private nextWord(): string {
    this.count += 1
    const digits = String(this.count * 7919)
    const word = digits.replace(/\d/g, digit => 'абвгдежзик'[Number(digit)] ?? '') + this.name
    this.words.push(word)
    this.rest = word.slice(1)
    return word.slice(0, 1)
  }

  private paragraphIn(text: string): string {
    return text.match(new RegExp(`(?<=<p>)${this.name}[^<]*`))?.[0] ?? ''
  }

  private change(edit: (text: string) => string): void {
    const words = this.paragraphIn(this.shown).split(' ')
    const caret = words.lastIndexOf(this.last) + 1 || words.length
    const before = words.slice(0, caret).join(' ')
    const after = edit(before)
    this.last = after.split(' ').at(-1) ?? ''
    const body = this.shown.replace(before, after)
    this.shown = saveAsPage(this.device, this.page, this.shown, body)
  }
}
