import { Fragment, type Node, Slice } from 'prosemirror-model'
import { TableMap } from 'prosemirror-tables'
import { ReplaceStep, type Step } from 'prosemirror-transform'
import { commonValues } from '../../../shared/text/common-ends'
import { isNoteTable } from '../tables/contents/table-attrs'
import { type TablePlace, tablesIn } from '../tables/contents/table-place'

// An undo that brings a column back, or takes one away, knows nothing of the rows that others have
// added since: their values would slip into other columns. These steps go on from there, and do the
// same in those rows. Null: it can't be done, or something would be lost.
export function levelRows(page: Node, undone: Node): ReplaceStep[] | null {
  if (!changesTables(page, undone)) return []
  const before = tablesIn(page)
  const after = tablesIn(undone)
  const steps: ReplaceStep[] = []
  for (const [at, place] of [...after.entries()].reverse()) {
    const former = before[at]?.table
    if (!hasGaps(place.table) || place.table === former) continue
    if (!former || before.length !== after.length) return null
    if (hasGaps(former)) continue
    const own = stepsIn(place, former)
    if (!own) return null
    steps.push(...own)
  }
  return steps
}

// Quick, since a long page has many steps to look at.
export function changesTables(page: Node, undone: Node): boolean {
  const { start, end } = commonValues(page.children, undone.children)
  const changed = undone.children.slice(start, undone.childCount - end)
  return changed.some(block => isNoteTable(block) || tablesIn(block).length > 0)
}

// Where one column has taken the place of another, nobody can tell by places alone where a row's values
// belong.
export function hasKnownColumns(old: Node | null, page: Node): boolean {
  const [before, now] = [old ? tablesIn(old) : [], tablesIn(page)]
  if (before.length !== now.length) return true
  return before.every(({ table }, at) => {
    const heads = [table, now[at]?.table].map(each => each?.firstChild?.children.map(textOf) ?? [])
    const [fewer = [], more = []] = heads.sort((one, other) => one.length - other.length)
    let place = 0
    for (const head of more) if (head === fewer[place]) place += 1
    return place === fewer.length
  })
}

export function changesColumns(steps: readonly Step[]): boolean {
  return steps.some(step => {
    const part = step instanceof ReplaceStep ? step.slice.content.firstChild : null
    return /cell/.test(part?.type.spec.tableRole ?? '')
  })
}

function hasGaps(table: Node): boolean {
  const { problems } = TableMap.get(table)
  return problems?.some(({ type }) => type !== 'colwidth mismatch') ?? false
}

function stepsIn({ table, tablePos }: TablePlace, former: Node): ReplaceStep[] | null {
  const changed = table.children.findIndex((row, at) => row !== former.maybeChild(at))
  const [old, now] = [former.maybeChild(changed)?.children, table.maybeChild(changed)?.children]
  if (!old || !now || table.childCount !== former.childCount) return null
  const { start, end } = commonValues(old, now)
  const [gone, come] = [old.length - start - end, now.length - start - end]
  const steps: ReplaceStep[] = []
  let rowPos = tablePos + 1
  for (const [at, row] of table.children.entries()) {
    if (row === former.child(at)) {
      const cells = row.children.slice(start, start + gone)
      if (row.childCount !== old.length || !cells.every(isEmptyCell)) return null
      const from = row.children
        .slice(0, start)
        .reduce((pos, cell) => pos + cell.nodeSize, rowPos + 1)
      const to = cells.reduce((pos, cell) => pos + cell.nodeSize, from)
      const empty = row.firstChild?.type.createAndFill()
      const added = empty ? Array.from({ length: come }, () => empty) : []
      steps.unshift(new ReplaceStep(from, to, new Slice(Fragment.from(added), 0, 0)))
    } else if (row.childCount !== now.length) return null
    rowPos += row.nodeSize
  }
  return steps
}

function textOf({ textContent }: Node): string {
  return textContent
}

function isEmptyCell({ childCount, firstChild }: Node): boolean {
  return childCount === 1 && firstChild?.isTextblock === true && firstChild.childCount === 0
}
