import type { Connection } from './connection'

// What the main window reads first, while its program is still loading.
const QUESTIONS = ['storage:status', 'settings:get', 'projects:list', 'sidebar:today']

// A start also sends these. None of them changes an answer to the questions.
const HARMLESS = new Set([
  ...['telemetry:record', 'app:update-state', 'app:about', 'session:tabs-take'],
  ...['session:tabs-save', 'session:tabs-coming', 'notifications:claim-pending'],
  'files:takeMirrorRemovalNotice',
  ...['sync:status', 'sync:conflicts-list', 'chat:history-load', 'assistant:get-config'],
  'chat:waiting-proposals',
])

const CHANGES = [
  ...['items:changed', 'data:cleared', 'data:restored', 'storage:locked', 'storage:unlocked'],
  // The system's key store opens the keys while the window starts.
  ...['settings:llm-changed', 'settings:columns-changed', 'settings:priorities-changed'],
  'ui:zoom-changed',
]

// Another window can change settings without an event.
const START_MS = 3000

// Each answer serves everybody who asks, until something could have changed it.
export function askEarly(connection: Connection): Connection {
  const answers = new Map<string, Promise<unknown>>()
  for (const question of QUESTIONS) {
    const answer = connection.request(question)
    answers.set(question, answer)
    // The store can have been locked: asked again, the question can succeed.
    answer.catch(() => answers.delete(question))
  }
  const forget = () => answers.clear()
  for (const event of CHANGES) connection.listen(event, forget)
  setTimeout(forget, START_MS)

  // By these questions the backend knows of a page that can't hear it yet, and has nothing to save.
  let isHeard = false
  connection.listen('app:flush-saves', ({ id }: { id: string }) => {
    if (!isHeard) connection.request('app:flush-complete', { id, ok: true }).catch(() => {})
  })

  return {
    ...connection,
    listen(event, callback) {
      isHeard ||= event === 'app:flush-saves'
      return connection.listen(event, callback)
    },
    request(channel, payload) {
      const answer = payload === undefined ? answers.get(channel) : undefined
      if (answer) return answer
      if (!HARMLESS.has(channel)) forget()
      return connection.request(channel, payload)
    },
  }
}
