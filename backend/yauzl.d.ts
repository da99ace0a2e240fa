import type { Readable } from 'node:stream'

// What the library has and its types don't know yet.
declare module 'yauzl' {
  interface ZipFile {
    eachEntry(): AsyncIterable<Entry>
    openReadStreamPromise(entry: Entry): Promise<Readable>
  }
  export function openPromise(path: string): Promise<ZipFile>
  export function fromBufferPromise(buffer: Buffer): Promise<ZipFile>
}
