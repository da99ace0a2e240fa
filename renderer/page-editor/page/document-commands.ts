/*
 * Palette entries for work on the document in front, and one that makes a page of the clipboard's
 * text. An entry says through isApplicable whether it is offered, and does its work in run. Both
 * look up the session and the stores when they are called, so nothing is kept between the two. The
 * pane and the session in front come from different places: the outline goes by the focused pane,
 * the other page commands by the active session.
 */
import { itemById, useItemsStore } from '../../items'
import { matchesOutlineHotkey, type PaletteContext, type PaletteEntry } from '../../shell'
import { getActiveCodeSurfaceFocusedAt } from '../../text-editor'
import { translateCached, useToastStore } from '../../ui'
import { canShowOutline, toggleOutline, useEditorStore } from '../../workspace'
import type { EditorSession } from '../editor/editor-session'
import { classifyPaste, type PageTextLanguage } from '../input/classify-paste'
import { openTextAsMarkupPage } from '../input/text-to-page'
import { copyActiveBlockLink } from '../links/block-links'
import { copySelectionAsMarkdown } from '../menu/copy-markdown'
import { getActiveRichEditor } from './active-rich-editor'
import { extractSelectionToPage } from './extract-to-page'

// What is done with the document in front, and with what was copied elsewhere.
export const documentCommands: readonly PaletteEntry[] = [
  {
    id: 'paste-as-preview-page',
    group: 'create',
    title: 'palette.pastePreview',
    isApplicable: ({ currentProjectId }) => currentProjectId !== null,
    run: pasteAsPage,
  },
  {
    id: 'toggle-outline',
    group: 'page',
    title: 'palette.toggleOutline',
    hotkey: { action: 'hotkeys.global.outline', matches: matchesOutlineHotkey },
    isApplicable: context => hasHeadings(context) && canShowOutline(shownPane()),
    run: () => toggleOutline(shownPane()),
  },
  {
    id: 'copy-block-link',
    group: 'page',
    title: 'palette.copyBlockLink',
    isApplicable: () => Boolean(itemOf(getActiveRichEditor())?.project_id),
    run: onDocument(copyActiveBlockLink),
  },
  {
    id: 'extract-selection-page',
    group: 'page',
    title: 'palette.extractSelectionPage',
    // A page that isn't in the items store counts as unlocked here. Without a project createPageOf
    // then warns and makes nothing.
    isApplicable() {
      const session = getActiveRichEditor()
      return session !== null && itemOf(session)?.locked !== true
    },
    run: onDocument(extractSelectionToPage),
  },
  {
    id: 'copy-selection-markdown',
    group: 'page',
    title: 'palette.copySelectionMarkdown',
    // Code that was used since has a selection of its own.
    isApplicable() {
      const session = getActiveRichEditor()
      if (!session || session.view.state.selection.empty) return false
      // With equal times the document wins.
      return session.focusedAt >= getActiveCodeSurfaceFocusedAt()
    },
    run: onDocument(session => copySelectionAsMarkdown(session.view.state)),
  },
]

/**
 * The session is looked up at the call, not when the list is built: the list is made once, as the
 * module loads. Without a session the command does nothing.
 */
function onDocument(run: (session: EditorSession) => unknown): () => unknown {
  return () => {
    const session = getActiveRichEditor()
    return session && run(session)
  }
}

function itemOf(session: EditorSession | null) {
  return itemById(useItemsStore.getState().items, session?.itemId ?? null)
}

// Null: the board or the calendar covers it.
function shownPane(): string | null {
  const { editorMinimized, focusedPane } = useEditorStore.getState()
  return editorMinimized ? null : focusedPane
}

function hasHeadings({ activeTabType, activeTabLanguage }: PaletteContext): boolean {
  return activeTabType === 'note' || activeTabLanguage === 'markdown'
}

/**
 * Blank text ends here with a warning. Other text is passed on untrimmed, so indentation at its
 * beginning survives.
 */
async function pasteAsPage(): Promise<void> {
  const toast = useToastStore.getState().push
  let text: string
  try {
    text = await navigator.clipboard.readText()
  } catch {
    toast(translateCached('palette.clipboardReadFailed'), 'error')
    return
  }
  if (text.trim() === '') {
    toast(translateCached('palette.clipboardEmpty'), 'warn')
    return
  }
  const suggestion = classifyPaste(text)
  // Whatever isn't recognised as a page, also when there is no suggestion at all, is opened as
  // markdown.
  const isOwnPage = suggestion?.becomes === 'page'
  const language = isOwnPage ? (suggestion.language as PageTextLanguage) : 'markdown'
  await openTextAsMarkupPage(text, language)
}
