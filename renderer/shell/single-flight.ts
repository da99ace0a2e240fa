export interface SingleFlight {
  // False while an operation with this key runs. Each true is paired with an end.
  begin(key: string): boolean
  end(key: string): void
}

// Keeps one operation from running twice at once.
export function createSingleFlight(): SingleFlight {
  const running = new Set<string>()
  return {
    begin(key) {
      if (running.has(key)) return false
      running.add(key)
      return true
    },
    end: key => void running.delete(key),
  }
}
