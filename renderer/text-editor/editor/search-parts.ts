/*
 * Builds the DOM pieces of a search by hand: boxes, buttons, fields, and the switching of a
 * replace row. No state is kept here: the functions make new elements or change those they are
 * given, and the callers add the handlers. An icon button is a text button without text, filled
 * with an icon and named for screen readers and by a tip.
 */
import type { MessageKey } from '../../../shared/messages'
import { setDomTip, translateCached as t } from '../../ui'
import './search.css'

// What the search panel of a text page and the search bar of a code block are made of. Both
// stand inside editors, where React does not reach.

export const stroke = (path: string) =>
  '<svg width="15" height="15" viewBox="0 0 24 24" fill="none" stroke="currentColor" ' +
  'stroke-width="2" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">' +
  `<path d="${path}"/></svg>`

export const CHEVRON_UP = stroke('m18 15-6-6-6 6')
export const CHEVRON_DOWN = stroke('m6 9 6 6 6-6')
export const CHEVRON_RIGHT = stroke('m9 18 6-6-6-6')
export const CROSS = stroke('M18 6 6 18M6 6l12 12')

export function box(className: string, ...children: Node[]): HTMLDivElement {
  const element = document.createElement('div')
  element.className = className
  element.append(...children)
  return element
}

// For a control that shows a sign alone, and for one whose word doesn't say it all.
export function nameControl(control: HTMLElement, name: string): void {
  control.ariaLabel = name
  setDomTip(control, name)
}

export function textButton(className: string, text: string): HTMLButtonElement {
  const button = document.createElement('button')
  // Without this type, a button inside a form would submit it.
  button.type = 'button'
  button.className = `btn-ghost-sm ${className}`
  button.textContent = text
  return button
}

export function iconButton(className: string, icon: string, name: string): HTMLButtonElement {
  const button = textButton(className, '')
  // The icon is read as markup, so it must be the program's own, such as stroke gives, and not
  // text from a page.
  button.innerHTML = icon
  nameControl(button, name)
  return button
}

export function searchField(
  className: string,
  placeholder: MessageKey,
  name: MessageKey,
): HTMLInputElement {
  const field = document.createElement('input')
  field.type = 'text'
  field.className = `field field-sm ${className}`
  field.placeholder = t(placeholder)
  field.ariaLabel = t(name)
  field.spellcheck = false
  field.autocomplete = 'off'
  return field
}

export interface ReplaceRow {
  rows: HTMLElement
  replaceRow: HTMLElement
  replaceToggle: HTMLElement
}

export function showReplaceRow({ rows, replaceRow, replaceToggle }: ReplaceRow, open: boolean) {
  // Appending a row that is already there moves it to the end and makes no second one.
  if (open) rows.append(replaceRow)
  else replaceRow.remove()
  replaceToggle.ariaExpanded = String(open)
  // The reference is set only while the row is in the document. The caller must have given the row
  // its id before.
  if (open) replaceToggle.setAttribute('aria-controls', replaceRow.id)
  else replaceToggle.removeAttribute('aria-controls')
  replaceToggle.innerHTML = open ? CHEVRON_DOWN : CHEVRON_RIGHT
  nameControl(replaceToggle, t(open ? 'docSearch.hideReplace' : 'docSearch.showReplace'))
}
