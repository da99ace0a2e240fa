import type { Connection } from './connection'

// The application window asks always: the host hears the question, has everything
// saved and then closes the window itself.
export function holdWindow(): void {
  window.addEventListener('beforeunload', event => {
    if (!isFree) event.preventDefault()
  })
}

// A tab of a plain browser has no host behind it. It saves when it goes out of sight,
// and asks the user to stay while something typed may not be saved yet; the saving
// goes on behind the question.
export function holdTab(connection: Connection): Connection {
  let typed = 0
  let saved = 0
  const running = new Map<string, number>()

  function save(): void {
    const id = crypto.randomUUID()
    running.set(id, typed)
    connection.deliver('app:flush-saves', { id })
  }

  // Editors put in what is pasted or dropped by themselves: no `input` tells of it.
  for (const name of ['input', 'paste', 'cut', 'drop']) {
    window.addEventListener(name, () => (typed += 1), true)
  }
  document.addEventListener('visibilitychange', () => {
    if (document.hidden && typed > saved) save()
  })
  window.addEventListener('beforeunload', event => {
    if (isFree || typed === saved) return
    event.preventDefault()
    save()
  })

  return {
    ...connection,
    request(channel, payload) {
      if (channel === 'app:flush-complete') {
        const { id, ok } = payload as { id: string; ok: boolean }
        if (ok) saved = Math.max(saved, running.get(id) ?? 0)
        running.delete(id)
      }
      return connection.request(channel, payload)
    },
  }
}

export function startAnew(): void {
  isFree = true
  location.reload()
}

let isFree = false
