import { readFile } from 'node:fs/promises'
import { extname, join, sep } from 'node:path'

export interface ServedFile {
  content: Buffer
  headers: Record<string, string>
}

// The built file behind a path, null when there is none.
export async function readPageFile(folder: string, path: string): Promise<ServedFile | null> {
  const file = fileFor(folder, path)
  const type = file && types[extname(file)]
  if (!type) return null
  try {
    return {
      content: await readFile(file),
      headers: {
        'Content-Type': type,
        // Names in assets/ hold a hash of the content.
        'Cache-Control': path.startsWith('/assets/')
          ? 'private, max-age=31536000, immutable'
          : 'no-store',
      },
    }
  } catch {
    return null
  }
}

function fileFor(folder: string, path: string): string | null {
  try {
    const file = join(folder, decodeURIComponent(path.endsWith('/') ? `${path}index.html` : path))
    return file.startsWith(folder + sep) ? file : null
  } catch {
    return null
  }
}

// What the build can hold. Anything else is not for the pages.
const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.map': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.woff': 'font/woff',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
}
