/*
 * Checks how tags and file names lead to languages and file kinds, and that the separate tables
 * for saving, opening and tagging files agree with each other.
 */
import { expect, it } from 'vitest'
import {
  FENCE_LANG,
  fenceLanguage,
  fileExtensionOf,
  isKnownCodeLanguage,
  isNoteCodeLanguage,
  LANG_FILE_EXT,
  TEXT_FILE_EXTENSIONS,
} from './languages'

// "constructor" gives null because the tags sit in a Map; a plain object would find an inherited
// member.
it.each([
  [' YML ', 'yaml'],
  ['c++', 'cpp'],
  ['plaintext', 'plaintext'],
  ['ps', null],
  ['log', null],
  ['', null],
  ['constructor', null],
])('reads the fence tag %j', (tag, language) => {
  expect(fenceLanguage(tag)).toBe(language)
})

it('keeps some languages to text pages', () => {
  expect([isKnownCodeLanguage('diff'), isNoteCodeLanguage('diff')]).toEqual([true, false])
})

it.each([
  ['MakeFile', 'dockerfile'],
  ['.env', 'dockerfile'],
  ['.gitmodules', 'gitignore'],
  ['a.tar.GZ ', 'gz'],
  ['.bashrc', ''],
  ['README', ''],
])('tells the kind of the file %s', (name, kind) => {
  expect(fileExtensionOf(name)).toBe(kind)
})

// Plaintext is checked apart: its extension "txt" opens as text, but no fence tag leads from it
// back to a language.
it('opens every page it saved as a file again, in the same language', () => {
  const { plaintext, ...saved } = LANG_FILE_EXT
  expect(TEXT_FILE_EXTENSIONS.has(plaintext)).toBe(true)
  const lost = Object.entries(saved).filter(
    ([language, extension]) =>
      !TEXT_FILE_EXTENSIONS.has(extension) || FENCE_LANG.get(extension) !== language,
  )
  expect(lost).toEqual([])
})
