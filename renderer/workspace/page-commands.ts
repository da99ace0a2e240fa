/*
 * Lists the palette entries for the page in front, and those that step back and forward through
 * the history. Some checks go by the context that the palette passes in, others by the stores.
 * Nothing is remembered between check and run: `onTab` and `onItem` look up the active tab afresh
 * when a command runs, and do nothing if there is none.
 */
import type { Item } from '../../shared/records'
import {
  copyItemLink,
  deleteTargetKind,
  itemById,
  useItemsStore,
  usePageActionsStore,
} from '../items'
import { findProject } from '../projects'
import {
  hasSettingsTab,
  matchesWorkspaceFullscreenHotkey,
  type PaletteContext,
  type PaletteEntry,
  useAppStore,
  workspacePorts,
} from '../shell'
import { countOpenModals, translateCached, useToastStore } from '../ui'
import { useEditorStore } from './editor-store'
import { switchPageFormat } from './format/convert-page'
import { lockPage } from './lock-page'
import { useNavHistoryStore } from './nav-history'
import { tabOf } from './state'
import { toggleFullscreen } from './tab-hotkeys'

/**
 * The getters are kept, not their results, so each call reads the state of that moment.
 */
const editor = useEditorStore.getState
const history = useNavHistoryStore.getState
const pageActions = usePageActionsStore.getState

// What is done with the page in front, whatever its editor, and the ways back and forward.
export const pageCommands: readonly PaletteEntry[] = [
  {
    id: 'page-fullscreen',
    group: 'page',
    title: 'palette.pageFullscreen',
    hotkey: { action: 'hotkeys.global.expandPage', matches: matchesWorkspaceFullscreenHotkey },
    isApplicable: ({ hasEditorTabs }) => hasEditorTabs,
    run: toggleFullscreen,
  },
  {
    id: 'copy-page-link',
    group: 'page',
    title: 'palette.copyPageLink',
    // The item can name a project that `findProject` doesn't find; `copyPageLink` then answers
    // with a toast.
    isApplicable: context => isPage(context) && Boolean(activeItem()?.project_id),
    run: onItem(copyPageLink),
  },
  {
    id: 'page-labels',
    group: 'page',
    title: 'palette.pageLabels',
    isApplicable: isPage,
    run: onItem(({ id }) => {
      // Labels are edited beside the page.
      editor().restoreEditor()
      pageActions().requestLabels(id)
    }),
  },
  {
    id: 'page-rename-document',
    group: 'page',
    title: 'palette.renameDocument',
    isApplicable: canRename,
    run: onTab(id => pageActions().requestRename(id)),
  },
  {
    id: 'page-close-tab',
    group: 'page',
    title: 'palette.closeTab',
    isApplicable: ({ hasEditorTabs }) => hasEditorTabs,
    run: onTab(id => workspacePorts.requestCloseTab(id)),
  },
  {
    id: 'lock-page',
    group: 'page',
    // A function, so that the kind is looked up when the title is asked for.
    title: t => t(activeKind() === 'Task' ? 'palette.lockTask' : 'palette.lockPage'),
    // A lock takes a password, which is chosen there.
    isApplicable: context => isPage(context) && hasSettingsTab('protection'),
    run: onTab(id => lockPage(id)),
  },
  {
    id: 'delete-page',
    group: 'page',
    // The kind completes the key: 'Task' gives `palette.deleteTask`. Each kind that
    // `deleteTargetKind` can return needs a text of its own.
    title: t => t(`palette.delete${activeKind()}`),
    // Goes by the item, not by the type of the tab, so a diagram can be deleted too.
    isApplicable: () => activeItem() !== undefined,
    run: onItem(item => pageActions().requestDelete(item)),
  },
  {
    id: 'convert-to-code-page',
    group: 'tools',
    title: 'palette.toCodePage',
    // A tab has one type, so at most one of the two conversions is offered.
    isApplicable: ({ activeTabType }) => activeTabType === 'note',
    run: onTab(id => switchPageFormat(id, 'text')),
  },
  {
    id: 'convert-to-note',
    group: 'tools',
    title: 'palette.toNote',
    isApplicable: ({ activeTabType }) => activeTabType === 'code',
    run: onTab(id => switchPageFormat(id, 'html')),
  },
  {
    id: 'view-back',
    group: 'view',
    title: 'palette.back',
    hotkey: {
      action: 'hotkeys.global.navHistory',
      matches: press => press.altKey && press.key === 'ArrowLeft',
      isHeldBack: isWayHeldBack,
    },
    isApplicable: () => history().canGoBack(),
    run: () => history().back(),
  },
  {
    id: 'view-forward',
    group: 'view',
    title: 'palette.forward',
    hotkey: {
      action: 'hotkeys.global.navHistory',
      place: 1,
      matches: press => press.altKey && press.key === 'ArrowRight',
      isHeldBack: isWayHeldBack,
    },
    isApplicable: () => history().canGoForward(),
    run: () => history().forward(),
  },
]

// The connections are places on that way themselves.
function isWayHeldBack(): boolean {
  // Open connections account for one modal. With them alone 1 > 1 is false and the keys work; a
  // dialog on top makes it 2 > 1, and they are held back.
  const { connectionsPath } = useAppStore.getState()
  return countOpenModals() > (connectionsPath.length > 0 ? 1 : 0)
}

/**
 * Undefined also while a tab is active whose item isn't in the items store.
 */
function activeItem(): Item | undefined {
  return itemById(useItemsStore.getState().items, editor().activeTabId)
}

function activeKind() {
  return deleteTargetKind(activeItem())
}

/**
 * Passes on what `run` returns, a promise included, so the caller can wait for it.
 */
function onTab(run: (itemId: string) => unknown): () => unknown {
  return () => {
    const { activeTabId } = editor()
    return activeTabId && run(activeTabId)
  }
}

/**
 * Stricter than `onTab`: an active id isn't enough, its item must be in the store as well.
 */
function onItem(run: (item: Item) => unknown): () => unknown {
  return () => {
    const item = activeItem()
    return item && run(item)
  }
}

function isPage({ activeTabType }: PaletteContext): boolean {
  return activeTabType === 'note' || activeTabType === 'code'
}

// A document has its title above its text, and a pinned tab shows none.
function canRename({ activeTabType }: PaletteContext): boolean {
  const state = editor()
  const hasTitleInTab = activeTabType === 'diagram' || activeTabType === 'code'
  // A tab that isn't found counts as not pinned.
  return hasTitleInTab && !state.editorMinimized && !tabOf(state, state.activeTabId)?.pinned
}

function copyPageLink(item: Item): Promise<void> | void {
  const project = findProject(item.project_id)
  if (project) return copyItemLink(item, project)
  useToastStore.getState().push(translateCached('palette.pageNoProject'), 'warn')
}
