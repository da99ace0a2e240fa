/*
 * Answers a page that wants a web address or a linked file opened. Failures the handlers foresee
 * come back as values: a reason code for web addresses, a translated text for files. A file link
 * becomes a list of possible paths, of which the first existing one goes to the desktop.
 */
import type { shellChannels } from '../../shared/channels/shell'
import { MAX_URL_CHARS } from '../../shared/limits'
import { type MessageKey, t } from '../../shared/translate'
import type { HandlersOf } from '../basis'
import { statSoon } from '../disk/answers'
import { pathsOfFileLink } from './file-link'
import { openOnDesktop } from './open-path'

// Addresses come from page text, which may be foreign: nothing the page has
// checked is taken for granted.
export const shellHandlers: HandlersOf<typeof shellChannels> = {
  'shell:open-external': async ({ url }, { host, log }) => {
    if (url.length > MAX_URL_CHARS) return { opened: false, reason: 'too-long' }
    const address = URL.canParse(url) ? new URL(url) : null
    if (!address || !['http:', 'https:'].includes(address.protocol)) {
      return { opened: false, reason: 'invalid' }
    }
    // A rejected call is logged and then answered like a plain `false`, as "os-failure".
    const opened = await host.desktop.openUrl(address.href).catch(error => {
      log.error('shell', error)
      return false
    })
    return opened ? { opened } : { opened: false, reason: 'os-failure' }
  },

  'shell:open-path': async ({ href }, context) => {
    const refusal = (key: MessageKey, name = '') => {
      // The device's part of the settings can be read while the store is locked, so refusals are
      // translated then too.
      const { uiLocale } = context.settings.onDevice()
      return { ok: false, error: t(uiLocale, key, { name }) } as const
    }
    const paths = pathsOfFileLink(href, process.platform)
    if (paths.length === 0) return refusal('refusal.noFileLink')
    const path = await firstExisting(paths)
    if (!path) return refusal('refusal.noFile', paths[0])
    const opened = await openOnDesktop(context, path)
    return opened ? { ok: true } : refusal('refusal.notOpened', path)
  },
}

async function firstExisting(paths: string[]): Promise<string | null> {
  // One after the other, because the order decides: the likeliest path comes first.
  for (const path of paths) {
    if (await statSoon(path)) return path
  }
  return null
}
