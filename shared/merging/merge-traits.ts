import { nameOfTag } from '../text/html-tags'

// How two texts of a page that were changed at once become one, for each kind of block, by the
// elements that it is stored in: their class of ours, or else their tag. In elements that aren't named
// each part has its place, as cells have in a row. The schema of pages doesn't compile while a kind is
// missing here. This stands apart from the schema because every window merges texts.
//
// What users type has to be an element's text, as the title of a section is: of an attribute that both
// changed, one side is lost.
interface MergeTraits {
  // Holds any number of blocks, items or rows.
  flows?: string
  // Has places that can be empty still: the words below a picture.
  grows?: string
  // Holds lines without marks.
  plain?: string
  // An attribute that numbers these lines.
  numbers?: string
}

export const mergeTraits = {
  paragraph: {},
  heading: {},
  blockquote: { flows: 'blockquote' },
  horizontal_rule: {},
  bullet_list: { flows: 'ul' },
  ordered_list: { flows: 'ol' },
  list_item: { flows: 'li' },
  checklist: { flows: 'ul' },
  checklist_item: { flows: 'li' },
  code_block: {
    grows: 'note-code-block',
    plain: 'note-code-source-store',
    numbers: 'data-code-folds',
  },
  diagram_embed: {},
  page_embed: {},
  image_figure: { grows: 'figure' },
  file_attachment_chip: {},
  callout: { flows: 'note-callout-body' },
  section: { flows: 'note-section-body' },
  layout: { flows: 'note-layout' },
  layout_row: {},
  layout_column: { flows: 'note-layout-col' },
  html_block: { numbers: 'data-folds' },
  zelkora_table: { flows: 'tbody' },
  table_row: {},
  table_cell: { flows: 'td' },
  table_header: { flows: 'th' },
} satisfies Record<string, MergeTraits>

// `open`: the element's opening tag.
export function hasTrait(open: string, trait: keyof MergeTraits): boolean {
  const className = /^<\w+ class="([\w-]+)/.exec(open)?.[1] ?? ''
  return isNamed(className, trait) || isNamed(nameOfTag(open, 0) ?? '', trait)
}

export function numbersLines(attribute: string): boolean {
  return isNamed(attribute, 'numbers')
}

function isNamed(name: string, trait: keyof MergeTraits): boolean {
  return named.has(`${trait} ${name}`)
}

const named: ReadonlySet<string> = new Set(
  Object.values(mergeTraits).flatMap(traits =>
    Object.entries(traits).map(([trait, name]) => `${trait} ${name}`),
  ),
)
