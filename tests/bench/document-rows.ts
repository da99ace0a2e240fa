/*
 * Compares our conversions with the libraries beneath them, and the time for a text of 8 MB with
 * eight times that for 1 MB. Texts are made by repeating a numbered section. The conversions are
 * built into one script and run in a browser page, which times each by itself and answers with the
 * figure.
 */
import { chromium } from '@playwright/test'
import { build } from 'vite'
import type { conversions } from './document-page'
import { compare, type Row } from './measure'

declare const window: { conversions: typeof conversions }
type Conversion = keyof typeof conversions

export const documentRows: Row[] = [
  {
    name: 'reading and writing a page of 1 MB',
    against: 'the schema library alone',
    aim: 1.5,
    measure: () =>
      compareConversions('readAndWritePage', 'bareReadAndWritePage', pageSection, 1_000_000),
  },
  {
    name: 'Markdown of 1 MB as a page',
    against: 'the Markdown lexer alone',
    aim: 1.5,
    measure: () =>
      compareConversions('readMarkdown', 'bareReadMarkdown', markdownSection, 1_000_000),
  },
  {
    name: 'Markdown of 8 MB as a page',
    against: 'the same for 1 MB, eight times',
    aim: 1.5,
    measure: () => growth('readMarkdown', markdownSection),
  },
  {
    name: 'reading and writing a page of 8 MB',
    against: 'the same for 1 MB, eight times',
    aim: 1.5,
    measure: () => growth('readAndWritePage', pageSection),
  },
]

type Section = (number: number) => string

/**
 * The section brings together a heading, inline marks, a nested list, a table and a code block.
 * Its number goes into the link, the table and the code, so no two sections are alike.
 */
const markdownSection: Section = number => `## Раздел ${number}

Обычный абзац заметки с **несколькими словами**, [ссылкой](https://example.org/${number}) и \`кодом\`.

- первый пункт
- второй, и *в нём*
  - вложенный

| имя | число |
| --- | ---: |
| строка | ${number} |

\`\`\`js
const answer = ${number} < 42 && "да"
\`\`\`

`

const pageSection: Section = number =>
  `<h2>Раздел ${number}</h2><p>Обычный абзац заметки с <strong>несколькими словами</strong>, ` +
  `<a href="https://example.org/${number}">ссылкой</a> и <code>кодом</code>.</p>` +
  '<ul><li><p>первый пункт</p></li><li><p>второй, и <em>в нём</em></p></li></ul>' +
  '<table class="note-table"><tbody><tr><td><p>имя</p></td><td><p>число</p></td></tr></tbody></table>'

function textOf(section: Section, characters: number): string {
  let text = ''
  // Adds whole sections until the size is reached, so the text may run over by less than one
  // section and never ends in the middle of a tag. The size is counted in characters: a Cyrillic
  // letter is one here, though it takes two bytes in UTF-8.
  for (let number = 1; text.length < characters; number++) text += section(number)
  return text
}

function compareConversions(ours: Conversion, bare: Conversion, section: Section, size: number) {
  const text = textOf(section, size)
  return inBrowser(run => compare(run(ours, text), run(bare, text), 9))
}

function growth(conversion: Conversion, section: Section) {
  const [large, small] = [textOf(section, 8_000_000), textOf(section, 1_000_000)]
  return inBrowser(run => {
    const once = run(conversion, small)
    // If the time grows in step with the text, both sides come out alike. A conversion whose cost
    // grows with the square would take 64 times as long, eight times the figure it is held
    // against.
    return compare(run(conversion, large), async () => 8 * (await once()), 3)
  })
}

type Run = (conversion: Conversion, text: string) => () => Promise<number>

async function inBrowser<Result>(work: (run: Run) => Promise<Result>): Promise<Result> {
  await build({
    configFile: false,
    logLevel: 'warn',
    build: {
      lib: {
        entry: 'tests/bench/document-page.ts',
        formats: ['iife'],
        name: 'documentPage',
        fileName: () => 'document-page.js',
      },
      outDir: 'dist/bench',
      emptyOutDir: false,
    },
  })
  const browser = await chromium.launch({ executablePath: process.env.ZELKORA_BROWSER })
  try {
    const page = await browser.newPage()
    await page.addScriptTag({ path: 'dist/bench/document-page.js' })
    // Gives back a function, so that nothing runs until the comparison calls for it. The text is
    // sent to the page anew each time, but the clock starts only there, after it has arrived.
    return await work(
      (conversion, text) => () =>
        page.evaluate(([name, input]) => window.conversions[name](input), [
          conversion,
          text,
        ] as const),
    )
  } finally {
    await browser.close()
  }
}
