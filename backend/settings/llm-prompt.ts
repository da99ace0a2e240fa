import { join } from 'node:path'
import { readFileSync } from '../disk/own-files'
import { replaceFile } from '../disk/replace-file'
import type { Home } from '../home'

// The user's own prompt for the assistant: a file that can be edited elsewhere.
export function llmPromptPath(home: Home): string {
  return join(home.root, 'llm.md')
}

// "" without a file. One that can't be read, or isn't UTF-8, throws: the page
// would write its empty or garbled text back over it.
export function readLlmPrompt(home: Home): string {
  let bytes: Uint8Array
  try {
    bytes = readFileSync(llmPromptPath(home))
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return ''
    throw error
  }
  return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
}

export function saveLlmPrompt(home: Home, text: string): void {
  replaceFile(llmPromptPath(home), text)
}
