import type { EditorView } from 'prosemirror-view'
import { LANG_FILE_EXT, type NoteCodeLanguage } from '../../../../shared/code/languages'
import type { MessageKey } from '../../../../shared/messages'
import type { Item } from '../../../../shared/records'
import { createOperations, itemById, useItemsStore } from '../../../items'
import { useAppStore } from '../../../shell'
import { translateCached, useToastStore } from '../../../ui'
import { rememberExtracted } from '../../page/extracted-pages'

export type CreateTextPage = (source: string, language: string) => Promise<Item | null>

// A text page with the block's text, in the project of the page that holds the block.
export function createTextPageForBlock(itemId: string): CreateTextPage {
  return async (source, language) => {
    const projectId = itemById(useItemsStore.getState().items, itemId)?.project_id
    const options = {
      title: pageTitleForCodeBlock(language),
      templateBody: source,
      bodyFormat: 'text',
      sourceItemId: itemId,
      background: true,
    } as const
    return projectId
      ? createOperations.createInProject('note', projectId, null, options)
      : createOperations.requestCreate('note', options)
  }
}

// What Windows would run at a press stays a plain text.
const RUN_BY_WINDOWS = ['powershell', 'batch']

// The extension in the title tells the page its language.
export function pageTitleForCodeBlock(language: string): string {
  if (language === 'dockerfile') return 'Dockerfile'
  const named = RUN_BY_WINDOWS.includes(language) ? 'plaintext' : (language as NoteCodeLanguage)
  const extension = LANG_FILE_EXT[named] ?? LANG_FILE_EXT.plaintext
  return `${translateCached('codeToPage.titleStem')}.${extension}`
}

// The block becomes a page of its own, which stands in its place.
export async function convertCodeBlockToPage(
  view: EditorView,
  getPos: () => number | undefined,
  create: CreateTextPage,
): Promise<void> {
  const warn = (key: MessageKey) => useToastStore.getState().push(translateCached(key), 'warn')
  const block = codeBlockAt(view, getPos)?.node
  if (!block) return
  const { source, language } = block.attrs
  if (source.trim() === '') {
    warn('codeToPage.blockEmpty')
    return
  }
  const page = await create(source, language)
  if (!page) return
  // Somebody may have written on meanwhile.
  const now = view.isDestroyed ? null : codeBlockAt(view, getPos)
  if (now && now.node.attrs.source === source && now.node.attrs.language === language) {
    rememberExtracted(page, [now.node])
    const embed = view.state.schema.node('page_embed', { pageId: page.id })
    view.dispatch(view.state.tr.replaceWith(now.pos, now.pos + now.node.nodeSize, embed))
    const text = translateCached('richEditor.selectionExtracted', { title: page.title })
    useToastStore.getState().push(text, 'info')
  } else warn('codeToPage.blockChanged')
  // Not before: it closes the editor that holds the block.
  useAppStore.getState().openItem(page.id)
}

function codeBlockAt(view: EditorView, getPos: () => number | undefined) {
  const pos = getPos()
  const node = pos === undefined ? null : view.state.doc.nodeAt(pos)
  return pos !== undefined && node?.type.name === 'code_block' ? { pos, node } : null
}
