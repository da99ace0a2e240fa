// Office programs name the pictures of a text by files that no page may read. The same text in
// rich text format (RTF) holds them, as digits.

const TOKEN = /\\(?:([a-z]+)(-?\d*) ?|[^a-z])|[{}]/g
// Copies of a picture for older programs, and the marks of lists.
const HIDDEN = /^(?:nonshppict|shprslt|listpicture)$/
const RASTER = /^(?:png|jpeg)blip$/
const SIZE = /^pic(?:[wh]goal|scale[xy]|crop[lrtb])$/

export interface RtfPicture {
  // Hexadecimal. Null: no browser can show it.
  digits: string | null
  // As large as it is shown, in the pixels of HTML. Zero: it doesn't say.
  width: number
  height: number
}

// In their order.
export function picturesInRtf(rtf: string): RtfPicture[] {
  const pictures: RtfPicture[] = []
  let depth = 0
  let hiddenDepth = 0
  let pictureDepth = 0
  let isRaster = false
  let said: Record<string, number> = {}
  // The digits come behind all that is said of the picture.
  let digitsStart = 0
  for (const { 0: token, 1: word = '', 2: number, index } of rtf.matchAll(TOKEN)) {
    if (token === '{') depth += 1
    else if (token === '}') {
      if (pictureDepth === depth) {
        const digits = isRaster ? rtf.slice(digitsStart, index).replace(/\s+/g, '') : null
        pictures.push({ digits, ...shownSize(said) })
        pictureDepth = 0
      }
      if (hiddenDepth === depth) hiddenDepth = 0
      depth -= 1
    } else if (hiddenDepth === 0) {
      if (HIDDEN.test(word)) hiddenDepth = depth
      if (word === 'pict') {
        pictureDepth = depth
        isRaster = false
        said = {}
      }
      if (RASTER.test(word)) isRaster = true
      if (SIZE.test(word)) said[word] = Number(number)
    }
    digitsStart = index + token.length
  }
  return pictures
}

const TWIPS_PER_PIXEL = 15

function shownSize(said: Record<string, number>): { width: number; height: number } {
  const { picwgoal = 0, pichgoal = 0, picscalex = 100, picscaley = 100 } = said
  const { piccropl = 0, piccropr = 0, piccropt = 0, piccropb = 0 } = said
  return {
    width: ((picwgoal - piccropl - piccropr) * picscalex) / 100 / TWIPS_PER_PIXEL,
    height: ((pichgoal - piccropt - piccropb) * picscaley) / 100 / TWIPS_PER_PIXEL,
  }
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
