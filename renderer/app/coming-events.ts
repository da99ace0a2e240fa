import { on } from '../ui'

// Events of domains that the backend doesn't serve yet. Once a domain is built, its events
// stand in shared/channels/ and leave this file; callers then use `on` alone.
interface ComingEvents {
  'data:cleared': undefined
  'data:restored': undefined
  'files:changed': { itemId: string }
}

export function onComing<Name extends keyof ComingEvents>(
  event: Name,
  callback: (payload: ComingEvents[Name]) => void,
): () => void {
  const listen = on as unknown as (event: string, callback: (payload: never) => void) => () => void
  return listen(event, callback)
}
