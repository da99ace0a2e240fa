// MD5 of a text in UTF-8, as 32 hexadecimal digits: browsers have none. It tells whether two
// texts are the same, and protects nothing.

export function md5Hex(text: string): string {
  const message = new TextEncoder().encode(text)
  // The message, a single bit, zeros, and the length in bits: whole blocks of 64 bytes.
  const blocks = new DataView(new ArrayBuffer(Math.ceil((message.length + 9) / 64) * 64))
  new Uint8Array(blocks.buffer).set(message)
  blocks.setUint8(message.length, 0x80)
  blocks.setBigUint64(blocks.byteLength - 8, BigInt(message.length) * 8n, true)

  let [a0, b0, c0, d0] = [0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476]
  for (let start = 0; start < blocks.byteLength; start += 64) {
    let [a, b, c, d] = [a0, b0, c0, d0]
    for (let step = 0; step < 64; step++) {
      const round = step >> 4
      let mixed: number
      let word: number
      if (round === 0) {
        mixed = (b & c) | (~b & d)
        word = step
      } else if (round === 1) {
        mixed = (d & b) | (~d & c)
        word = 5 * step + 1
      } else if (round === 2) {
        mixed = b ^ c ^ d
        word = 3 * step + 5
      } else {
        mixed = c ^ (b | ~d)
        word = 7 * step
      }
      const sum =
        a + mixed + (SINES[step] as number) + blocks.getUint32(start + (word & 15) * 4, true)
      const bits = (TURNS[round] as readonly number[])[step & 3] as number
      a = d
      d = c
      c = b
      b = (b + ((sum << bits) | (sum >>> (32 - bits)))) | 0
    }
    a0 = (a0 + a) | 0
    b0 = (b0 + b) | 0
    c0 = (c0 + c) | 0
    d0 = (d0 + d) | 0
  }

  const digest = new DataView(new ArrayBuffer(16))
  for (const [at, word] of [a0, b0, c0, d0].entries()) digest.setInt32(at * 4, word, true)
  return hexOf(new Uint8Array(digest.buffer))
}

export function hexOf(bytes: Uint8Array): string {
  return Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('')
}

const SINES = Int32Array.from({ length: 64 }, (_, step) => Math.abs(Math.sin(step + 1)) * 2 ** 32)

const TURNS = [
  [7, 12, 17, 22],
  [5, 9, 14, 20],
  [4, 11, 16, 23],
  [6, 10, 15, 21],
]
