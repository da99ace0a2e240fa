import { mergeChanges } from '../../shared/merging/merge-changes'

// What the user has changed of something that is stored, until it is stored, and what he changed it
// from. By both the backend can tell what he did, and leaves alone what others did meanwhile.
export interface Unsaved<Fields extends object> {
  readonly began: Partial<Fields>
  readonly mine: Partial<Fields>
}

export const nothingUnsaved = { began: {}, mine: {} }

export function isUnsaved({ mine }: Unsaved<object>): boolean {
  return Object.keys(mine).length > 0
}

// What is shown, and changed on: what others have stored with what the user has changed.
export function withUnsaved<Fields extends object>(
  stored: Fields,
  { began, mine }: Unsaved<Partial<Fields>>,
): Fields {
  const shown = { ...stored }
  for (const field of fieldsOf(mine)) {
    const sides = { began: began[field], mine: mine[field], stored: stored[field] }
    // Each side has the field's own type, or lacks it.
    shown[field] = mergeChanges(sides) as Fields[typeof field]
  }
  return shown
}

// `change` was made from what `withUnsaved` shows.
export function changeUnsaved<Fields extends object>(
  unsaved: Unsaved<Fields>,
  stored: Partial<Fields>,
  change: Partial<Fields>,
): Unsaved<Fields> {
  return {
    began: { ...unsaved.began, ...onlyFields(stored, fieldsOf(change)) },
    mine: { ...unsaved.mine, ...change },
  }
}

// `sent` is stored. What was changed again since then began from it, and from what others had written
// by then: else that would count as changed here.
export function settleUnsaved<Fields extends object>(
  { began, mine }: Unsaved<Fields>,
  sent: Unsaved<Fields>,
): Unsaved<Fields> {
  const left = fieldsOf(mine).filter(field => mine[field] !== sent.mine[field])
  return {
    began: onlyFields(withUnsaved<Partial<Fields>>(began, sent), left),
    mine: onlyFields(mine, left),
  }
}

export function onlyFields<Fields extends object>(
  fields: Partial<Fields>,
  names: readonly (keyof Fields)[],
): Partial<Fields> {
  const known = names.filter(name => name in fields).map(name => [name, fields[name]])
  return Object.fromEntries(known) as Partial<Fields>
}

function fieldsOf<Fields extends object>(fields: Partial<Fields>): (keyof Fields)[] {
  return Object.keys(fields) as (keyof Fields)[]
}
