// SHA-256, in base64. A page's own digest answers later, and a preview's content policy
// needs the value at once.

export function sha256Base64(text: string): string {
  const message = new TextEncoder().encode(text)
  // The message, a single bit, zeros, and the length in bits: whole blocks of 64 bytes.
  const blocks = new DataView(new ArrayBuffer(Math.ceil((message.length + 9) / 64) * 64))
  new Uint8Array(blocks.buffer).set(message)
  blocks.setUint8(message.length, 0x80)
  blocks.setUint32(blocks.byteLength - 4, message.length * 8)

  const state = PRIMES.slice(0, 8).map(prime => fractionBits(Math.sqrt(prime)))
  for (let at = 0; at < blocks.byteLength; at += 64) addBlock(state, blocks, at)
  return base64(state.flatMap(word => [word >>> 24, word >>> 16, word >>> 8, word]))
}

const PRIMES = firstPrimes(64)
const ROUND_WORDS = PRIMES.map(prime => fractionBits(Math.cbrt(prime)))

function addBlock(state: number[], blocks: DataView, start: number): void {
  const schedule: number[] = []
  let [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0, g = 0, h = 0] = state
  for (const [round, roundWord] of ROUND_WORDS.entries()) {
    const word = round < 16 ? blocks.getInt32(start + round * 4) : nextWord(schedule, round)
    schedule.push(word)
    const choice = (e & f) ^ (~e & g)
    const majority = (a & b) ^ (a & c) ^ (b & c)
    const added = h + (turn(e, 6) ^ turn(e, 11) ^ turn(e, 25)) + choice + roundWord + word
    const top = added + (turn(a, 2) ^ turn(a, 13) ^ turn(a, 22)) + majority
    ;[a, b, c, d, e, f, g, h] = [top | 0, a, b, c, (d + added) | 0, e, f, g]
  }
  for (const [at, word] of [a, b, c, d, e, f, g, h].entries()) {
    state[at] = ((state[at] ?? 0) + word) | 0
  }
}

function nextWord(schedule: readonly number[], round: number): number {
  const before = (distance: number) => schedule[round - distance] ?? 0
  const far = turn(before(15), 7) ^ turn(before(15), 18) ^ (before(15) >>> 3)
  const near = turn(before(2), 17) ^ turn(before(2), 19) ^ (before(2) >>> 10)
  return (before(16) + far + before(7) + near) | 0
}

function turn(word: number, bits: number): number {
  return (word >>> bits) | (word << (32 - bits))
}

function fractionBits(value: number): number {
  return ((value % 1) * 2 ** 32) | 0
}

function firstPrimes(count: number): number[] {
  const primes: number[] = []
  for (let next = 2; primes.length < count; next++) {
    if (primes.every(prime => next % prime !== 0)) primes.push(next)
  }
  return primes
}

function base64(bytes: readonly number[]): string {
  const letters = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/'
  let text = ''
  for (let at = 0; at < bytes.length; at += 3) {
    const [first = 0, second = 0, third = 0] = bytes.slice(at, at + 3).map(byte => byte & 255)
    const group = (first << 16) | (second << 8) | third
    for (const shift of [18, 12, 6, 0]) text += letters[(group >> shift) & 63]
  }
  const missing = (3 - (bytes.length % 3)) % 3
  return text.slice(0, text.length - missing) + '='.repeat(missing)
}
