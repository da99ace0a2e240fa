/*
 * Builds random but repeatable ProseMirror documents for tests. One seed starts a stream of
 * numbers, and the choices of blocks, attributes, marks and words are drawn from it in turn. Block
 * types come from the schema itself, and containers are filled by following its content rules, so
 * what is made has a valid structure. Since all draws share one stream, adding, removing or moving
 * one gives other documents for the same seeds.
 */
import type { Mark, Node, NodeType } from 'prosemirror-model'
import { zelkoraSchema } from './schema/schema'
import { withWholeTables } from './table-places'

// Documents for tests, made by chance from a seed over everything that the schema holds.
export function randomDoc(seed: number, blocks = 12): Node {
  const random = randomOf(seed)
  // Cells get their spans without regard to the rows around them, so tables are evened out at the
  // end: a rowspan of 3 in a last row becomes 1, and short rows are filled up.
  return withWholeTables(new DocMaker(random).doc(blocks))
}

export function randomOf(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    // The unsigned shift keeps the result at 0 or more and below 1. Picking by index relies on
    // that, as a 1 would reach past the end of a list.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

/**
 * Texts that look like markup or entities, or hold unusual blanks and line ends, to try out
 * escaping and reading back. None may be empty, because ProseMirror refuses empty text nodes and
 * the gap between two words can be empty.
 */
const words = [
  'слово',
  'Ёлка',
  'a < b',
  '&amp;',
  '"кавычки"',
  'x > y',
  "it's",
  'раз\u00a0два',
  '😀',
  '<br>',
  '</p>',
  '--',
  '#t_abc1',
  'конец.',
  '{}',
  '`code`',
  '\u0001',
  '\ufeff',
  'a\r\nб',
]
const colors = ['#ff0000', 'rgb(1, 2, 3)', 'Red', 'hsl(10 20% 30% / 0.5)', '#FEF08A']

class DocMaker {
  constructor(private readonly random: () => number) {}

  doc(count: number): Node {
    const blocks = Array.from({ length: count }, () => this.block(0))
    // The fixed last paragraph means that a document has a block even for a count of 0.
    return zelkoraSchema.node('doc', null, [...blocks, this.textblock('paragraph', 'конец')])
  }

  private pick<Value>(values: readonly Value[]): Value {
    // A value listed twice is twice as likely. With three values, 0.7 gives 2.1 and so the last
    // one. An empty list gives undefined, despite the cast.
    return values[Math.floor(this.random() * values.length)] as Value
  }

  private chance(share: number): boolean {
    return this.random() < share
  }

  private block(depth: number): Node {
    const type = this.pick(
      Object.values(zelkoraSchema.nodes).filter(
        type => type.isInGroup('block') && (depth < 3 || type.isTextblock || type.isLeaf),
      ),
    )
    return this.node(type, depth)
  }

  private node(type: NodeType, depth: number): Node {
    // Drawn before the children, so a change to the attributes also changes what is put inside.
    const attrs = this.attrs(type)
    if (type.isLeaf) return type.create(attrs)
    if (type.isTextblock) return type.create(attrs, this.inline())
    const count = 1 + Math.floor(this.random() * 3)
    const children: Node[] = []
    let match = type.contentMatch
    // Goes past the count as long as the content rule is not satisfied: where two children are
    // required, a count of 1 still gives two.
    while (children.length < count || !match.validEnd) {
      const types = Array.from({ length: match.edgeCount }, (_, index) => match.edge(index))
      // Nothing more may follow here, so the node ends with fewer children than drawn.
      if (types.length === 0) break
      // Keeps the nesting finite: from depth 2 on, a child from the block group has to be small.
      // Rows and other types outside that group still pass, since their parents cannot do without
      // them. At least one type must be left to pick from.
      const { type: childType, next } = this.pick(
        types.filter(({ type }) => depth < 2 || !type.isInGroup('block') || isSmall(type)),
      )
      children.push(this.node(childType, depth + 1))
      match = next
    }
    // Throws if the children do not fit the type, so a mistake in the walk above shows at once.
    return type.createChecked(attrs, children)
  }

  private textblock(name: 'paragraph', text: string): Node {
    return zelkoraSchema.node(name, null, [zelkoraSchema.text(text)])
  }

  private inline(): Node[] {
    // Leaves some text blocks empty, a case that is written differently from a filled one.
    if (this.chance(0.15)) return []
    // One to five pieces: 0.9 gives 4.5, and so five. ProseMirror joins neighbouring texts that
    // have equal marks.
    return Array.from({ length: 1 + Math.floor(this.random() * 5) }, () => {
      const marks = this.marks()
      if (this.chance(0.12)) return zelkoraSchema.node('hard_break', null, undefined, marks)
      const gap = this.pick([' ', '', '  ', '\t', ' \n '])
      return zelkoraSchema.text(this.pick(words) + gap + this.pick(words), marks)
    })
  }

  private marks(): readonly Mark[] {
    const { marks } = zelkoraSchema
    return Object.values(marks).reduce<readonly Mark[]>((set, type) => {
      if (!this.chance(0.15)) return set
      const color = this.pick(colors)
      // The whole table is built for each mark that is taken, so its picks use up numbers even
      // where the mark has no entry. Such a mark gets its default attributes.
      const attrs = {
        underline: { color: this.pick([null, color]) },
        textColor: { color },
        highlight: { color },
        fontSize: { size: this.pick(['18px', '1.5em']) },
        mention: { label: this.pick(words) },
        link: {
          href: this.pick(['https://example.org/?a=1&b=2', 'zelkora://p/note/s', '#a']),
          title: this.pick([null, 'Подсказка']),
          zelkoraItemId: this.pick([null, 'n_abc1']),
        },
      }[type.name]
      // Adding through the set keeps the marks in schema order and respects those that exclude
      // each other.
      return type.create(attrs).addToSet(set)
    }, [])
  }

  private attrs(type: NodeType): Record<string, unknown> {
    const text = `${this.pick(words)}\n${this.pick(words)}`
    // One flag serves several attributes of a node, so they change together: naturalWidth and
    // naturalHeight are both set or both null.
    const flag = this.chance(0.5)
    const anchorId = this.pick([null, null, 'abcd12'])
    const own: Record<string, object> = {
      paragraph: { align: this.pick([null, 'center', 'right', 'justify']) },
      heading: { level: this.pick([1, 2, 3]), align: this.pick([null, 'center']) },
      ordered_list: {
        order: this.pick([0, 1, 5, 999_999_999]),
        letters: this.pick([null, null, 'I', 'а', '1)']),
      },
      checklist_item: { done: flag },
      code_block: {
        language: this.pick(['plaintext', 'json', 'cpp']),
        source: this.pick(['', text, '\n\n', '  x <br>\n</p>']),
        folds: this.pick([null, '[[1,2]]']),
        langPinned: flag,
        collapsed: flag,
      },
      diagram_embed: { diagramId: 'd_1', height: 300, width: this.pick([420, 500]) },
      page_embed: { pageId: 'n_1', height: this.pick([320, 500]) },
      image_figure: {
        attachmentId: this.pick(['', 'ab12']),
        src: 'zelkora-attachment://n_1/ab12.png',
        alt: this.pick(['', text]),
        width: this.pick([null, 200]),
        align: this.pick(['inline', 'left', 'right', 'block']),
        caption: this.pick(['', text]),
        rotation: this.pick([0, 90, 270]),
        naturalWidth: flag ? 10 : null,
        naturalHeight: flag ? 20 : null,
        pendingToken: this.pick(['', 't1']),
        pendingUrl: this.pick(['', 'https://example.org/a.png?b=1&c']),
      },
      file_attachment_chip: {
        fileId: 'f1',
        filename: text,
        mime: this.pick(['', 'a/b']),
        kind: this.pick(['copy', 'link']),
      },
      callout: { kind: this.pick(['info', 'warning', 'tip']) },
      section: { collapsed: flag, title: this.pick(['', text]) },
      layout: {
        layout: this.pick(['two-equal', 'три']),
        noBorders: flag,
        colSizes: this.pick([null, [1, 2], [33.33, 0.5]]),
      },
      layout_column: { colspan: this.pick([1, 2]), rowspan: this.pick([1, 3]) },
      html_block: { html: compare },
      zelkora_table: {
        sortEnabled: flag,
        filterEnabled: this.chance(0.5),
        summaryEnabled: this.chance(0.5),
        aggs: this.pick([null, '{"0":"sum"}']),
        formats: this.pick([null, '["a<b"]']),
        sortCol: this.pick([null, 0, 3]),
        sortDir: this.pick([null, 'asc', 'desc']),
        filters: this.pick([null, '{"0":"a"}']),
        rowNumbers: flag,
        stickyFirstCol: flag,
      },
      table_row: { rowIdx: this.pick([null, 0, 4]) },
      table_cell: this.cell(),
      table_header: this.cell(),
    }
    // A type without an entry gets its defaults, so a new one with a required attribute needs an
    // entry above. An anchor goes only to types that declare it, and is null two times out of
    // three.
    return type.spec.attrs?.anchorId ? { ...own[type.name], anchorId } : { ...own[type.name] }
  }

  private cell() {
    const colspan = this.pick([1, 1, 2])
    return {
      background: this.pick([null, ...colors]),
      colspan,
      rowspan: this.pick([1, 1, 3]),
      colwidth: this.pick([null, Array.from({ length: colspan }, () => 120)]),
    }
  }
}

// What the assistant can write around in a cell.
function isSmall({ isLeaf, isTextblock, spec }: NodeType): boolean {
  // Only the presence of toldAs counts, not its value.
  return isTextblock || (isLeaf && spec.traits?.toldAs !== undefined)
}

/**
 * Fixed, since this block is written out as it stands. An anchor is put in at the first closing
 * bracket, so no value in the outer tag may hold one.
 */
const compare =
  '<div class="note-code-compare" contenteditable="false">' +
  '<div class="note-code-block note-code-json" contenteditable="false" spellcheck="false" data-lang="json" data-collapsed="false"><span class="note-code-source-store">{"a": 1}</span></div>' +
  '<div class="note-code-block note-code-json" contenteditable="false" spellcheck="false" data-lang="json" data-collapsed="true"></div></div>'
