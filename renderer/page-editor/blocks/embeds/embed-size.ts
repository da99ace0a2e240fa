export interface EmbedSize {
  width: number
  height: number
}

const MIN_HEIGHT = 120
const MAX_HEIGHT = 800
const MIN_WIDTH = 200

// `room`: the width of the line that it stands in. A narrow one, as in a table, has the last word.
export function clampEmbedSize({ width, height }: EmbedSize, room: number): EmbedSize {
  return {
    width: Math.round(Math.min(Math.max(width, MIN_WIDTH), room)),
    height: Math.round(Math.min(Math.max(height, MIN_HEIGHT), MAX_HEIGHT)),
  }
}
