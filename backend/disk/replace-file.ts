import { closeSync, fsyncSync, openSync as openAnySync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { openSync, renameSync, rmSync } from './own-files'

// Puts `text` in the place of a file that only its owner can read. Whatever
// happens on the way, a full disk or a power cut, the old file or the new one is
// there, whole.
export function replaceFile(path: string, text: string): void {
  const part = `${path}.part`
  rmSync(part, { force: true })
  try {
    const file = openSync(part, 'wx', 0o600)
    try {
      writeFileSync(file, text)
      fsyncSync(file)
    } finally {
      closeSync(file)
    }
    renameSync(part, path)
  } catch (error) {
    rmSync(part, { force: true })
    throw error
  }
  syncFolder(dirname(path))
}

// Makes the new name survive a power cut too. Some systems can't sync a folder:
// the file is in place all the same.
export function syncFolder(path: string): void {
  try {
    const folder = openAnySync(path, 'r')
    try {
      fsyncSync(folder)
    } finally {
      closeSync(folder)
    }
  } catch {}
}
