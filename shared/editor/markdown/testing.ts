/*
 * Builds a random Markdown text top down: blocks are drawn by kind, filled with lines of inline
 * parts, and joined as strings. Lists and quotes call back into the block level with a greater
 * depth, which is what ends that nesting. All choices draw from one random function, so an added,
 * dropped or moved draw changes what a given seed yields from there on. The tables below mix real
 * signs with escaped ones and half-open ones.
 */
import { randomOf } from '../testing'

// Markdown for tests, put together by chance from a seed. Each word of its own is numbered
// ("w12x"), so that a lost one is noticed.
export function randomMarkdown(seed: number): string {
  return new MarkdownMaker(randomOf(seed)).text()
}

const prose = [
  'Вчера в 18:30 созвонились с подрядчиком: смету (v2.1) пришлют до пятницы, аванс — 30 %.',
  '«Не забудь: ключи у соседки», — сказала она; и ушла… А мы остались.',
  'Температура −5 °C, ветер 3–7 м/с; давление 745 мм рт. ст. (норма — 760).',
  'The meeting moved to 4 p.m.; bring the Q3 numbers, the old contract & a pen.',
  "It's 3 * 4 = 12, not 3*4*5; snake_case_name and __init__.py stay as they are.",
  'Цена: $5-10/мес., т.е. ~600 р. — дешевле, чем у A&B Co. (см. п. 3.2).',
  'if (a < b && c > d) { return x[i][j]; } // C:\\Users\\anna\\notes',
]

const signs = [
  '&nbsp;',
  '&amp;nbsp;',
  '\\&copy;',
  '&#35; ',
  '&lt;b&gt;',
  '<b>',
  '</b>',
  '\\<img src="https://x.org/a_b">',
  '<img src="https://x.org/a_b">',
  '<!-- note -->',
  '<https://x.org/a*b*c>',
  'https://x.org/a_b_c?d=1&copy=2#e',
  'www.x.org/~a_(b)_c.',
  'anna_b@x-y.ru',
  '\\*',
  '\\_',
  '\\#',
  '\\`',
  '\\\\',
  '*',
  '_',
  '**',
  '~',
  '~~',
  '`',
  '``',
  '[',
  ']',
  '[]',
  '(',
  ')',
  '!',
  '|',
  '\\|',
  '#',
  '1.',
  '1\\.',
  '2)',
  '-',
  '+',
  '=',
  '>',
  '—',
  '«',
  '»',
  '…',
  ':',
  '"',
  '[^1]',
  '[[',
  ']]',
  '$x_1*a*\\,\\{b\\}$',
  '😀',
  '  ',
  '\u00a0',
  '\\',
]

/**
 * Put before the text of a line in a paragraph. The unescaped ones can start a block there, as
 * "1985. " can start a list, while those with a backslash have to stay text.
 */
const lineStarts = [
  '1. ',
  '1985. ',
  '2) ',
  '- ',
  '+ ',
  '* ',
  '# ',
  '#### ',
  '#',
  '> ',
  '| ',
  '=== ',
  '===',
  '---',
  '- - -',
  '\\- ',
  '\\# ',
  '1\\. ',
  '\\> ',
  '\\+ ',
  '\\---',
  '\\===',
  '    ',
  '\t',
  ': ',
  '~~~ ',
  '[^1]: ',
  '[a]: ',
  '|---|',
  '-|-',
]

const codeLines = [
  '',
  '',
  ' ',
  '    return a',
  '\tb',
  '```',
  '````',
  '~~~',
  '# no heading',
  '- no item',
  '<div>&nbsp;</div>',
  'a | b',
  '\\',
  '> c',
  '1. d',
]

class MarkdownMaker {
  /**
   * Shared by the whole text and never reset, so no number comes twice.
   */
  private count = 0

  constructor(private readonly random: () => number) {}

  text(): string {
    const head = this.chance(0.04) ? '---\ntitle: a\n---\n\n' : ''
    const text = head + this.blocks(0, 1 + this.upTo(2))
    // Done last, since the methods below join and split by "\n" alone.
    return this.chance(0.05) ? text.replaceAll('\n', '\r\n') : text
  }

  private pick<Value>(values: readonly Value[]): Value {
    // Needs a random number from 0 up to but not including 1. At 1 the index would be past the
    // end, and the cast would hide the undefined. An entry listed twice is twice as likely.
    return values[Math.floor(this.random() * values.length)] as Value
  }

  private chance(share: number): boolean {
    return this.random() < share
  }

  private upTo(most: number): number {
    // Both ends are included: with most = 2, a draw of 0.7 gives floor(2.1) = 2.
    return Math.floor(this.random() * (most + 1))
  }

  private many(most: number, make: (index: number) => string): string[] {
    // At least one and at most "most" entries, so callers never join an empty list.
    return Array.from({ length: 1 + this.upTo(most - 1) }, (_, index) => make(index))
  }

  private word(): string {
    this.count += 1
    // The closing "x" keeps "w1x" from being found within "w12x".
    return `w${this.count}x`
  }

  private blocks(depth: number, count: number): string {
    let text = ''
    for (let index = 0; index < count; index++) {
      // A single line break puts the next block right under this one, where it may be read as part
      // of it.
      text += this.block(depth) + (this.chance(0.85) ? '\n\n' : '\n')
    }
    return text.replace(/\n+$/, '\n')
  }

  private block(depth: number): string {
    // Functions, not texts: only the picked one runs. Otherwise each call would build every kind,
    // use up word numbers and nest without need.
    const kinds = [
      () => this.lines(),
      () => this.lines(),
      () => this.lines(),
      () => this.heading(),
      () => this.fenced(),
      () => this.indentedCode(),
      () => this.table(),
      () => this.pick(['---', '***', '- - -', '___']),
      () => this.pick(['<div>', '<details>\n<summary>', '</div>', '<!-- ', '<br>']) + this.word(),
      () => `[${this.word()}]: ${this.pick(['https://x.org/', '10:30', '<a b>'])}`,
    ]
    const nesting = [
      () => this.list(depth),
      () => this.list(depth),
      () => this.list(depth),
      () => this.quote(depth),
    ]
    return this.pick(depth < 3 ? [...kinds, ...nesting] : kinds)()
  }

  private lines(): string {
    return this.many(3, index => {
      // Later lines get a sign more often than the first, to test what may interrupt a paragraph.
      const start = this.chance(index > 0 ? 0.4 : 0.15) ? this.pick(lineStarts) : ''
      return start + this.inline()
    }).join(this.pick(['\n', '  \n', '\\\n', '<br>']))
  }

  private heading(): string {
    if (this.chance(0.2)) return `${this.inline()}\n${this.pick(['===', '---'])}`
    return `${'#'.repeat(1 + this.upTo(5))} ${this.inline()}${this.pick(['', '', ' #', ' ##', '#'])}`
  }

  private codeText(): string {
    // A line of code may equal the fence around it and so close the block early.
    return this.many(6, () => (this.chance(0.5) ? this.word() : this.pick(codeLines))).join('\n')
  }

  private fenced(): string {
    const fence = this.pick(['```', '````', '~~~', '`````'])
    const language = this.pick(['', 'js', 'py', 'Unknown', 'js {1,2}'])
    return `${fence}${language}\n${this.codeText()}\n${fence}`
  }

  private indentedCode(): string {
    return indented(this.codeText(), '    ')
  }

  private table(): string {
    const columns = 1 + this.upTo(2)
    const row = (cell: () => string) =>
      `| ${Array.from({ length: columns + (this.chance(0.1) ? 1 : 0) }, cell).join(' | ')} |`
    const cell = () => (this.chance(0.1) ? '' : this.inline())
    const rule = `|${Array.from({ length: columns }, () => this.pick(['---', ':-:', '--:'])).join('|')}|`
    return [row(cell), rule, ...this.many(3, () => row(cell))].join('\n')
  }

  private list(depth: number): string {
    const bullet = this.pick(['-', '*', '+', '1.', '7.', '3)', '- [ ]', '- [x]'])
    const gap = this.chance(0.3) ? '\n\n' : '\n'
    return this.many(4, index => {
      const isTask = bullet.includes('[') || this.chance(0.05)
      const marker = /^\d/.test(bullet)
        ? `${Number.parseInt(bullet, 10) + index}${bullet.at(-1)}`
        : bullet.charAt(0)
      const start = `${marker} `
      const content = this.chance(0.7) ? this.inline() : this.blocks(depth + 1, 1 + this.upTo(2))
      // Drawn apart from the content, so the depth is checked here too. A list at depth 3 gets no
      // inner one, and its blocks at depth 4 hold no nesting.
      const inner = this.chance(0.15) && depth < 3 ? `\n${this.list(depth + 1)}` : ''
      // Following lines are indented by the marker's width, four blanks for "10. ", to stay in the
      // item. The first loses its indent because the marker stands there.
      const text = indented(content.trimEnd() + inner, ' '.repeat(start.length)).trimStart()
      return start + (isTask ? this.pick(['[ ] ', '[x] ']) : '') + text
    }).join(gap)
  }

  private quote(depth: number): string {
    // Empty lines get a bare ">", as without it the quote would end there.
    return indented(this.blocks(depth + 1, 1 + this.upTo(2)).trimEnd(), '> ', '>')
  }

  private inline(): string {
    if (this.chance(0.12)) return this.pick(prose)
    return this.many(6, () => this.part()).join(this.pick([' ', ' ', '']))
  }

  private part(): string {
    if (this.chance(0.45)) return this.word()
    if (this.chance(0.5)) return this.pick(signs)
    // All entries are built before one is picked, so the words of the others use up numbers as
    // well. From a count of 10, "w13x" may be written and "w11x" never appear: a gap in the
    // numbers is no lost word. The nested inline text has no depth limit, but a call leads to only
    // about 0.25 further ones on average, so it ends.
    const text = this.pick([
      this.word(),
      `${this.word()}:`,
      `«${this.word()}»`,
      `(${this.word()})`,
      `${this.word()} ${this.pick(signs)} ${this.word()}`,
      this.chance(0.3) ? this.inline() : this.word(),
    ])
    const sign = this.pick(['*', '**', '***', '_', '__', '~~', '`', '``', '[', '![', '<u>'])
    if (sign === '[' || sign === '![') {
      const target = this.pick([
        'https://x.org/a_b',
        'https://x.org/a_(b)?c=1&copy=2',
        'a%20b.png',
        '<a b>',
        '#a',
        'https://x.org "т"',
        'file:///a',
      ])
      return `${sign}${text}](${target})`
    }
    // Apart from "<u>", the closing sign is the opening one again.
    return sign + text + (sign === '<u>' ? '</u>' : sign)
  }
}

function indented(text: string, indent: string, ofEmpty = ''): string {
  return text
    .split('\n')
    .map(line => (line ? indent + line : ofEmpty))
    .join('\n')
}
