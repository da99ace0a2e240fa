import type { KeyboardEvent } from 'react'

const MENU_ROW = '[role^=menuitem]'

// Up and down go round. From a button beside a row they go on from that row.
export function moveMenuFocus(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  const focused = document.activeElement
  if (!step || !focused) return
  event.preventDefault()
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>(MENU_ROW)]
  const from = focused.matches(MENU_ROW) ? focused : focused.previousElementSibling
  const place = rows.findIndex(row => row.isSameNode(from))
  const next = place < 0 && step < 0 ? -1 : (place + step) % rows.length
  rows.at(next)?.focus()
}
