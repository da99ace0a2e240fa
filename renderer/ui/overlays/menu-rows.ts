// A row of a context menu. Its owner acts on the ids of its own commands only.
export interface ContextMenuEntry {
  id: string
  // Translated; empty for a separator.
  label: string
  danger?: true
  separator?: true
}

export function joinMenuGroups(
  groups: readonly (readonly ContextMenuEntry[])[],
): ContextMenuEntry[] {
  return groups
    .filter(group => group.length > 0)
    .flatMap((group, place) =>
      place === 0 ? group : [{ id: `sep-${place}`, label: '', separator: true as const }, ...group],
    )
}

// For a menu that has lost rows since its groups were joined.
export function collapseMenuSeparators(rows: readonly ContextMenuEntry[]): ContextMenuEntry[] {
  return rows.filter((row, place) => {
    if (!row.separator) return true
    const next = rows.slice(place + 1).find(other => !other.separator)
    const before = rows[place - 1]
    return before !== undefined && !before.separator && next !== undefined
  })
}
