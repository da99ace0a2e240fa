/*
 * Lists the palette commands for the text page in front: stepping through its preview modes,
 * copying the path at the caret, and setting the log filter. The checks read the stores each time
 * they are asked. Preview and log commands go through isShown, which rules out other tab types, a
 * minimized editor and large texts. They then act by changing a shared store instead of calling
 * the page.
 */
import { MERMAID_RENDER_MAX_CHARS } from '../../../shared/limits'
import type { PaletteContext, PaletteEntry } from '../../shell'
import { isLargeCodeBody, tabOf, useEditorStore } from '../../workspace'
import { useCodePreviewStore } from '../chrome/preview-mode'
import { getActiveCodeSurface } from '../editor/active-code-surface'
import { type CodePreviewKind, codePreviewKind } from '../editor/capabilities'
import { copyPath, useCodePathStore } from '../page/code-path-store'
import { useLogFilterStore } from '../structure/log-filter'

// What is done with the text page in front.
export const textPageCommands: readonly PaletteEntry[] = [
  {
    id: 'html-preview-toggle',
    group: 'tools',
    title: 'palette.markupView',
    isApplicable: context => hasPreview(context, 'markup'),
    // Steps from source to split, to preview and back to source. The diagram command steps the
    // same shared mode, and as a page has one preview kind, just one of the two is offered.
    run: () => useCodePreviewStore.getState().cycle(),
  },
  {
    id: 'diagram-preview-toggle',
    group: 'tools',
    title: 'palette.diagramView',
    // Over the cap resolveCodePreviewMode gives nothing but source, so there would be no modes to
    // step through. A body of exactly the cap still passes.
    isApplicable: context =>
      hasPreview(context, 'diagram') && shownBody().length <= MERMAID_RENDER_MAX_CHARS,
    run: () => useCodePreviewStore.getState().cycle(),
  },
  {
    id: 'copy-node-path',
    group: 'tools',
    title: 'palette.copyNodePath',
    // A path stored for the active tab is the whole condition; neither the tab type nor the size
    // of the text is asked here.
    isApplicable: () => nodePath() !== undefined,
    run() {
      // Looked up again, since the path may have changed or gone after the check. What is copied
      // is the copy form, which can differ from the display form in the status bar.
      const path = nodePath()
      return path && copyPath(path.copy)
    },
  },
  {
    id: 'log-filter-grep',
    group: 'tools',
    title: 'palette.logFilter',
    isApplicable: hasLogFilter,
    run: () => useLogFilterStore.getState().setOpen(true),
  },
  {
    id: 'log-filter-errors',
    group: 'tools',
    title: 'palette.logErrors',
    isApplicable: hasLogFilter,
    run: () => useLogFilterStore.getState().setFilter({ levels: ['error'] }),
  },
  {
    id: 'log-filter-errors-warnings',
    group: 'tools',
    title: 'palette.logErrorsWarnings',
    isApplicable: hasLogFilter,
    run: () => useLogFilterStore.getState().setFilter({ levels: ['error', 'warn'] }),
  },
  {
    id: 'log-filter-clear',
    group: 'tools',
    title: 'palette.logClear',
    isApplicable: hasLogFilter,
    run() {
      useLogFilterStore.getState().reset()
      // The field of a closed bar may have had the keyboard.
      getActiveCodeSurface()?.view.focus()
    },
  },
]

// Of the page that the user sees.
function shownBody(): string {
  // Gives an empty text when the editor is minimized, no tab is found or the tab has no body, so
  // callers can take the length without a null check.
  const state = useEditorStore.getState()
  return (!state.editorMinimized && tabOf(state, state.activeTabId)?.body) || ''
}

// A large text has neither a preview nor a filter.
function isShown({ activeTabType }: PaletteContext): boolean {
  // The tab type comes from the palette's context, while the body and the minimized flag are read
  // from the store at the moment of asking.
  const { editorMinimized } = useEditorStore.getState()
  return activeTabType === 'code' && !editorMinimized && !isLargeCodeBody(shownBody())
}

/**
 * The language of the tab decides here, not that of the editor used last.
 */
function hasPreview(context: PaletteContext, kind: CodePreviewKind): boolean {
  return isShown(context) && codePreviewKind(context.activeTabLanguage) === kind
}

function hasLogFilter(context: PaletteContext): boolean {
  return isShown(context) && context.activeTabLanguage === 'log'
}

/**
 * Undefined when nothing is stored for the active tab, which is what keeps the copy command out of
 * the list.
 */
function nodePath() {
  const { activeTabId } = useEditorStore.getState()
  return useCodePathStore.getState().byItem.get(activeTabId ?? '')
}
