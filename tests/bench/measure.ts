// A figure is a ratio of two medians taken in turns, so that a busy machine slows
// both alike.
export interface Row {
  name: string
  against: string
  // The highest ratio that is still good.
  aim: number
  // What is measured when it isn't time.
  unit?: string
  measure(): Promise<Figure>
}

export interface Figure {
  oursMs: number
  bareMs: number
}

export async function compare(
  ours: () => Promise<number> | number,
  bare: () => Promise<number> | number,
  rounds = 15,
): Promise<Figure> {
  const times: [number[], number[]] = [[], []]
  // The first rounds only warm up.
  for (let round = -3; round < rounds; round++) {
    const pair = [await ours(), await bare()] as const
    if (round < 0) continue
    times[0].push(pair[0])
    times[1].push(pair[1])
  }
  return { oursMs: median(times[0]), bareMs: median(times[1]) }
}

function median(values: number[]): number {
  return [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN
}
