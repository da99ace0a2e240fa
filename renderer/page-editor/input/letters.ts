// A letter can take two places in a text; half of it is none. Empty for an empty text.

export function firstLetter(text: string): string {
  return [...text.slice(0, 2)][0] ?? ''
}

export function lastLetter(text: string): string {
  return [...text.slice(-2)].at(-1) ?? ''
}
