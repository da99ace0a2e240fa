// Formulas in one line, as one would type them: "(a+b)/2". Whatever they are read from, they are
// written by these.

export function fraction(above: string, below: string): string {
  return `${inBrackets(above)}/${inBrackets(below)}`
}

export function withScripts(base: string, below: string, above: string): string {
  return base + (below && `_${inBrackets(below)}`) + raised(above)
}

export function root(content: string, degree = ''): string {
  return `${raised(degree)}√${inBrackets(content)}`
}

function raised(text: string): string {
  return text && (POWERS[text] ?? `^${inBrackets(text)}`)
}

const POWERS: Readonly<Record<string, string>> = { 1: '¹', 2: '²', 3: '³', n: 'ⁿ' }

function inBrackets(text: string): string {
  return /^[\p{L}\p{N}\p{M}]*$/u.test(text) ? text : `(${text})`
}
