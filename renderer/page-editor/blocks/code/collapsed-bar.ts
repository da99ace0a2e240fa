/*
 * Builds the button that stands for a collapsed block of code: one line of text with the language
 * and the number of lines, which runs the given callback when clicked. The summary is fixed at
 * creation, so a changed source needs a new bar.
 */
import { noteCodeLangLabel } from '../../../../shared/code/detection/labels'
import { DEFAULT_LOCALE } from '../../../../shared/settings/record'
import { countNoun } from '../../../../shared/translate'
import { readCachedLocale, setDomTip, translateCached } from '../../../ui'

// All that is seen of a collapsed block: "JSON · 12 строк".
export function createCollapsedBar(
  language: string,
  source: string,
  onExpand: () => void,
): HTMLButtonElement {
  // Line breaks plus one: two lines joined by one break give 2, and an empty text gives 1.
  const lines = source.split('\n').length
  const count = countNoun(
    readCachedLocale() ?? DEFAULT_LOCALE,
    lines,
    translateCached('noteCode.collapsedLineForms'),
  )
  const summary = [noteCodeLangLabel(language, translateCached), count].filter(Boolean).join(' · ')
  const bar = document.createElement('button')
  bar.type = 'button'
  bar.className = 'note-code-collapsed-bar'
  bar.textContent = summary
  bar.ariaExpanded = 'false'
  const tip = translateCached('noteCode.expand')
  bar.ariaLabel = `${tip} — ${summary}`
  setDomTip(bar, tip)
  bar.addEventListener('click', event => {
    event.preventDefault()
    onExpand()
  })
  return bar
}
