// A record of long lists, most of which nobody looks at: the rows of one are made when it is
// first read. To its readers it is a record like any other.

export type Lists<Row extends object = object> = Readonly<Record<string, Row[]>>

// Page and bridge are programs of their own, so the getter itself says what it is.
interface LateList {
  (): object[]
  isMade?: boolean
}

export function lateList(make: () => object[]): PropertyDescriptor {
  let rows: object[] | undefined
  const get: LateList = () => {
    rows ??= make()
    get.isMade = true
    return rows
  }
  return { get, enumerable: true, configurable: true }
}

// Whether reading it costs nothing.
export function isMade(lists: Lists, name: string): boolean {
  const get = getterOf(lists, name)
  return !get || get.isMade === true
}

export function isSameList(one: Lists, other: Lists, name: string): boolean {
  const get = getterOf(one, name)
  return get !== undefined && get === getterOf(other, name)
}

// A record of the named lists, each handed on from where `from` says, made or not.
export function collectLists<Row extends object>(
  names: readonly string[],
  from: (name: string) => Lists<Row>,
): Record<string, Row[]> {
  const lists = {}
  for (const name of names) {
    const list = Object.getOwnPropertyDescriptor(from(name), name)
    if (list) Object.defineProperty(lists, name, list)
  }
  return lists
}

function getterOf(lists: Lists, name: string): LateList | undefined {
  return Object.getOwnPropertyDescriptor(lists, name)?.get
}
