import { type ComponentType, memo } from 'react'
import { type AnswerBlock, HEADING, LIST_ROW, splitAnswer, splitTableRow } from './answer-blocks'
import { inlineText } from './inline-text'

// An answer as it is read. Each of its parts is drawn once, while the answer still grows.
export function AnswerText({ text }: { text: string }) {
  return splitAnswer(text).map(({ kind, source }, place) => {
    const Block = BLOCKS[kind]
    // biome-ignore lint/suspicious/noArrayIndexKey: an answer only grows at its end
    return <Block key={place} source={source} />
  })
}

const BLOCKS: Record<AnswerBlock['kind'], ComponentType<{ source: string }>> = {
  code: memo(Code),
  table: memo(Table),
  heading: memo(Heading),
  bullets: memo(({ source }) => (
    <ul>
      <ListRows source={source} />
    </ul>
  )),
  numbers: memo(({ source }) => (
    <ol>
      <ListRows source={source} />
    </ol>
  )),
  text: memo(({ source }) => (
    <p>
      <Lines lines={source.split('\n')} />
    </p>
  )),
}

function Heading({ source }: { source: string }) {
  const [, level = '', text = ''] = HEADING.exec(source) ?? []
  return (
    <p className={level.length > 2 ? 'chat-heading-small' : 'chat-heading'}>{inlineText(text)}</p>
  )
}

function ListRows({ source }: { source: string }) {
  return source.split('\n').map((line, place) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: an answer only grows at its end
    <ListRow key={place} text={LIST_ROW.exec(line)?.[2] ?? ''} />
  ))
}

const ListRow = memo(({ text }: { text: string }) => <li>{inlineText(text)}</li>)

function Lines({ lines }: { lines: readonly string[] }) {
  // biome-ignore lint/suspicious/noArrayIndexKey: an answer only grows at its end
  return lines.map((line, place) => <Line key={place} text={line} isFirst={place === 0} />)
}

const Line = memo(({ text, isFirst }: { text: string; isFirst: boolean }) => (
  <>
    {!isFirst && <br />}
    {inlineText(text)}
  </>
))

// Drawn in pieces, so that a long one grows at its end alone.
const LINES_OF_PIECE = 50

function Code({ source }: { source: string }) {
  const lines = source.split('\n').slice(1)
  const pieces: string[] = []
  for (let at = 0; at < lines.length; at += LINES_OF_PIECE) {
    pieces.push(lines.slice(at, at + LINES_OF_PIECE).join('\n'))
  }
  return (
    <pre>
      {pieces.map((piece, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: an answer only grows at its end
        <CodePiece key={place} text={piece} />
      ))}
    </pre>
  )
}

// An empty line at its end would have no height.
const CodePiece = memo(({ text }: { text: string }) => <div>{`${text}\n`}</div>)

function Table({ source }: { source: string }) {
  const [head = '', , ...rows] = source.split('\n')
  return (
    <div className="chat-table">
      <table>
        <thead>
          <TableRow line={head} Cell="th" />
        </thead>
        <tbody>
          {rows.map((row, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: an answer only grows at its end
            <TableRow key={place} line={row} Cell="td" />
          ))}
        </tbody>
      </table>
    </div>
  )
}

const TableRow = memo(({ line, Cell }: { line: string; Cell: 'th' | 'td' }) => (
  <tr>
    {splitTableRow(line).map((cell, place) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: an answer only grows at its end
      <Cell key={place}>{inlineText(cell)}</Cell>
    ))}
  </tr>
))
