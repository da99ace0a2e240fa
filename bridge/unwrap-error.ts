// Leaves of an error's message only what the backend wrote for the user: pages
// show it as it stands.
export function unwrapIpcError(reason: unknown): Error {
  const error = reason instanceof Error ? reason : new Error(String(reason))
  error.message = error.message
    .replace(/^Error invoking remote method '[^']*':\s*/, '')
    .replace(/^[A-Za-z]*Error:\s*/, '')
  return error
}
