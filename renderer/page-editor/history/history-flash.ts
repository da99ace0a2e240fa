/*
 * Lights up the place that a history change touched and puts the light out after a second.
 * `historyFlashRange` finds the place, which travels as transaction meta into the plugin state and
 * becomes decorations there. The plugin's view sees the raised `count`, starts a timer and then
 * dispatches a transaction that clears the light.
 */
import type { Node } from 'prosemirror-model'
import { Plugin, PluginKey, type Transaction } from 'prosemirror-state'
import { Decoration, type DecorationAttrs, DecorationSet } from 'prosemirror-view'
import { readCaretAlone } from '../core/late-caret'
import type { NoteHistoryApplication } from './step-history'

// An undo may change a place that nobody is looking at: it lights up for a moment.

export const HISTORY_FLASH_TR = 'zelkora-history-flash'
const HISTORY_FLASH_MS = 1000
const FLASH_CLASS = 'pm-history-flash'

interface Range {
  from: number
  to: number
}

interface FlashState {
  shown: DecorationSet
  /**
   * Rises with each flash and stays as it is on clearing, so the clearing transaction starts no
   * new timer.
   */
  count: number
}

const historyFlashKey = new PluginKey<FlashState>('zelkora-history-flash')

export function historyFlashPlugin(): Plugin<FlashState> {
  return new Plugin({
    key: historyFlashKey,
    state: {
      init: () => ({ shown: DecorationSet.empty, count: 0 }),
      apply(tr, state) {
        const flash: Range | { clear: true } | undefined = tr.getMeta(HISTORY_FLASH_TR)
        if (!flash) {
          const isIdle = state.shown === DecorationSet.empty
          // Edits made while the light is on move it along with its text.
          return isIdle ? state : { ...state, shown: state.shown.map(tr.mapping, tr.doc) }
        }
        if ('clear' in flash) return { ...state, shown: DecorationSet.empty }
        return { shown: buildFlashDecos(tr.doc, flash), count: state.count + 1 }
      },
    },
    props: { decorations: state => historyFlashKey.getState(state)?.shown },
    view() {
      let lastCount = 0
      let timer: ReturnType<typeof setTimeout> | undefined
      return {
        update(view) {
          const count = historyFlashKey.getState(view.state)?.count ?? 0
          if (count === lastCount) return
          lastCount = count
          // A second flash within the time gets its full second, as the timer of the first would
          // cut it short.
          clearTimeout(timer)
          timer = setTimeout(() => {
            readCaretAlone(view)
            view.dispatch(view.state.tr.setMeta(HISTORY_FLASH_TR, { clear: true }))
          }, HISTORY_FLASH_MS)
        },
        destroy: () => clearTimeout(timer),
      }
    },
  })
}

// `ownMaps`: how many of the transaction's changes the history made itself.
export function historyFlashRange(
  tr: Transaction,
  application: NoteHistoryApplication,
  ownMaps: number,
): Range | null {
  const end = tr.doc.content.size
  // Without steps no map tells what changed, so the selection stands in, cut to the page: anchor
  // 12 and head 5 in a page of size 9 give 5 to 9.
  if (application.kind !== 'steps') {
    if (!application.selection) return null
    const { anchor, head } = application.selection
    return { from: Math.min(anchor, head, end), to: Math.min(Math.max(anchor, head), end) }
  }
  let from = Number.POSITIVE_INFINITY
  let to = 0
  tr.mapping.maps.slice(0, ownMaps).forEach((map, at) => {
    // A map's new positions hold right after its own step. The later maps, those of the
    // normalization too, carry them to the final page.
    const later = tr.mapping.slice(at + 1)
    map.forEach((_oldStart, _oldEnd, start, stop) => {
      from = Math.min(from, later.map(start, 1))
      to = Math.max(to, later.map(stop, -1))
    })
  })
  // `from` is still infinite if no map had a range, as with steps that only set attributes. After
  // a deletion at 20 and a later insertion of 4 there, `from` is 24 and `to` 20, so both become
  // 24.
  return from > end ? null : { from, to: Math.max(from, to) }
}

function buildFlashDecos(doc: Node, range: Range): DecorationSet {
  const from = Math.min(Math.max(0, range.from), doc.content.size)
  const to = Math.min(Math.max(from, range.to), doc.content.size)
  const attributes = { class: FLASH_CLASS }
  if (from < to) return DecorationSet.create(doc, lightUp(doc, from, to, attributes))
  // Something was taken away: the block that it stood in.
  const $place = doc.resolve(from)
  const block = $place.nodeAfter ?? $place.nodeBefore
  // At depth 0 no node surrounds the place, and `before()` would throw. There the block behind it
  // lights up, or else the one in front.
  if ($place.depth > 0) {
    const node = Decoration.node($place.before(), $place.after(), attributes)
    return DecorationSet.create(doc, [node])
  }
  if (!block) return DecorationSet.empty
  const start = $place.nodeAfter ? from : from - block.nodeSize
  return DecorationSet.create(doc, [Decoration.node(start, start + block.nodeSize, attributes)])
}

// Tables and rows light up as a whole: to draw a colour in each of thousands of cells takes longer than to
// draw the cells.
function lightUp(doc: Node, from: number, to: number, attributes: DecorationAttrs): Decoration[] {
  const lights: Decoration[] = []
  // Up to here all is lit. For 5 to 60 with a table at 20 to 50: inline 5 to 20, the table as a
  // node, inline 50 to 60.
  let rest = from
  doc.nodesBetween(from, to, (node, pos) => {
    const end = pos + node.nodeSize
    const isWhole = from <= pos && end <= to
    // A table that is only partly in the range is entered, so that its whole rows can still light
    // up as nodes.
    if (!isWhole || !['table', 'row'].includes(node.type.spec.tableRole ?? '')) return true
    if (rest < pos) lights.push(Decoration.inline(rest, pos, attributes))
    lights.push(Decoration.node(pos, end, attributes))
    rest = end
    return false
  })
  if (rest < to) lights.push(Decoration.inline(rest, to, attributes))
  return lights
}
