/*
 * Makes PDFs and pictures of a stored page, or prints it from the open window. Both ways start
 * from the same assembled HTML, but only drawing starts a browser of its own and so waits in a
 * queue; printing goes straight to the window. Server and window are asked for at each call, since
 * either may be null when the port is created.
 */
import { rm } from '../../backend/disk/own-files'
import { UserError } from '../../backend/errors'
import type { PaperPort } from '../../backend/ports'
import { Turns } from '../../shared/turns'
import type { LocalServer } from '../server/server'
import { findBrowser } from '../window/find-browser'
import type { AppWindow } from '../window/window'
import { drawDocument } from './headless'
import { paperDocument } from './paper-document'

interface PaperOptions {
  // The built pages.
  pages: string
  profile: string
  server(): LocalServer | null
  window(): AppWindow | null
}

export function createPaper({ pages, profile, server, window }: PaperOptions): PaperPort {
  // Two browsers can't share a profile. The first waits until that is gone which a run has left that
  // ended while it drew.
  const turns = new Turns()
  // A failure here stops nothing: drawDocument empties the folder again before each run.
  turns.take(() => rm(profile, { recursive: true, force: true })).catch(() => {})
  return {
    async draw(page, form) {
      const browser = findBrowser()
      if (!browser) throw new UserError('refusal.noPaperBrowser')
      const html = await paperDocument(pages, page)
      return turns.take(() => {
        // Asked for only when the turn comes, as earlier drawings may take minutes.
        const source = server()
        if (!source) throw new Error('The server is not running')
        const { cookie, port, windowAddress: address } = source
        return drawDocument({ browser, profile, port, address, cookie }, html, form)
      })
    },
    async print(page) {
      const shown = window()
      if (!shown) throw new Error('There is no window to print from')
      await shown.print(await paperDocument(pages, page))
    },
  }
}
