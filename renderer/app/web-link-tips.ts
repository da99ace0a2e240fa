/*
 * Builds the tip of a web link from its parsed address, a line with the host when the address
 * carries a user name or password, and the link's own tip. The result is null when there is
 * nothing to add to what the link already shows.
 */
import { isWebLinkAnchor } from '../shell'
import { DOM_TIP_ATTR, type ResolvedTip, translateCached } from '../ui'

// Over a link to the web its real address shows: its text can say anything.

const OWN_TIP_MAX_CHARS = 120

export function resolveWebLinkTip(target: Element): ResolvedTip | null {
  const anchor = target.closest('a[href]')
  if (!anchor || !isWebLinkAnchor(anchor)) return null
  const address = parseWebAddress(anchor.getAttribute('href') ?? '')
  if (!address) return null
  const ownTip = normalizeOwnTip(anchor.getAttribute(DOM_TIP_ATTR))
  const { href, host, hasUserInfo } = address
  // "https://bank.example@evil.example/" leads to the name behind the sign.
  const lines = hasUserInfo ? `${href}\n${translateCached('app.linkHost', { host })}` : href
  // Comes before the comparison below, so a link with its own tip gets one even if its text is the
  // address.
  if (ownTip) return { anchor, text: `${lines}\n${ownTip}` }
  const shown = anchor.textContent?.trim()
  if (!hasUserInfo && (shown === href || `${shown}/` === href)) return null
  return { anchor, text: lines }
}

function normalizeOwnTip(raw: string | null): string | null {
  const text = raw?.replace(/\s+/g, ' ').trim()
  if (!text) return null
  return text.length > OWN_TIP_MAX_CHARS ? `${text.slice(0, OWN_TIP_MAX_CHARS)}…` : text
}

/**
 * The URL constructor throws on relative and malformed addresses, and both become null here.
 */
function parseWebAddress(raw: string) {
  try {
    const { href, host, username, password } = new URL(raw.trim())
    return { href, host, hasUserInfo: username !== '' || password !== '' }
  } catch {
    return null
  }
}
