import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { parseArgs } from 'node:util'
import type { Wish } from './hand-over'

export interface Arguments extends Wish {
  home: string
  // A backup to begin with.
  restore: string | null
}

// Only the window for a quick note is wanted.
export function isForCapture({ address, capture, files }: Wish): boolean {
  return capture && !address && files.length === 0
}

const USAGE = 'npm start -- [--home DIR] [--restore BACKUP] [--no-window] [--capture] [FILE…]'

// Of this very process.
export function wantedOrExit(): Arguments {
  try {
    // npm runs its scripts in the project's folder and says where it was called.
    const isNpmStart = process.env.npm_lifecycle_event === 'start'
    const folder = (isNpmStart && process.env.INIT_CWD) || process.cwd()
    return readArguments(process.argv.slice(2), folder)
  } catch (error) {
    console.error(`${error instanceof Error ? error.message : error}\n${USAGE}`)
    process.exit(2)
  }
}

// Throws on an unknown option. Relative paths begin at `folder`.
export function readArguments(texts: string[], folder: string): Arguments {
  const { values, positionals } = parseArgs({
    args: texts,
    allowPositionals: true,
    options: {
      home: { type: 'string' },
      restore: { type: 'string' },
      'no-window': { type: 'boolean' },
      capture: { type: 'boolean' },
    },
  })
  const isAddress = (text: string) => /^zelkora:/i.test(text)
  return {
    home: values.home ? resolve(folder, values.home) : join(homedir(), 'Zelkora'),
    restore: values.restore ? absolutePath(values.restore, folder) : null,
    hasWindow: !values['no-window'],
    capture: values.capture ?? false,
    files: positionals.filter(text => !isAddress(text)).map(text => absolutePath(text, folder)),
    address: positionals.findLast(isAddress) ?? null,
  }
}

// Desktops name files by path or by address.
function absolutePath(text: string, folder: string): string {
  return /^file:/i.test(text) ? fileURLToPath(text) : resolve(folder, text)
}
