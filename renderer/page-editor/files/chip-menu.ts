import { moveActiveIndex, translateCached as t } from '../../ui'

export interface ChipMenu {
  close(): void
}

// The menu below a chip. It is there at once, and its items when they are known.
export function openChipMenu(
  chip: HTMLElement,
  opener: HTMLElement,
  items: Promise<HTMLElement[]>,
  onClose: () => void,
): ChipMenu {
  const element = document.createElement('div')
  element.className = 'note-file-chip-menu'
  element.role = 'menu'
  element.contentEditable = 'false'
  element.textContent = t('fileChip.menuLoading')
  chip.append(element)

  const listening = new AbortController()
  function close(): void {
    if (listening.signal.aborted) return
    listening.abort()
    if (element.contains(document.activeElement)) opener.focus()
    element.remove()
    onClose()
  }

  const onPress = ({ target }: MouseEvent) => {
    const isInside = (part: HTMLElement) => target instanceof Node && part.contains(target)
    if (!isInside(element) && !isInside(opener)) close()
  }
  // Opened by the pointer, it leaves the keyboard to the text. An arrow leads in from there if it is
  // the next key.
  let isNext = true
  const onKey = (event: KeyboardEvent) => {
    const rows = [...element.querySelectorAll('button')]
    const active = rows.findIndex(row => row.matches(':focus'))
    const isHere = active >= 0 || (isNext && /^Arrow(Up|Down)$/.test(event.key))
    const moved = isHere ? moveActiveIndex(active, event.key, rows.length) : undefined
    isNext = false
    if (event.key !== 'Escape' && moved === undefined) return
    event.preventDefault()
    event.stopImmediatePropagation()
    if (moved === undefined) close()
    else rows[moved]?.focus()
  }
  const options = { signal: listening.signal, capture: true }
  document.addEventListener('mousedown', onPress, options)
  document.addEventListener('keydown', onKey, options)

  void items.then(rows => {
    if (listening.signal.aborted) return
    element.replaceChildren(...rows)
    if (opener.matches(':focus')) rows[0]?.focus()
  })
  return { close }
}
