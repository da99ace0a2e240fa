// The id of something the user made in a list of settings: the time, and a few
// random letters for two made at once.
export function newTimedId(prefix: string, now = Date.now(), random = Math.random()): string {
  return `${prefix}${now.toString(36)}_${random.toString(36).slice(2, 7)}`
}
