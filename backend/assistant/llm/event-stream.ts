// The messages of a streamed answer, as JSON values. They come in pieces that begin and end
// anywhere, also within a letter.

// No message of a language model is as long.
const MESSAGE_MAX_CHARS = 2_000_000

export class StreamFault extends Error {}

// By which a service says that nothing more comes.
export const DONE = Symbol('done')

export async function* readEvents(chunks: AsyncIterable<Uint8Array>): AsyncGenerator<unknown> {
  let waiting = ''
  for await (const line of readLines(chunks)) {
    if (line === '' && waiting !== '') {
      yield parseWhole(waiting)
      waiting = ''
    }
    // Others are names and signs of life.
    if (!line.startsWith('data:')) continue
    const data = line.slice(line[5] === ' ' ? 6 : 5)
    if (data.trim() === '[DONE]') {
      yield DONE
      return
    }
    if (data.trim() === '') continue
    // Not every service parts its messages by an empty line. Only one of several lines needs it.
    const message = waiting === '' ? parse(data) : undefined
    if (message !== undefined) yield message
    else waiting += `${data}\n`
    if (waiting.length > MESSAGE_MAX_CHARS) throw new StreamFault('')
  }
  if (waiting !== '') yield parseWhole(waiting)
}

function parseWhole(text: string): unknown {
  const message = parse(text)
  if (message === undefined) throw new StreamFault('')
  return message
}

async function* readLines(chunks: AsyncIterable<Uint8Array>): AsyncGenerator<string> {
  const decoder = new TextDecoder()
  let rest = ''
  for await (const chunk of chunks) {
    const lines = (rest + decoder.decode(chunk, { stream: true })).split('\n')
    rest = lines.pop() ?? ''
    if (rest.length > MESSAGE_MAX_CHARS) throw new StreamFault('')
    for (const line of lines) yield line.replace(/\r$/, '')
  }
  rest += decoder.decode()
  if (rest !== '') yield rest.replace(/\r$/, '')
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
