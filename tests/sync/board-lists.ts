import { normalizeKanbanSettings } from '../../shared/board/columns'
import { normalizePrioritySettings } from '../../shared/board/priorities'
import { normalizeLabelPalette } from '../../shared/projects/label-palette'
import { DEFAULT_SPACE_ID } from '../../shared/projects/spaces'
import type { Device } from './device'
import type { Random } from './random'

// The lists of a board as its pages change them: they read one, and send all of it.

export interface BoardEntry {
  id?: string
  label: string
  color: string
}

export interface BoardList {
  // `place`: the space or project whose list it is.
  read(device: Device, place: string): BoardEntry[]
  save(device: Device, place: string, entries: BoardEntry[]): void
  isThere(device: Device, place: string): boolean
}

const withId = ({ id, ...entry }: BoardEntry) => ({ ...entry, id: id ?? entry.label })

export const boardLists: Readonly<Record<string, BoardList>> = {
  columns: {
    read: ({ invoke }, space) =>
      normalizeKanbanSettings(invoke('settings:get').kanbanBySpace?.[space]).columns,
    save: ({ invoke }, space, columns) =>
      invoke('settings:save', { kanbanBySpace: { [space]: { columns: columns.map(withId) } } }),
    isThere: (device, space) =>
      space === DEFAULT_SPACE_ID || device.idsOf('folders').includes(space),
  },
  priorities: {
    read: ({ invoke }) => normalizePrioritySettings(invoke('settings:get').priorities).levels,
    save: ({ invoke }, _place, levels) =>
      invoke('settings:save', { priorities: { levels: levels.map(withId) } }),
    isThere: () => true,
  },
  'labels of a project': {
    read: ({ invoke }, project) => {
      const { label_palette } = invoke('projects:list').find(({ id }) => id === project) ?? {}
      return normalizeLabelPalette(label_palette).map(({ color, name }) => ({ color, label: name }))
    },
    save: ({ invoke }, project, labels) => {
      const label_palette = labels.map(({ color, label }) => ({ color, name: label }))
      invoke('projects:update', { id: project, label_palette })
    },
    isThere: (device, project) => device.idsOf('projects').includes(project),
  },
}

// They begin empty.
const itemLabels: BoardList = {
  read: ({ invoke }, id) =>
    (invoke('items:get', { id })?.labels ?? []).map(({ color, name }) => ({ color, label: name })),
  save: ({ invoke }, id, labels) =>
    invoke('items:update', {
      id,
      labels: labels.map(({ color, label }) => ({ color, name: label })),
    }),
  isThere: (device, id) => device.items().includes(id),
}

export const allLists: Readonly<Record<string, BoardList>> = {
  ...boardLists,
  'labels of an item': itemLabels,
}

// Puts one in, takes one out, or changes one or their order. Answers what became of the list, who left
// it, and who has another color.
export function changeByChance(
  entries: readonly BoardEntry[],
  word: string,
  random: Random,
): { changed: BoardEntry[]; removed?: string; painted?: string } {
  const changed = [...entries]
  const at = random.below(entries.length)
  const entry = entries[at]
  const chance = random.below(10)
  if (!entry || chance < 5) changed.splice(at, 0, { label: word, color: '#111111' })
  else if (chance < 7) {
    changed[at] = { ...entry, color: `#${String(100_000 + random.below(900_000))}` }
    return { changed, painted: entry.label }
  } else if (chance < 8) changed.push(...changed.splice(at, 1))
  else if (entries.length > 1) {
    changed.splice(at, 1)
    return { changed, removed: entry.label }
  }
  return { changed }
}
