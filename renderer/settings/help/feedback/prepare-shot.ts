/*
 * Checks a picture and writes it anew until it is small enough. prepareShot looks at the declared
 * type, the file's size and its header before anything is decoded, then shrink goes down the
 * ladder, and the outcome is a blob with its base64 text or a reason. What goes wrong on the way
 * is returned as a reason too, not thrown. The encoder and the base64 reader can be passed in, so
 * the steps also run without a canvas.
 */
import {
  rasterDimensions,
  rasterWithinLimits,
  sniffRasterFormat,
} from '../../../../shared/attachments/raster'
import { FEEDBACK_SHOT_MAX_BYTES } from '../../../../shared/channels/feedback'

// Makes a picture small enough for a report. Drawn anew, it also loses what its file told of the
// camera, the place and the program.

export const FEEDBACK_SHOT_MIME: readonly string[] = ['image/png', 'image/jpeg', 'image/webp']
/**
 * The type admits null so that includes can be asked about a format that wasn't recognised; null
 * isn't in the list and is refused.
 */
const FORMATS: readonly (string | null)[] = ['png', 'jpeg', 'webp']

const INPUT_MAX_BYTES = 32 * 1024 * 1024
// Format and size stand in them.
const HEADER_BYTES = 64 * 1024
// Smaller isn't worth losing more of the picture.
const TARGET_BYTES = 600 * 1024

/**
 * Ordered from the best picture to the smallest. Quality falls first, and the sides shrink only
 * when that wasn't enough.
 */
const LADDER = [
  { maxSide: 2000, quality: 0.85 },
  { maxSide: 2000, quality: 0.7 },
  { maxSide: 2000, quality: 0.55 },
  { maxSide: 1600, quality: 0.55 },
  { maxSide: 1200, quality: 0.55 },
]

export type ShotFailure = 'type' | 'input' | 'encode' | 'too-big'

export type PreparedShot =
  { ok: true; blob: Blob; base64: string } | { ok: false; reason: ShotFailure }

interface EncodeStep {
  file: Blob
  maxSide: number
  quality: number
  type: 'image/webp' | 'image/jpeg'
}

interface ShotTools {
  // Null: the picture could not be written. A type that isn't known gives another one.
  encode(step: EncodeStep): Promise<Blob | null>
  toBase64(blob: Blob): Promise<string>
}

export async function prepareShot(
  file: Blob,
  { encode, toBase64 }: ShotTools = { encode: canvasEncode, toBase64: readAsBase64 },
): Promise<PreparedShot> {
  if (!FEEDBACK_SHOT_MIME.includes(file.type)) return { ok: false, reason: 'type' }
  if (file.size > INPUT_MAX_BYTES) return { ok: false, reason: 'input' }
  try {
    // The declared type is only a claim, so the bytes are looked at as well. The dimensions matter
    // before decoding because a small file can unfold into a huge bitmap.
    const header = new Uint8Array(await file.slice(0, HEADER_BYTES).arrayBuffer())
    const size = rasterDimensions(header)
    if (!FORMATS.includes(sniffRasterFormat(header)) || !size || !rasterWithinLimits(size)) {
      return { ok: false, reason: 'input' }
    }
    const blob = await shrink(file, encode)
    if (!blob) return { ok: false, reason: 'encode' }
    // The ladder's target is no hard limit: a picture still above 600 KiB after the last step
    // passes if it keeps within this one.
    if (blob.size > FEEDBACK_SHOT_MAX_BYTES) return { ok: false, reason: 'too-big' }
    return { ok: true, blob, base64: await toBase64(blob) }
  } catch (error) {
    console.error('The picture for the report could not be prepared:', error)
    return { ok: false, reason: 'encode' }
  }
}

async function shrink(file: Blob, encode: ShotTools['encode']): Promise<Blob | null> {
  let type: EncodeStep['type'] = 'image/webp'
  let result: Blob | null = null
  for (const step of LADDER) {
    // Each step starts from the original file, not from the last result, so the losses don't add
    // up.
    result = await encode({ file, ...step, type })
    // A canvas that can't write WebP gives PNG instead. The step is repeated in JPEG, and as the
    // type stays switched, the later steps don't try WebP again.
    if (result && type === 'image/webp' && result.type !== type) {
      type = 'image/jpeg'
      result = await encode({ file, ...step, type })
    }
    if (!result || result.size <= TARGET_BYTES) break
  }
  return result
}

async function canvasEncode({ file, maxSide, quality, type }: EncodeStep): Promise<Blob | null> {
  const image = await decode(file)
  const { naturalWidth: width, naturalHeight: height } = image
  // Never enlarges. With maxSide 2000, a picture of 4000 by 1000 gets the scale 0.5 and becomes
  // 2000 by 500, while one of 640 by 480 keeps its size.
  const scale = Math.min(1, maxSide / Math.max(width, height))
  const canvas = document.createElement('canvas')
  // Keeps a very thin picture from vanishing: 16000 by 2 at scale 0.125 would round to a height of
  // 0.
  canvas.width = Math.max(1, Math.round(width * scale))
  canvas.height = Math.max(1, Math.round(height * scale))
  const context = canvas.getContext('2d')
  if (!context) throw new Error('There is no canvas to draw on')
  context.drawImage(image, 0, 0, canvas.width, canvas.height)
  return new Promise(resolve => canvas.toBlob(resolve, type, quality))
}

async function decode(file: Blob): Promise<HTMLImageElement> {
  const image = new Image()
  const url = URL.createObjectURL(file)
  try {
    await new Promise((resolve, reject) => {
      image.onload = resolve
      image.onerror = () => reject(new Error('The picture is damaged'))
      image.src = url
    })
    return image
  } finally {
    // The load was awaited above, so the image no longer needs the address; this also runs when
    // loading failed.
    URL.revokeObjectURL(url)
  }
}

function readAsBase64(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => {
      const address = String(reader.result)
      // A data URL has its base64 text behind the first comma: "data:image/webp;base64,AAAA" gives
      // "AAAA".
      resolve(address.slice(address.indexOf(',') + 1))
    }
    reader.onerror = () => reject(reader.error)
    reader.onabort = reader.onerror
    reader.readAsDataURL(blob)
  })
}
