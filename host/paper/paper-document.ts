import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { PaperPage } from '../../backend/ports'
import { escapeText } from '../../shared/editor/html-text'

// The stored page on the paper that was built for it. Its styles and fonts are the program's own.
export async function paperDocument(pages: string, { title, html }: PaperPage): Promise<string> {
  const paper = await readFile(join(pages, 'paper/index.html'), 'utf8')
  return paper
    .replace('<title></title>', () => `<title>${escapeText(title)}</title>`)
    .replace(
      /<body>\s*<\/body>/,
      () => `<body><main class="note-doc paper-page">${html}</main></body>`,
    )
}
