/*
 * Picks the file name for an exported page. A text page whose title ends in a known text extension
 * keeps it; otherwise the language detected in its body decides, or "txt". The callback puts base
 * and extension together, so each caller can have its own rule for that.
 */
import { detectNoteCodeLanguageFromBody } from '../../../shared/code/detection'
import {
  fileExtensionOf,
  LANG_FILE_EXT,
  TEXT_FILE_EXTENSIONS,
} from '../../../shared/code/languages'
import type { Item, ItemSummary } from '../../../shared/records'
import { isTextPage } from '../../../shared/records'
import { pathStep } from '../file-names'
import { bodyOf } from '../stored-items'

type TakeName = (base: string, extension: string) => string

// A text page is often named as a file is. Otherwise its text tells the extension.
export function textPageFileName(item: Item | ItemSummary, takeName: TakeName): string {
  const title = pathStep(item.title)
  const extension = fileExtensionOf(title)
  const ending = `.${extension}`
  if (TEXT_FILE_EXTENSIONS.has(extension) && title.toLowerCase().endsWith(ending)) {
    // Cut off because takeName adds it again: "data.json" is passed on as "data" and "json". A
    // title that is nothing but the ending stays whole, as the base mustn't be empty.
    return takeName(title.slice(0, -ending.length) || title, extension)
  }
  const language = detectNoteCodeLanguageFromBody(bodyOf(item))
  return takeName(title, language ? LANG_FILE_EXT[language] : 'txt')
}

export function suggestedPageFileName(item: Item): string {
  return isTextPage(item)
    ? textPageFileName(item, (base, extension) => `${base}.${extension}`)
    : `${pathStep(item.title)}.md`
}
