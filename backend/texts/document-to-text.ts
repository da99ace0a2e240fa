import type { TextPageLanguage } from '../../shared/code/languages'
import { isNoteCodeLanguage } from '../../shared/code/languages'
import { richToText, richToTextLosesData } from '../../shared/pages/rich-to-text'
import type { ItemChange } from '../../shared/records'

export interface DocumentText {
  change: ItemChange
  // The text can't keep all of the document.
  isLossy: boolean
}

// A page of one code block with a chosen language stays a page of that language.
export function documentToText(html: string): DocumentText {
  const isLossy = richToTextLosesData(html)
  const opening = /^\s*<div [^>]*>/.exec(html)?.[0] ?? ''
  const isOneBlock = opening.includes('note-code-block') && !isLossy
  const language = / data-lang="([^"]*)"/.exec(opening)?.[1]
  const isPinned = isOneBlock && opening.includes(' data-lang-pinned=')
  const change: ItemChange = {
    body: richToText(html),
    body_format: 'text',
    language: isPinned && language ? pageLanguage(language) : null,
    lang_pinned: isPinned,
  }
  return { change, isLossy }
}

function pageLanguage(language: string): TextPageLanguage | null {
  if (language === 'plaintext') return 'plain'
  return isNoteCodeLanguage(language) && language !== 'plaintext' ? language : null
}
