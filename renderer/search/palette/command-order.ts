/*
 * Sets the order of the command palette: which groups follow each other, how they are labelled,
 * and where a command stands. Commands are ranked through one flat list of ids, which
 * placeOfCommand turns into numbers to sort by.
 */
import type { MessageKey } from '../../../shared/messages'
import type { PaletteGroup } from '../../shell'

/**
 * The Record type makes the compiler ask for a label when a group is added.
 */
export const COMMAND_GROUP_LABEL_KEYS: Record<PaletteGroup, MessageKey> = {
  create: 'commandPalette.groupCreate',
  page: 'commandPalette.groupPage',
  tools: 'commandPalette.groupTools',
  view: 'commandPalette.groupView',
  export: 'commandPalette.groupExport',
  settings: 'commandPalette.groupSettings',
}

/**
 * Here the compiler does not ask: a new group must be added by hand.
 */
export const COMMAND_GROUP_ORDER: readonly PaletteGroup[] = [
  'create',
  'page',
  'tools',
  'view',
  'export',
  'settings',
]

// How commands follow each other within their group, whichever areas they come from. Those that
// are missing here stand at its end.
const COMMAND_ORDER = [
  'create-note',
  'create-code',
  'paste-as-preview-page',
  'create-diagram',
  'create-task',
  'quick-capture',

  'page-fullscreen',
  'copy-page-link',
  'page-labels',
  'toggle-outline',
  'copy-block-link',
  'page-rename-document',
  'open-versions',
  'page-close-tab',
  'extract-selection-page',
  'copy-selection-markdown',
  'lock-page',
  'delete-page',

  'json-format',
  'json-minify',
  'json-to-yaml',
  'yaml-to-json',
  'xml-format',
  'xml-minify',
  'html-preview-toggle',
  'diagram-preview-toggle',
  'code-unwrap-text',
  'convert-to-code-page',
  'convert-to-note',
  'copy-node-path',
  'format-selection',
  'unescape-selection',
  'decode-selection',
  'hash-selection-sha256',
  'hash-selection-md5',
  'code-compare-inline',
  'explain-selection',
  'log-filter-grep',
  'log-filter-errors',
  'log-filter-errors-warnings',
  'log-filter-clear',

  'open-search',
  'view-toggle-sidebar',
  'view-toggle-chat',
  'view-hotkeys',
  'view-back',
  'view-forward',

  'import-md-folder',
  'export-page',
  'print-page',
  'open-file-for-edit',
  'export-project-md',
  'export-all-md',
  'export-all',

  'open-settings',
  'report-problem',
  'resolve-sync-conflicts',
  'lock-storage',
]

/**
 * 'create-note' gives 0 and 'create-code' 1. An id that is not listed gives the length of the
 * list, one more than the last place. Several such ids share that number, so it does not decide
 * their order among themselves.
 */
export function placeOfCommand(id: string): number {
  const place = COMMAND_ORDER.indexOf(id)
  return place < 0 ? COMMAND_ORDER.length : place
}
