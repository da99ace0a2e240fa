import { nameControl, stroke } from '../../../text-editor'
import { translateCached, useToastStore } from '../../../ui'

export const NOTE_CODE_COPIED_MS = 1500
const CHECK = stroke('M20 6 9 17l-5-5')

// The button says for a moment that it is done, to eyes and to screen readers.
export function wireNoteCodeCopyButton(button: HTMLButtonElement, getText: () => string): void {
  const idleIcon = button.innerHTML
  const idleName = button.ariaLabel ?? ''
  const status = document.createElement('span')
  status.className = 'sr-only'
  status.role = 'status'
  button.after(status)
  // An answer to an older press says nothing about the newest.
  let attempts = 0
  let timers: ReturnType<typeof setTimeout>[] = []

  const show = (icon: string, name: string) => {
    for (const timer of timers) clearTimeout(timer)
    timers = []
    button.innerHTML = icon
    nameControl(button, name)
    status.textContent = ''
  }

  button.addEventListener('click', async event => {
    event.preventDefault()
    attempts += 1
    const attempt = attempts
    const isCopied = await copyText(getText())
    if (attempt !== attempts) return
    if (!isCopied) {
      show(idleIcon, idleName)
      useToastStore.getState().push(translateCached('noteCode.copyFailed'), 'error')
      return
    }
    const done = translateCached('noteCode.copied')
    show(CHECK, done)
    timers = [
      // The same text twice is only read out when it was gone in between.
      setTimeout(() => {
        status.textContent = done
      }),
      setTimeout(() => show(idleIcon, idleName), NOTE_CODE_COPIED_MS),
    ]
  })
}

async function copyText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text)
    return true
  } catch {
    return false
  }
}
