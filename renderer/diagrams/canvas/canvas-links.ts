/*
 * Decides what the link of a shape may open, and opens it. `linkTarget` turns the raw text into a
 * checked item or web address, or null; `openCanvasLink` acts on that result alone, so a refused
 * link does nothing.
 */
import { canonicalZelkoraUri } from '../../../shared/items/links'
import { ZELKORA_URI_SCHEME } from '../../../shared/items/uri'
import { canonicalWebUrl } from '../../../shared/pages/web-links'
import { openWebLink, useAppStore } from '../../shell'
import { invoke } from '../../ui'
import { runWithoutCapture } from '../../workspace'

// Links that shapes carry. Anybody may have written them: only items and web addresses open.
export type LinkTarget = { kind: 'item'; uri: string } | { kind: 'web'; url: string }

export function linkTarget(link: string | null): LinkTarget | null {
  const text = link?.trim() ?? ''
  // Upper case in the scheme is accepted. A malformed item address ends as null here and is not
  // tried as a web address.
  if (text.toLowerCase().startsWith(`${ZELKORA_URI_SCHEME}://`)) {
    const uri = canonicalZelkoraUri(text)
    return uri === null ? null : { kind: 'item', uri }
  }
  const url = canonicalWebUrl(text)
  return url === null ? null : { kind: 'web', url }
}

export function openCanvasLink(
  link: string | null,
  { shiftKey, button }: Pick<MouseEvent, 'shiftKey' | 'button'>,
): void {
  const target = linkTarget(link)
  if (target?.kind === 'web') openWebLink(target.url)
  // Shift or the middle button opens an item beside the current one; web links ignore both.
  if (target?.kind === 'item') void openLinkedItem(target.uri, shiftKey || button === MIDDLE_BUTTON)
}

const MIDDLE_BUTTON = 1

async function openLinkedItem(ref: string, beside: boolean): Promise<void> {
  // A failed call counts as an item that wasn't found: the click does nothing.
  const found = await invoke('items:resolve-ref', { ref }).catch(() => null)
  if (!found) return
  const { openItem, setCurrentProjectId } = useAppStore.getState()
  // Going back leads to the diagram, not to the item's project.
  runWithoutCapture(() => setCurrentProjectId(found.project.id))
  openItem(found.item.id, { beside })
}
