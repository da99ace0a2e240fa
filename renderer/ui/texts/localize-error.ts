// The backend's own words are Russian and meant for the user. Those of the
// transport and the system are not: the caller's text takes their place.
export function localizeIpcError(error: unknown, fallback: string): string {
  return error instanceof Error && /[а-яё]/i.test(error.message) ? error.message : fallback
}
