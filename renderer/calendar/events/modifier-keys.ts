// Keys that change what a click or a drop does. A click doesn't tell whether Delete is held.

export interface ModifierKeys {
  readonly isDeleteHeld: boolean
  readonly isCopyHeld: boolean
  // Some pointers tell of keys that the page never heard of.
  isCopyHeldFromPointer(event: Pick<MouseEvent, 'ctrlKey' | 'metaKey'>): boolean
  // Answers how to stop.
  attach(): () => void
}

export function createCalendarModifierTracker(onChange: () => void): ModifierKeys {
  const held = { delete: false, copy: false }

  function set(key: keyof typeof held, isHeld: boolean) {
    if (held[key] === isHeld) return
    held[key] = isHeld
    document.body.classList.toggle(`fc-${key}-held`, isHeld)
    onChange()
  }

  function follow({ key, type }: KeyboardEvent) {
    const isHeld = type === 'keydown'
    if (key === 'Delete') set('delete', isHeld)
    if (key === 'Control' || key === 'Meta') set('copy', isHeld)
  }

  function release() {
    set('delete', false)
    set('copy', false)
  }

  return {
    get isDeleteHeld() {
      return held.delete
    },
    get isCopyHeld() {
      return held.copy
    },
    isCopyHeldFromPointer: ({ ctrlKey, metaKey }) => held.copy || ctrlKey || metaKey,
    attach() {
      const { signal, abort } = listener()
      window.addEventListener('keydown', follow, { signal })
      window.addEventListener('keyup', follow, { signal })
      window.addEventListener('blur', release, { signal })
      return () => {
        release()
        abort()
      }
    },
  }
}

function listener() {
  const controller = new AbortController()
  return { signal: controller.signal, abort: () => controller.abort() }
}
