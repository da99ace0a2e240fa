// Finds the proposals in an answer while it is written. Each stands in a block of its own:
//   ```action
//   {"action": "create_item", …}
//   ```
// Where running text only names the block, nothing stands in it.
const OPENING = /```action[ \t]*(?=[\r\n{])/
const MAYBE_OPENING = /(?:`{1,2}|```(?:a|ac|act|acti|actio|action[ \t]*)?)$/
const CLOSING = '```'

interface Block {
  opening: string
  // As far as it was looked through.
  json: string
  isInString: boolean
}

export class ActionBlocks {
  // The answer without the proposals that were taken.
  text = ''
  private rest = ''
  private block: Block | null = null

  constructor(
    // Whether it is a proposal. Else it stays in the text.
    private readonly take: (json: string) => boolean,
    private readonly show: (text: string) => void,
  ) {}

  add(piece: string): void {
    this.rest += piece
    while (this.block ? this.readBlock(this.block) : this.readText()) {}
  }

  // Nothing more comes. What the model itself left unfinished stays to be seen; an answer that was
  // broken off loses half a proposal.
  end(isBrokenOff: boolean): void {
    const { block, rest } = this
    this.block = null
    this.rest = ''
    if (!block) this.release(rest)
    else if (!isBrokenOff && !this.take(block.json + rest)) {
      this.text += block.opening + block.json + rest
    }
    this.text = this.text.replace(/\n{3,}/g, '\n\n').trim()
  }

  private readText(): boolean {
    const { rest } = this
    const opened = OPENING.exec(rest)
    const start = opened?.index ?? MAYBE_OPENING.exec(rest)?.index ?? rest.length
    this.release(rest.slice(0, start))
    if (!opened) {
      this.rest = rest.slice(start)
      return false
    }
    this.rest = rest.slice(start + opened[0].length)
    this.block = { opening: opened[0], json: '', isInString: false }
    return true
  }

  // The text of a page can hold such fences too: only one outside of all strings ends the block.
  private readBlock(block: Block): boolean {
    const { rest } = this
    let at = 0
    for (; at < rest.length; at++) {
      const sign = rest[at]
      if (sign === '"') block.isInString = !block.isInString
      else if (sign === '\\' && block.isInString) {
        if (at + 1 === rest.length) break
        at += 1
      } else if (
        sign === '`' &&
        !block.isInString &&
        CLOSING.startsWith(rest.slice(at, at + CLOSING.length))
      ) {
        break
      }
    }
    block.json += rest.slice(0, at)
    this.rest = rest.slice(at)
    if (!this.rest.startsWith(CLOSING)) return false
    const { json, opening } = block
    this.rest = this.rest.slice(CLOSING.length)
    this.block = null
    if (!this.take(json)) this.text += opening + json + CLOSING
    return true
  }

  private release(text: string): void {
    if (text === '') return
    this.text += text
    this.show(text)
  }
}

// Models like to break the lines of a text as they stand.
export function parseAction(json: string): unknown {
  for (const text of [json, json.replace(STRING, withoutBreaks)]) {
    try {
      return JSON.parse(text)
    } catch {}
  }
  return undefined
}

const STRING = /"(?:[^"\\]|\\[\s\S])*"/g

function withoutBreaks(text: string): string {
  return text.replace(/[\n\r\t]/g, sign => JSON.stringify(sign).slice(1, -1))
}
