// Repeats itself for a seed.
export class Random {
  constructor(private state: number) {
    for (let warmUp = 0; warmUp < 8; warmUp++) this.share()
  }

  // From 0 to below 1.
  share(): number {
    this.state = (this.state + 0x6d2b79f5) | 0
    let mixed = Math.imul(this.state ^ (this.state >>> 15), this.state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }

  below(limit: number): number {
    return Math.floor(this.share() * limit)
  }

  oneIn(count: number): boolean {
    return this.below(count) === 0
  }

  pick<Entry>(list: readonly Entry[]): Entry {
    return list[this.below(list.length)]!
  }
}

// What else differs from run to run: the ids of the program, and how fast the machine is.
let ids = new Random(0)
let stepMs = 0
let machineMs = 0

export function beginRun(seed: number): void {
  ids = new Random(seed)
  stepMs = new Random(seed).pick([0.1, 3, 20])
}

export function repeatableId(length: number): string {
  let id = ''
  while (id.length < length) id += ids.below(36).toString(36)
  return id
}

// Long work comes in as many pieces as fit into its moments: always the same ones, whoever else asks
// for the time in between.
export function repeatableNow(): number {
  machineMs += stepMs
  return machineMs
}
