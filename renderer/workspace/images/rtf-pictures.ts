// Office programs name the pictures of a text by files that no page may read. The same text in
// rich text format (RTF) holds them, as digits.

const TOKEN = /\\(?:([a-z]+)-?\d* ?|[^a-z])|[{}]/g
// Copies of a picture for older programs, and the marks of lists.
const HIDDEN = /^(?:nonshppict|shprslt|listpicture)$/
const RASTER = /^(?:png|jpeg)blip$/

// In their order, in hexadecimal digits. Null: one that no browser can show.
export function picturesInRtf(rtf: string): (string | null)[] {
  const pictures: (string | null)[] = []
  let depth = 0
  let hiddenDepth = 0
  let pictureDepth = 0
  let isRaster = false
  // The digits come behind all that is said of the picture.
  let digitsStart = 0
  for (const { 0: token, 1: word = '', index } of rtf.matchAll(TOKEN)) {
    if (token === '{') depth += 1
    else if (token === '}') {
      if (pictureDepth === depth) {
        pictures.push(isRaster ? rtf.slice(digitsStart, index).replace(/\s+/g, '') : null)
        pictureDepth = 0
      }
      if (hiddenDepth === depth) hiddenDepth = 0
      depth -= 1
    } else if (hiddenDepth === 0) {
      if (HIDDEN.test(word)) hiddenDepth = depth
      if (word === 'pict') {
        pictureDepth = depth
        isRaster = false
      }
      if (RASTER.test(word)) isRaster = true
    }
    digitsStart = index + token.length
  }
  return pictures
}

export function bytesOfDigits(digits: string): Uint8Array {
  const half = (at: number) => {
    const code = digits.charCodeAt(at)
    return (code & 15) + (code > 57 ? 9 : 0)
  }
  const bytes = new Uint8Array(digits.length >> 1)
  for (let at = 0; at < bytes.length; at++) bytes[at] = half(2 * at) * 16 + half(2 * at + 1)
  return bytes
}
