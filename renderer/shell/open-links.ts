import { MAX_URL_CHARS } from '../../shared/limits'
import { isWebHref, normalizeWebHref } from '../../shared/pages/web-links'
import { invoke, localizeIpcError, translateCached, useToastStore } from '../ui'

// Links that lead out of the program. The system opens them.

const NO_WEB_LINK =
  '.zelkora-item-link, .diagram-embed, .note-diagram-embed, [data-zelkora-item-id]'

export function isWebLinkAnchor(anchor: Element): boolean {
  return isWebHref(anchor.getAttribute('href') ?? '') && !anchor.matches(NO_WEB_LINK)
}

export function openWebLink(href: string): void {
  const url = normalizeWebHref(href)
  const toast = useToastStore.getState().push
  if (url === '') return
  if (url.length > MAX_URL_CHARS) {
    toast(translateCached('noteEditor.linkTooLong'), 'error')
    return
  }
  const tellFailure = () => toast(translateCached('noteEditor.openLinkFailed'), 'error')
  invoke('shell:open-external', { url })
    .then(answer => {
      if (!answer.opened && answer.reason === 'os-failure') tellFailure()
    })
    .catch(tellFailure)
}

export async function openFileHref(href: string): Promise<void> {
  const toast = useToastStore.getState().push
  try {
    const answer = await invoke('shell:open-path', { href })
    if (!answer.ok) toast(answer.error, 'warn')
  } catch (error) {
    toast(localizeIpcError(error, translateCached('noteEditor.openFileFailed')), 'error')
  }
}
