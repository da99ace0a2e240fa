// An answer that pages ask for again after each change, and that is large and mostly as it
// was. It holds lists by name, such as those of each project; a list that is the very same
// one as in the answer before stays behind, and the page puts its own in.
export class Recurring<Answer extends object = object> {
  constructor(readonly answer: Answer) {}
}

// Where a list stood in the answer before: field and name.
export type KnownPlace = [field: string, name: string]

type Fields = Record<string, unknown>

// The sender's end of one connection.
export class SentAnswers {
  private readonly last = new Map<string, Fields>()

  next(channel: string, { answer }: Recurring): { answer: object; known: KnownPlace[] } {
    const before = this.last.get(channel) ?? {}
    const known: KnownPlace[] = []
    const rest: Fields = { ...answer }
    for (const [field, lists] of Object.entries(answer)) {
      const old = before[field]
      if (!isFields(lists) || !isFields(old)) continue
      const fresh = Object.entries(lists).filter(([name, list]) => {
        const isKnown = Array.isArray(list) && Object.hasOwn(old, name) && old[name] === list
        if (isKnown) known.push([field, name])
        return !isKnown
      })
      rest[field] = Object.fromEntries(fresh)
    }
    this.last.set(channel, answer as Fields)
    return { answer: rest, known }
  }
}

// The receiver's end of the same connection.
export class ReceivedAnswers {
  private readonly last = new Map<string, Fields>()

  next(channel: string, answer: unknown, known: readonly KnownPlace[]): unknown {
    const whole = answer as Record<string, Fields>
    const before = this.last.get(channel) as Record<string, Fields> | undefined
    for (const [field, name] of known) {
      const lists = whole[field]
      if (lists) lists[name] = before?.[field]?.[name]
    }
    this.last.set(channel, whole)
    return { ...whole }
  }
}

function isFields(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
