import { request } from './channel'

export const dataChannels = {
  // Everything but settings, templates and backups.
  'data:clear-all': request().answers<{
    // A folder of attachments that could not be emptied.
    residualPath: string | null
  }>(),
}

export interface DataEvents {
  // Nothing is left of the store that the pages know.
  'data:cleared': undefined
  // Another store stands in its place. `isLocked`: only its own password opens it.
  'data:restored': { isLocked: true } | undefined
}
