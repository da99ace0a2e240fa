import { request } from 'node:http'
import { text } from 'node:stream/consumers'

export interface Answer {
  status: number
  headers: Record<string, string | undefined>
  text: string
}

// Names the host by itself, which `fetch` doesn't let anybody do.
export function ask(
  port: number,
  path: string,
  headers: Record<string, string>,
  method = 'GET',
): Promise<Answer> {
  return new Promise((resolve, reject) => {
    request({ host: '127.0.0.1', port, path, headers, method }, response => {
      text(response).then(content => {
        const status = response.statusCode ?? 0
        // A header with several values, such as Set-Cookie, comes as an array: ['a', 'b'] turns
        // into "a,b" here.
        const found = Object.entries(response.headers).map(([name, value]) => [name, `${value}`])
        resolve({ status, headers: Object.fromEntries(found), text: content })
      }, reject)
    })
      .on('error', reject)
      .end()
  })
}
