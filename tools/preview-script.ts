import { createHash } from 'node:crypto'
import { PREVIEW_BRIDGE_JS } from '../shared/pages/preview-bridge.ts'

// A preview runs this one script, which its policy knows by its digest. A page can't work that out at once.
const digest = createHash('sha256').update(PREVIEW_BRIDGE_JS).digest('base64')

export const previewScript = { PREVIEW_SCRIPT_DIGEST: JSON.stringify(`'sha256-${digest}'`) }
