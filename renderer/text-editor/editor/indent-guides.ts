/*
 * Draws guides as line decorations that carry two numbers, the level of the line and that of the
 * caret's block, which the theme turns into background gradients. A redraw first gathers the
 * levels of all visible lines, then finds the block among them, then decorates. Writing behind the
 * indentation only moves what is there.
 */
import { type EditorState, type Extension, RangeSetBuilder } from '@codemirror/state'
import {
  Decoration,
  type DecorationSet,
  EditorView,
  ViewPlugin,
  type ViewUpdate,
} from '@codemirror/view'
import { isWithinLine, someChangedLine } from './within-line'

/**
 * Columns are rounded down to whole steps: five blanks are level 2.
 */
const STEP_COLUMNS = 2

// A thin line at each step of indentation, stronger beside the block that holds the caret.
export function indentGuides(): Extension {
  return [guides, theme]
}

const guides = ViewPlugin.define<{ decorations: DecorationSet }>(
  view => {
    const plugin = {
      decorations: drawGuides(view),
      update(update: ViewUpdate) {
        const { docChanged, viewportChanged, selectionSet, changes } = update
        // With only blanks in `before` the level itself may change, so the guides can't just be
        // moved.
        const isIndent = (_line: string, before: string) => before.trim() === ''
        if (isWithinLine(update) && !someChangedLine(update, isIndent)) {
          plugin.decorations = plugin.decorations.map(changes)
        } else if (docChanged || viewportChanged || selectionSet) {
          plugin.decorations = drawGuides(view)
        }
      },
    }
    return plugin
  },
  { decorations: plugin => plugin.decorations },
)

function drawGuides({ state, visibleRanges }: EditorView): DecorationSet {
  // Keyed by line, so that two visible ranges meeting in one line give it a single entry. The keys
  // also keep the rising order the builder needs.
  const levels = new Map<number, number>()
  for (const { from, to } of visibleRanges) {
    const last = state.doc.lineAt(to).number
    for (let line = state.doc.lineAt(from).number; line <= last; line++) {
      levels.set(line, levelOf(state, line))
    }
  }
  const caretLine = state.doc.lineAt(state.selection.main.head).number
  const block = blockAround(caretLine, levels)
  const builder = new RangeSetBuilder<Decoration>()
  for (const [line, level] of levels) {
    if (level === 0) continue
    const { from } = state.doc.line(line)
    const isInBlock = line >= block.start && line <= block.end
    builder.add(from, from, guideLine(level, isInBlock ? block.level : 0))
  }
  return builder.finish()
}

// Of the lines on screen. A line that opens or closes a block belongs to it.
function blockAround(line: number, levels: ReadonlyMap<number, number>) {
  const levelAt = (at: number) => levels.get(at) ?? 0
  const own = levelAt(line)
  const inner = levelAt(line + 1) > own ? line + 1 : levelAt(line - 1) > own ? line - 1 : line
  const level = levelAt(inner)
  let start = inner
  let end = inner
  // At level 0 the loops would never end, since lines outside the map count as 0 too.
  if (level > 0) {
    while (levelAt(start - 1) >= level) start--
    while (levelAt(end + 1) >= level) end++
  }
  return { start, end, level }
}

// A blank line belongs to the block around it.
function levelOf(state: EditorState, line: number): number {
  const own = ownLevel(state, line)
  if (own !== null) return own
  // Level 1 above and 3 below give 2, one step into the block that opens; 3 above and 1 below give
  // 3.
  const above = levelBeside(state, line, -1)
  return levelBeside(state, line, 1) > above ? above + 1 : above
}

const BLANK_LINES_MAX = 100

/**
 * The level of the nearest line with text in that direction, or 0 at the edge of the text or after
 * too many blank ones.
 */
function levelBeside(state: EditorState, line: number, step: 1 | -1): number {
  for (let away = 1; away <= BLANK_LINES_MAX; away++) {
    const at = line + away * step
    if (at < 1 || at > state.doc.lines) return 0
    const level = ownLevel(state, at)
    if (level !== null) return level
  }
  return 0
}

/**
 * Null for a line of nothing but blanks. A tab goes to the next tab stop: at a tab size of 4, a
 * blank and a tab make 4 columns, level 2.
 */
function ownLevel(state: EditorState, line: number): number | null {
  const { text } = state.doc.line(line)
  let columns = 0
  for (const letter of text) {
    if (letter === ' ') columns += 1
    else if (letter === '\t') columns += state.tabSize - (columns % state.tabSize)
    else return Math.floor(columns / STEP_COLUMNS)
  }
  return null
}

// Lines with the same guides share one: the editor then sees at a glance that nothing changed.
const guideLines = new Map<string, Decoration>()

/**
 * `active` is 0 outside the caret's block. The style takes one less, as the guide of level 1
 * stands at column 0: level 3 is drawn two steps in, at 4ch.
 */
function guideLine(level: number, active: number): Decoration {
  const key = `${level} ${active}`
  let line = guideLines.get(key)
  if (!line) {
    const style = `--levels: ${level}; --active-level: ${active - 1}`
    const className = active > 0 ? 'cm-indented cm-indented-active' : 'cm-indented'
    line = Decoration.line({ attributes: { class: className, style } })
    guideLines.set(key, line)
  }
  return line
}

const ink = (percent: number) => `color-mix(in srgb, var(--color-fg) ${percent}%, transparent)`
const steps = `repeating-linear-gradient(to right, ${ink(12)} 0 1px, transparent 1px ${STEP_COLUMNS}ch)`
const strong = `linear-gradient(${ink(30)}, ${ink(30)})`

const theme = EditorView.baseTheme({
  '.cm-indented': {
    backgroundImage: steps,
    backgroundOrigin: 'content-box',
    backgroundRepeat: 'no-repeat',
    backgroundSize: `calc(var(--levels) * ${STEP_COLUMNS}ch) 100%`,
  },
  '.cm-indented-active': {
    backgroundImage: `${strong}, ${steps}`,
    backgroundPosition: `calc(var(--active-level) * ${STEP_COLUMNS}ch) 0, 0 0`,
    backgroundSize: `1px 100%, calc(var(--levels) * ${STEP_COLUMNS}ch) 100%`,
  },
})
