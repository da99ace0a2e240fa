import { withoutPictures } from '../pages/diagram-body'

// Tells texts apart without sending them: 64 bits, quick also for megabytes. No proof against
// somebody who wants two texts to look the same. The pictures of a drawing are known by their names.
export function textMark(text: string): string {
  const read = withoutPictures(text)
  let one = 0xdeadbeef
  let other = 0x41c6ce57
  for (let at = 0; at < read.length; at++) {
    const unit = read.charCodeAt(at)
    one = Math.imul(one ^ unit, 0x9e3779b1)
    other = Math.imul(other ^ unit, 0x5f356495)
  }
  one = Math.imul(one ^ (one >>> 16), 0x85ebca6b) ^ Math.imul(other ^ (other >>> 13), 0xc2b2ae35)
  other = Math.imul(other ^ (other >>> 16), 0x85ebca6b) ^ Math.imul(one ^ (one >>> 13), 0xc2b2ae35)
  return `${text.length}-${(one >>> 0).toString(36)}${(other >>> 0).toString(36)}`
}

// Answers a save whose mark says too little: it is to come again with the text itself.
export const BEGINNING_WANTED = 'beginning wanted'
