import { type ComponentType, memo } from 'react'
import { type AnswerBlock, HEADING, LIST_ROW, splitAnswer, splitTableRow } from './answer-blocks'
import { inlineText } from './inline-text'

// An answer as it is read. It may be long, and it is drawn anew with each word that arrives: so
// every block, and every piece of a long one, is named by its own text and drawn once.
export function AnswerText({ text }: { text: string }) {
  const rest = text.slice(FORMATTED_CHARS)
  return (
    <>
      {splitAnswer(text.slice(0, FORMATTED_CHARS)).map(({ kind, source }, place) => {
        const Block = BLOCKS[kind]
        // biome-ignore lint/suspicious/noArrayIndexKey: an answer only grows at its end
        return <Block key={place} source={source} />
      })}
      {rest && (
        <div className="whitespace-pre-wrap">
          <Pieces lines={rest.split('\n').flatMap(brokenAtWords)} of={PlainLines} />
        </div>
      )}
    </>
  )
}

// Some thirty thousand words. What lies behind them is no answer any more, and must not hold up
// the window with a mass of markup: it is shown as it was written.
const FORMATTED_CHARS = 200_000

type Part = ComponentType<{ source: string }>

const BLOCKS: Record<AnswerBlock['kind'], Part> = {
  code: memo(({ source }) => <Code lines={source.split('\n').slice(1)} />),
  table: memo(Table),
  heading: memo(Heading),
  bullets: memo(({ source }) => (
    <ul>
      <Pieces lines={source.split('\n')} of={ListRows} />
    </ul>
  )),
  // Behind a blank line or points of their own the numbers go on.
  numbers: memo(({ source }) => (
    <ol start={Number.parseInt(source, 10)}>
      <Pieces lines={source.split('\n')} of={ListRows} />
    </ol>
  )),
  text: memo(({ source }) => (
    <div>
      <Pieces lines={source.split('\n').flatMap(brokenAtWords)} of={TextLines} />
    </div>
  )),
}

const LINES_OF_PIECE = 50

function Pieces({ lines, of: Piece }: { lines: readonly string[]; of: Part }) {
  const pieces: string[] = []
  for (let at = 0; at < lines.length; at += LINES_OF_PIECE) {
    pieces.push(lines.slice(at, at + LINES_OF_PIECE).join('\n'))
  }
  // biome-ignore lint/suspicious/noArrayIndexKey: an answer only grows at its end
  return pieces.map((piece, place) => <Piece key={place} source={piece} />)
}

function Heading({ source }: { source: string }) {
  const [, level = '', text = ''] = HEADING.exec(source) ?? []
  return (
    <p className={level.length > 2 ? 'chat-heading-small' : 'chat-heading'}>{inlineText(text)}</p>
  )
}

const ListRows = memo(({ source }: { source: string }) =>
  source.split('\n').map((line, place) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: an answer only grows at its end
    <li key={place}>{inlineText(LIST_ROW.exec(line)?.[2] ?? '')}</li>
  )),
)

// Each is a block of its own: of one block the browser would lay out every line again.
const TextLines = memo(({ source }: { source: string }) =>
  // biome-ignore lint/suspicious/noArrayIndexKey: an answer only grows at its end
  source.split('\n').map((line, place) => <p key={place}>{inlineText(line)}</p>),
)

// No reader minds where a line breaks that is longer than this.
const LONGEST_LINE = 3_000

function brokenAtWords(line: string): string[] {
  const pieces: string[] = []
  let from = 0
  while (line.length - from > LONGEST_LINE) {
    const space = line.lastIndexOf(' ', from + LONGEST_LINE)
    const to = space > from ? space + 1 : from + LONGEST_LINE
    pieces.push(line.slice(from, to))
    from = to
  }
  return [...pieces, line.slice(from)]
}

function Code({ lines }: { lines: readonly string[] }) {
  return (
    <pre className="row-fade">
      <Pieces lines={lines} of={PlainLines} />
    </pre>
  )
}

// An empty line at the end of a block has a height only before another break.
const PlainLines = memo(({ source }: { source: string }) => <div>{`${source}\n`}</div>)

// A larger one would hold up the window with every row. It is shown as it was written.
const MOST_CELLS = 2_000

function Table({ source }: { source: string }) {
  const [head = '', separator = '', ...rows] = source.split('\n')
  if (source.split('|').length > MOST_CELLS) return <Code lines={[head, separator, ...rows]} />
  return (
    <div className="chat-table row-fade">
      <table>
        <thead>
          <tr>
            {splitTableRow(head).map((cell, place) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: an answer only grows at its end
              <th key={place}>{inlineText(cell)}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          <Pieces lines={rows} of={TableRows} />
        </tbody>
      </table>
    </div>
  )
}

const TableRows = memo(({ source }: { source: string }) =>
  source.split('\n').map((line, row) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: an answer only grows at its end
    <tr key={row}>
      {splitTableRow(line).map((cell, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: an answer only grows at its end
        <td key={place}>{inlineText(cell)}</td>
      ))}
    </tr>
  )),
)
