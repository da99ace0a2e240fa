// Where rail, top bar and cheat sheet lead to. An area registers itself when its module
// loads, before the first frame. What isn't registered has no button and no keys to show.
export interface ChromeAreas {
  sidebar: object
  // Pages.
  editor: object
  code: object
  diagram: object
  board: object
  calendar: object
  search: object
  // Tells which conversation the assistant shows: the key of its messages.
  assistant: { useScopeKey(): string }
  settings: object
  sync: object
  // The wizard for notes from elsewhere, and pages made from a file.
  import: object
  capture: object
  print: object
}

export type AreaId = keyof ChromeAreas

const registered: Partial<ChromeAreas> = {}

export function registerArea<Id extends AreaId>({
  id,
  ...area
}: { id: Id } & ChromeAreas[Id]): void {
  // The compiler can't follow that what is left of the entry is the area's own part.
  registered[id] = area as unknown as ChromeAreas[Id]
}

export function areaOf<Id extends AreaId>(id: Id): ChromeAreas[Id] | undefined {
  return registered[id]
}
