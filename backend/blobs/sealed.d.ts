// What it takes to read the frames of one file.
export interface SealedContent {
  /**
   * The frame key that openHead derives from the store's key and the file's salt, not the store's
   * key itself.
   */
  key: Uint8Array
  size: number
  // Damaged frames are read as zeros.
  isLenient?: boolean
}

export const HEAD_BYTES: number
export class DamagedContent extends Error {}
export function keyIdOf(key: Uint8Array): string
export function sealedWith(name: string, head: Buffer): string | null
export function openHead(
  name: string,
  head: Buffer,
  key: Uint8Array,
  fileBytes: number,
): SealedContent
export function sealedRange(size: number, from: number, to: number): { at: number; length: number }
/**
 * Expects exactly the bytes that sealedRange names for the same from and to; another length throws
 * DamagedContent, even when isLenient is set.
 */
export function openRange(content: SealedContent, from: number, to: number, bytes: Buffer): Buffer
export function readRange(file: number, content: SealedContent, from: number, to: number): Buffer
export class Sealer {
  constructor(key: Uint8Array)
  push(bytes: Uint8Array): Buffer
  end(name: string): { head: Buffer; rest: Buffer }
}
