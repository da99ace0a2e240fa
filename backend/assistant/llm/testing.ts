/*
 * Runs an HTTP server that plays a language model with prepared replies. Each request is read
 * whole, recorded in the list of what was asked and then handed to the next reply, which writes
 * the response itself. The reply builders cover streamed text, tool calls, refusals and answers
 * that stop halfway; the streamed ones share the same event format and writer. The server has to
 * be closed at the end, since some replies leave their connection open.
 */
import { createServer, type IncomingHttpHeaders, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'

// A language model on this machine, for tests: it speaks the protocol, also badly.

export interface Asked {
  path: string
  headers: IncomingHttpHeaders
  body: {
    model: string
    messages: { role: string; content: string; tool_calls?: unknown[] }[]
    tools?: { function: { name: string } }[]
  }
}

export type Reply = (response: ServerResponse, asked: Asked) => void | Promise<void>

export interface ModelServer {
  // As a user would type it.
  address: string
  asked: Asked[]
  // One for each request, in their order; the last one serves all that follow.
  replies: Reply[]
  close(): Promise<void>
}

export async function startModelServer(...replies: Reply[]): Promise<ModelServer> {
  const asked: Asked[] = []
  const model: ModelServer = {
    ...{ address: '', asked, replies },
    // Open connections are cut first: server.close waits for them, and an answer that never ends
    // would hold it forever.
    async close() {
      server.closeAllConnections()
      await new Promise(resolve => server.close(resolve))
    },
  }
  const server = createServer(async (request, response) => {
    let text = ''
    for await (const part of request) text += part
    const next = {
      path: request.url ?? '',
      headers: request.headers,
      body: JSON.parse(text || '{}'),
    }
    asked.push(next)
    // With the replies a and b, the first request gets a, and the second and all later ones get b.
    // With an empty list a request is recorded but never answered.
    const reply = model.replies.length > 1 ? model.replies.shift() : model.replies[0]
    await reply?.(response, next)
  })
  // Port 0 lets the system pick a free one, so servers can run side by side. The address can be
  // filled in only after listening has begun.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  model.address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`
  return model
}

// Writes an answer. `chunkBytes`: how the line tears it, anywhere in a word or a letter.
export function says(text: string, { chunkBytes = 0, finish = 'stop' } = {}): Reply {
  // Pieces of up to seven characters stand for tokens: "Hello world" comes as "Hello w" and
  // "orld".
  const pieces = text.match(/[\s\S]{1,7}/g) ?? []
  return async response => {
    const events = [
      ...pieces.map(content => delta({ content })),
      { choices: [{ delta: {}, finish_reason: finish }] },
      { choices: [], usage: { prompt_tokens: 120, completion_tokens: 8 } },
    ]
    // The comment line at the start is legal in an event stream, and a reader has to skip it.
    await stream(
      response,
      `: comment\n\n${events.map(eventOf).join('')}data: [DONE]\n\n`,
      chunkBytes,
    )
    response.end()
  }
}

// Asks for tools, their input torn in the middle.
export function calls(...wanted: [name: string, input: object][]): Reply {
  return async response => {
    const events = wanted.flatMap(([name, input], index) => {
      // The input {"a":1} has 7 characters and is cut at 3, so neither half is valid JSON. A
      // reader must join the parts by their index before it parses them.
      const json = JSON.stringify(input)
      const half = Math.floor(json.length / 2)
      return [
        { index, id: `call-${index}`, type: 'function', function: { name, arguments: '' } },
        { index, function: { arguments: json.slice(0, half) } },
        { index, function: { arguments: json.slice(half) } },
      ].map(call => delta({ tool_calls: [call] }))
    })
    const end = { choices: [{ delta: {}, finish_reason: 'tool_calls' }] }
    await stream(response, `${[...events, end].map(eventOf).join('')}data: [DONE]\n\n`)
    response.end()
  }
}

export function refuses(status: number, message: string, headers = {}): Reply {
  return response => {
    response.writeHead(status, { 'Content-Type': 'application/json', ...headers })
    response.end(JSON.stringify({ error: { message } }))
  }
}

// Begins an answer and never ends it. `isLost`: the line drops.
export function begins(text: string, { isLost = false } = {}): Reply {
  return async response => {
    // With an empty text only the headers go out, so the client has a response that stays silent.
    await stream(response, text && eventOf(delta({ content: text })))
    if (!isLost) return
    await sleep(20)
    response.destroy()
  }
}

export function proposes(...actions: object[]): string {
  return actions.map(action => `\`\`\`action\n${JSON.stringify(action)}\n\`\`\``).join('\n\n')
}

function delta(piece: object): object {
  return { choices: [{ index: 0, delta: piece, finish_reason: null }] }
}

function eventOf(event: object): string {
  return `data: ${JSON.stringify(event)}\n\n`
}

async function stream(response: ServerResponse, text: string, chunkBytes = 0): Promise<void> {
  response.writeHead(200, { 'Content-Type': 'text/event-stream' })
  // Node holds headers back until the first write; without this line an empty text would send
  // nothing at all.
  response.flushHeaders()
  const bytes = Buffer.from(text)
  // Ten bytes with chunkBytes 4 go out as 4, 4 and 2. With 0 everything goes in one write.
  const size = chunkBytes || bytes.length || 1
  for (let at = 0; at < bytes.length; at += size) {
    response.write(bytes.subarray(at, at + size))
    // Else the next chunk would join it.
    if (chunkBytes) await new Promise(resolve => setImmediate(resolve))
  }
}
