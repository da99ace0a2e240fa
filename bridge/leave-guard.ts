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
  let typedIn: EventTarget | null = null
  const running = new Map<string, number>()

  function save(isHidden = false): void {
    const id = crypto.randomUUID()
    // A name counts when its field is left. While one looks at another tab it is not.
    const isWaiting = isHidden && typedIn instanceof HTMLInputElement
    running.set(id, isWaiting && typedIn === document.activeElement ? typed - 1 : typed)
    connection.deliver('app:flush-saves', { id, isHidden })
  }

  // Editors put in what is pasted or dropped by themselves: no `input` tells of it.
  for (const name of ['input', 'paste', 'cut', 'drop']) {
    const note = ({ target }: Event) => {
      typed += 1
      typedIn = target
    }
    window.addEventListener(name, note, true)
  }
  // A tab that closes goes out of sight after that, and some browsers ask it nothing before.
  let isClosing = false
  window.addEventListener('pagehide', () => {
    isClosing = true
  })
  document.addEventListener('visibilitychange', () => {
    if (document.hidden && typed > saved) save(!isClosing)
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
