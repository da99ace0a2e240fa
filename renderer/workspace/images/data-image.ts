import { MAX_DATA_IMAGE_BASE64_LENGTH } from '../../../shared/limits'

// Pictures that stand in the text itself, as base64.

export function isDataImageUrl(address: string): boolean {
  return /^data:image\/[a-z0-9.+-]+;base64,/i.test(address)
}

// Asked before anything is decoded.
export function isDataImageTooLarge(address: string): boolean {
  return address.length - address.indexOf(',') - 1 > MAX_DATA_IMAGE_BASE64_LENGTH
}

// Throws when the text is no base64.
export function decodeDataImageUrl(address: string): Uint8Array<ArrayBuffer> {
  const binary = atob(address.slice(address.indexOf(',') + 1))
  const bytes = new Uint8Array(binary.length)
  for (let at = 0; at < binary.length; at++) bytes[at] = binary.charCodeAt(at)
  return bytes
}
