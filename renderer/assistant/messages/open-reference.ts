import { parseZelkoraItemUri } from '../../../shared/items/uri'
import { openWebLink, useAppStore, workspacePorts } from '../../shell'
import { invoke } from '../../ui'
import { openInProject } from '../../workspace'
import { REFERENCE_ATTR } from './references'

const ITEM_ID = /^#([tnmd]_[a-z0-9]+)$/i
const ITEM_ADDRESS = /^zelkora:\/\/./i

// What was pressed in an answer opens when it names an item or leads to the web. True: it did.
export function openPressed(target: Element): boolean {
  const address = target.closest('a[href]')?.getAttribute('href')
  if (address) {
    openWebLink(address)
    return true
  }
  const text = (target.getAttribute(REFERENCE_ATTR) ?? target.textContent ?? '').trim()
  const id = ITEM_ID.exec(text)?.[1]?.toLowerCase()
  if (ITEM_ADDRESS.test(text) || parseZelkoraItemUri(text)) void openByAddress(text)
  else if (id) openById(id)
  else return false
  return true
}

// What can't be opened has told the user why.
export function openById(id: string): void {
  if (id.startsWith('d_'))
    workspacePorts.openDiagramEditor(id, { takesKeyboard: true }).catch(() => {})
  else useAppStore.getState().openItem(id, { takesKeyboard: true })
}

async function openByAddress(ref: string): Promise<void> {
  const found = await invoke('items:resolve-ref', { ref }).catch(() => null)
  if (!found) return
  const { item, project } = found
  openInProject({ id: item.id, type: item.type, projectId: project.id })
}
