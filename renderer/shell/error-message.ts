// What went wrong as the backend tells it. Its own faults come without words.
export function errorMessage(error: unknown, fallback: string): string {
  return (error instanceof Error && error.message) || fallback
}
