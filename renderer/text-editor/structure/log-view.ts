/*
 * Colours the levels and stamps of a log, dims what the filter leaves out and explains a stamp on
 * hover. The filter lives in logFilterField: an effect changes it, and the plugin answers that
 * effect by building the decorations of the visible lines again. The hover reads the same field,
 * so that the time it tells is measured from a line that isn't dimmed.
 */
import { type Extension, type Range, RangeSet } from '@codemirror/state'
import {
  Decoration,
  type DecorationSet,
  type EditorView,
  hoverTooltip,
  ViewPlugin,
} from '@codemirror/view'
import { analyzeLogLine, type LogLevel } from '../../../shared/code/sniffing/log'
import { DEFAULT_LOCALE } from '../../../shared/settings/record'
import { readCachedLocale } from '../../ui'
import { compileLogFilter, hasFilterEffect, logFilterField, shouldDimLogLine } from './log-filter'
import { buildTimestampTooltip, type LogTimestamp, parseLogTimestamp } from './log-time'
import { tooltipTheme } from './tooltip-theme'
import './log-view.css'

// What logs have in place of a grammar.
export function logHighlightExtension(): Extension {
  // The drawing and the hover read the field with state.field, which throws if the editor lacks
  // it, so these belong together.
  return [logFilterField, drawing, timestampHover, tooltipTheme]
}

const dimmed = Decoration.line({ class: 'cm-log-dim' })
/**
 * Info and debug have no entry: their lines get no class, only a mark on the word.
 */
const lineOf: Partial<Record<LogLevel, Decoration>> = {
  error: Decoration.line({ class: 'cm-log-line-error' }),
  warn: Decoration.line({ class: 'cm-log-line-warn' }),
}
const timestamp = Decoration.mark({ class: 'cm-log-ts' })
const wordOf: Record<LogLevel, Decoration> = {
  error: Decoration.mark({ class: 'cm-log-error' }),
  warn: Decoration.mark({ class: 'cm-log-warn' }),
  info: Decoration.mark({ class: 'cm-log-info' }),
  debug: Decoration.mark({ class: 'cm-log-debug' }),
}

const drawing = ViewPlugin.define(
  view => ({
    decorations: buildLogDecorations(view),
    update(update) {
      // A new filter changes neither the text nor the viewport. Without the last test the old
      // dimming would stay until the next scroll or edit.
      if (update.docChanged || update.viewportChanged || hasFilterEffect(update)) {
        this.decorations = buildLogDecorations(update.view)
      }
    },
  }),
  { decorations: ({ decorations }) => decorations },
)

function buildLogDecorations({ state, visibleRanges }: EditorView): DecorationSet {
  const filter = compileLogFilter(state.field(logFilterField))
  const found: Range<Decoration>[] = []
  // Start of the first line not yet drawn. Two visible ranges can lie in one line, with a fold
  // between them: after a line from 0 to 50, a second range from 40 starts at 51, so nothing is
  // decorated twice.
  let next = 0
  for (const { from, to } of visibleRanges) {
    for (let at = Math.max(from, next); at <= to; at = next) {
      const line = state.doc.lineAt(at)
      // Set before the `continue` below, as the loop would otherwise stay on an empty line for
      // ever.
      next = line.to + 1
      if (line.length === 0) continue
      const { level, levelRange, timestampRange } = analyzeLogLine(line.text)
      // Dimming takes the place of the level's line class; the marks on stamp and word are added
      // either way.
      const whole = shouldDimLogLine(line.text, level, filter) ? dimmed : level && lineOf[level]
      if (whole) found.push(whole.range(line.from))
      const mark = (decoration: Decoration, [start, end]: readonly [number, number]) =>
        found.push(decoration.range(line.from + start, line.from + end))
      if (timestampRange) mark(timestamp, timestampRange)
      if (level && levelRange) mark(wordOf[level], levelRange)
    }
  }
  // A range set must be in order of position. `true` has it sorted, as the stamp is pushed before
  // the level wherever the two stand in the line.
  return RangeSet.of(found, true)
}

const HOVER_DELAY_MS = 300
// In search of the stamp before.
const HOVER_DELTA_SCAN_LINES = 2_000

const timestampHover = hoverTooltip(
  (view, pos) => {
    const line = view.state.doc.lineAt(pos)
    const stamp = stampOf(line.text)
    // Both ends of the stamp count as inside. Elsewhere in the line there is no tooltip.
    if (!stamp || pos < line.from + stamp.start || pos > line.from + stamp.end) return null
    const previous = previousStamp(view, line.number, stamp.time.kind)
    // Read at each hover, so the tooltip follows a change of language without a new extension.
    const locale = readCachedLocale() ?? DEFAULT_LOCALE
    const rows = buildTimestampTooltip(stamp.time, previous, locale)
    if (rows.length === 0) return null
    return {
      pos: line.from + stamp.start,
      end: line.from + stamp.end,
      above: true,
      create() {
        const dom = document.createElement('div')
        dom.className = 'cm-log-ts-tooltip'
        for (const row of rows) dom.appendChild(document.createElement('div')).textContent = row
        return { dom }
      },
    }
  },
  { hoverTime: HOVER_DELAY_MS },
)

function stampOf(line: string): { start: number; end: number; time: LogTimestamp } | null {
  // A line without a stamp gives an empty slice, which none of the patterns accepts, so the answer
  // is null.
  const [start, end] = analyzeLogLine(line).timestampRange ?? [0, 0]
  const time = parseLogTimestamp(line.slice(start, end))
  return time && { start, end, time }
}

// Of the same kind, in a line that isn't dimmed.
function previousStamp(
  { state }: EditorView,
  lineNumber: number,
  kind: LogTimestamp['kind'],
): LogTimestamp | null {
  const filter = compileLogFilter(state.field(logFilterField))
  const end = Math.max(1, lineNumber - HOVER_DELTA_SCAN_LINES)
  for (let number = lineNumber - 1; number >= end; number--) {
    const { text } = state.doc.line(number)
    const stamp = stampOf(text)
    // Also passes over lines without a stamp, whose kind is undefined.
    if (stamp?.time.kind !== kind) continue
    if (!shouldDimLogLine(text, analyzeLogLine(text).level, filter)) return stamp.time
  }
  return null
}
