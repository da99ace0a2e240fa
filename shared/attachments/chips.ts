// A chip stands in a page's text for a file that is attached to it.

// The files whose chips stand in a stored body.
export function chipFileIds(body: string): Set<string> {
  // Most pages have none, and this finds out much sooner.
  if (!body.includes('data-file-id')) return new Set()
  const chips = body.matchAll(/data-file-id\s*=\s*(["'])(.+?)\1/g)
  return new Set([...chips].map(match => match[2] ?? ''))
}
