import dictionary from 'dictionary-ru'
import { createBackend } from '../../backend/backend'
import { openHome } from '../../backend/home'
import type { HostPorts } from '../../backend/ports'
import { openStore } from '../../backend/store/open'

// Years of notes: texts in which words are as frequent as in real ones, a few everywhere and most
// of them seldom.

const ITEMS = 100_000
const BYTES = 200_000_000

export function fillLibrary(home: string): void {
  const store = openStore(openHome(home).database)
  // Nobody asks for a window.
  const backend = createBackend({ home: openHome(home), store, host: { dialogs: {} } as HostPorts })
  const sender = { id: 'bench', page: 'main' } as const
  const [project] = backend.request('projects:list', undefined, sender) as { id: string }[]
  const write = writer()
  // One transaction for many, else the disk would be waited for each time.
  for (let start = 0; start < ITEMS; start += 1000) {
    store.write(() => {
      for (let number = start; number < start + 1000; number++) {
        backend.request(
          'items:create',
          {
            type: number % 3 === 0 ? 'task' : 'note',
            title: write(30),
            project_id: project?.id,
            // Many short ones, few long ones.
            body: `<p>${write((BYTES / ITEMS / 1.8) * -Math.log(1 - (number % 997) / 997))}</p>`,
            prepend_note_date: false,
          },
          sender,
        )
      }
    })
  }
  void backend.close()
}

// The same texts each time.
export function writer(): (chars: number) => string {
  const words = new TextDecoder()
    .decode(dictionary.dic)
    .split('\n')
    .flatMap(line => line.split('/')[0]?.trim() || [])
  let seed = 1
  const random = (below: number) => {
    seed = (seed * 48_271) % 0x7fffffff
    return Math.floor((seed / 0x7fffffff) * below)
  }
  return chars => {
    let text = ''
    while (text.length < chars) {
      // By Zipf: the second word comes half as often as the first, and so on.
      const rank = Math.floor(words.length ** (random(1e6) / 1e6))
      text += `${words[(rank * 7919) % words.length]} `
    }
    return text
  }
}
