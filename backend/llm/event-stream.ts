// The messages of a streamed answer, as JSON values. They come in pieces that begin and end
// anywhere, also within a letter.

// No message of a language model is as long.
const LINE_MAX_CHARS = 2_000_000

export class StreamFault extends Error {}

// By which a service says that nothing more comes.
export const DONE = Symbol('done')

export async function* readEvents(chunks: AsyncIterable<Uint8Array>): AsyncGenerator<unknown> {
  let waiting = ''
  for await (const line of readLines(chunks)) {
    if (!line.startsWith('data:')) {
      // An empty line ends a message. Others are names and signs of life.
      if (line === '' && waiting !== '') throw new StreamFault(waiting)
      continue
    }
    const data = line.slice(line[5] === ' ' ? 6 : 5)
    if (data.trim() === '[DONE]') {
      yield DONE
      return
    }
    // One message may have several lines, and not every service parts them by an empty one.
    waiting = waiting === '' ? data : `${waiting}\n${data}`
    const message = parse(waiting)
    if (message === undefined) continue
    waiting = ''
    yield message
  }
  if (waiting !== '') throw new StreamFault(waiting)
}

async function* readLines(chunks: AsyncIterable<Uint8Array>): AsyncGenerator<string> {
  const decoder = new TextDecoder()
  let rest = ''
  for await (const chunk of chunks) {
    const lines = (rest + decoder.decode(chunk, { stream: true })).split('\n')
    rest = lines.pop() ?? ''
    if (rest.length > LINE_MAX_CHARS) throw new StreamFault('')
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
