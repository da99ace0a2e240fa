import { chmodSync, existsSync, mkdirSync, readFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { realPath } from '../../backend/disk/own-files'
import { replaceFile } from '../../backend/disk/replace-file'

// The files by which the desktops of Linux know programs.

// `fileCode` stands for the files that the program is started with.
export function desktopEntry(
  command: readonly string[],
  fields: Record<string, string>,
  fileCode = '',
): string {
  const exec = [...command.map(quoted), fileCode].filter(Boolean).join(' ')
  const all = { Type: 'Application', Name: 'Zelkora', Exec: exec, ...fields }
  return ['[Desktop Entry]', ...Object.entries(all).map(([name, value]) => `${name}=${value}`)]
    .join('\n')
    .concat('\n')
}

// Read in two steps, each with its own escapes: first as any value, then as a command line.
function quoted(argument: string): string {
  const inCommand = argument.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')
  return `"${inCommand.replaceAll('\\', '\\\\').replaceAll('\n', '\\n')}"`
}

export function readText(path: string): string | null {
  return existsSync(path) ? readFileSync(path, 'utf8') : null
}

// Whole or not at all, and to be read by every program of the user. What the name leads to
// elsewhere stays there.
export function writeText(path: string, text: string): void {
  mkdirSync(dirname(path), { recursive: true, mode: 0o755 })
  const target = realPath(path)
  replaceFile(target, text)
  chmodSync(target, 0o644)
}
