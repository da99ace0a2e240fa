import { describe, expect, it } from 'vitest'
import { decodeFrame, encodeFrame } from './frames'

function sent(payload: unknown): unknown {
  const frame = decodeFrame(encodeFrame({ kind: 'event', name: 'test', payload }))
  return frame.kind === 'event' ? frame.payload : frame
}

const bytes = Uint8Array.of(0, 255, 10)

describe('wire format', () => {
  it.each<[string, unknown]>([
    ['nothing', undefined],
    ['null', null],
    ['text with half a character', 'до \ud83d после'],
    [
      'long texts',
      { body: `\ufeff"ё😀\\\n\0`.repeat(2000), list: ['x'.repeat(10_000), 'y'], bytes },
    ],
    ['bytes alone', bytes],
    ['empty bytes', new Uint8Array()],
    [
      'bytes at several places',
      { files: [{ bytes, name: 'a' }, { bytes: Uint8Array.of(7) }], n: null },
    ],
    [
      'fields named like those of a frame',
      { kind: 'answer', id: 1, places: [], path: ['bytes'], size: 3 },
    ],
    ['the same beside bytes', [[{ path: ['0'], size: 3 }], [null, [null]], bytes]],
    ['a field named __proto__', JSON.parse('{"__proto__":{"admin":true},"constructor":null}')],
  ])('brings over %s', (_name, value) => {
    expect(sent(value)).toStrictEqual(value)
  })

  it('brings over bytes below a field named __proto__', () => {
    const value = Object.defineProperty({}, '__proto__', { value: { bytes }, enumerable: true })
    const received = sent(value) as object
    expect(Object.getPrototypeOf(received)).toBe(Object.prototype)
    expect(Object.getOwnPropertyDescriptor(received, '__proto__')?.value).toEqual({ bytes })
  })

  it('leaves an absent field absent, never null', () => {
    expect(Object.keys(sent({ id: 'a', body: undefined, title: null }) as object)).toEqual([
      'id',
      'title',
    ])
  })

  it('gives the bytes a memory of their own and leaves the sent value alone', () => {
    const value = { bytes: Buffer.from('abc') }
    const received = sent(value) as { bytes: Uint8Array }
    expect(received.bytes.constructor).toBe(Uint8Array)
    expect(received.bytes.buffer.byteLength).toBe(3)
    expect(value.bytes.toString()).toBe('abc')
  })

  it('refuses a place that leads into a prototype', () => {
    const head = new TextEncoder().encode(
      JSON.stringify([
        { kind: 'event', name: 'x' },
        [{ path: ['__proto__', 'polluted'], size: 1 }],
      ]),
    )
    const message = new Uint8Array(4 + head.length + 1)
    new DataView(message.buffer).setUint32(0, head.length, true)
    message.set(head, 4)
    expect(() => decodeFrame(message)).toThrow()
    expect('polluted' in {}).toBe(false)
  })
})
