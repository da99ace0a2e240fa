/*
 * Gathers the interface texts from one JSON file per area into a single table and looks them up by
 * key and language. Each file becomes a property of `areas`, and both the compile-time and the
 * run-time side come from that one object: `MessageKey` is computed from its exact keys, while
 * `messageOf` reads it through the loosely typed `byArea`. A lookup goes from the key to the area
 * named before the first dot, from there to the entry stored under the whole key, and then to the
 * language. The texts are imported statically, so a lookup can answer without waiting.
 */
import type { Locale } from '../settings/record'
import action from './action.json'
import app from './app.json'
import assistantConfig from './assistantConfig.json'
import attachmentsEncryption from './attachmentsEncryption.json'
import attachmentsPlugin from './attachmentsPlugin.json'
import backupFailure from './backupFailure.json'
import backupRestore from './backupRestore.json'
import board from './board.json'
import boardFilter from './boardFilter.json'
import boardMenu from './boardMenu.json'
import boardSel from './boardSel.json'
import bridge from './bridge.json'
import bulk from './bulk.json'
import calendar from './calendar.json'
import calendarDelete from './calendarDelete.json'
import calendarDropTime from './calendarDropTime.json'
import calendarQuickAdd from './calendarQuickAdd.json'
import calloutKindMenu from './calloutKindMenu.json'
import calloutView from './calloutView.json'
import capture from './capture.json'
import captureBackup from './captureBackup.json'
import captureChannel from './captureChannel.json'
import chat from './chat.json'
import chatMode from './chatMode.json'
import checklist from './checklist.json'
import checklistControl from './checklistControl.json'
import chrome from './chrome.json'
import cloudVendor from './cloudVendor.json'
import codeBlockMax from './codeBlockMax.json'
import codeFileDrop from './codeFileDrop.json'
import codeLanguage from './codeLanguage.json'
import codeLint from './codeLint.json'
import codePage from './codePage.json'
import codePhrases from './codePhrases.json'
import codePreview from './codePreview.json'
import codeSearch from './codeSearch.json'
import codeToolbar from './codeToolbar.json'
import codeTools from './codeTools.json'
import codeToPage from './codeToPage.json'
import commandPalette from './commandPalette.json'
import common from './common.json'
import confirm from './confirm.json'
import connections from './connections.json'
import convertBusy from './convertBusy.json'
import convertLoss from './convertLoss.json'
import copyItemLink from './copyItemLink.json'
import create from './create.json'
import createMenu from './createMenu.json'
import ctxMenu from './ctxMenu.json'
import decodedPane from './decodedPane.json'
import diagram from './diagram.json'
import diagramEmbed from './diagramEmbed.json'
import diagramToolbar from './diagramToolbar.json'
import dnd from './dnd.json'
import docActions from './docActions.json'
import docSearch from './docSearch.json'
import docxConvert from './docxConvert.json'
import dragOut from './dragOut.json'
import dueControl from './dueControl.json'
import editorMenu from './editorMenu.json'
import editorOpen from './editorOpen.json'
import editorStatusBar from './editorStatusBar.json'
import errorBoundary from './errorBoundary.json'
import errorZone from './errorZone.json'
import excalidrawCanvas from './excalidrawCanvas.json'
import externalAccess from './externalAccess.json'
import extract from './extract.json'
import fileChip from './fileChip.json'
import fileTransfer from './fileTransfer.json'
import folderMove from './folderMove.json'
import format from './format.json'
import formatXml from './formatXml.json'
import help from './help.json'
import history from './history.json'
import home from './home.json'
import hotkeys from './hotkeys.json'
import iconPicker from './iconPicker.json'
import imageMarkup from './imageMarkup.json'
import importing from './import.json'
import item from './item.json'
import itemAction from './itemAction.json'
import itemDuplicate from './itemDuplicate.json'
import itemLinkPicker from './itemLinkPicker.json'
import itemLinks from './itemLinks.json'
import itemPanel from './itemPanel.json'
import jsonTools from './jsonTools.json'
import jwt from './jwt.json'
import kanban from './kanban.json'
import kanbanSettings from './kanbanSettings.json'
import labelPicker from './labelPicker.json'
import labelsControl from './labelsControl.json'
import layoutBlock from './layoutBlock.json'
import legacyDiagram from './legacyDiagram.json'
import linkCaretBar from './linkCaretBar.json'
import linkCreatePopover from './linkCreatePopover.json'
import linkEditPopover from './linkEditPopover.json'
import linkGraph from './linkGraph.json'
import linkMenu from './linkMenu.json'
import linksGraph from './linksGraph.json'
import list from './list.json'
import listCap from './listCap.json'
import llmTrouble from './llmTrouble.json'
import location from './location.json'
import logFilter from './logFilter.json'
import logFormat from './logFormat.json'
import lookup from './lookup.json'
import manageTemplates from './manageTemplates.json'
import markdownExport from './markdownExport.json'
import markupPage from './markupPage.json'
import mcpServer from './mcpServer.json'
import mdExport from './mdExport.json'
import mermaidPage from './mermaidPage.json'
import mermaidView from './mermaidView.json'
import miniCalendar from './miniCalendar.json'
import mirrorRemoval from './mirrorRemoval.json'
import moveDialog from './moveDialog.json'
import moveToTree from './moveToTree.json'
import nav from './nav.json'
import noteBodySearch from './noteBodySearch.json'
import noteCode from './noteCode.json'
import noteCodeSearch from './noteCodeSearch.json'
import noteEditor from './noteEditor.json'
import noteImageToolbar from './noteImageToolbar.json'
import noteSearch from './noteSearch.json'
import noteSource from './noteSource.json'
import noteSpellcheck from './noteSpellcheck.json'
import noteTable from './noteTable.json'
import noteTableToolbar from './noteTableToolbar.json'
import noteToolbar from './noteToolbar.json'
import notifications from './notifications.json'
import onboarding from './onboarding.json'
import openFileImport from './openFileImport.json'
import osDrop from './osDrop.json'
import outline from './outline.json'
import pageEmbed from './pageEmbed.json'
import pageExport from './pageExport.json'
import pageExtract from './pageExtract.json'
import pageFlip from './pageFlip.json'
import pageHeader from './pageHeader.json'
import pageInspector from './pageInspector.json'
import pageSuggestions from './pageSuggestions.json'
import palette from './palette.json'
import passwordStrength from './passwordStrength.json'
import pasteParts from './pasteParts.json'
import pasteSuggestion from './pasteSuggestion.json'
import pendingImages from './pendingImages.json'
import picker from './picker.json'
import plainPageAttachments from './plainPageAttachments.json'
import pmSlash from './pmSlash.json'
import previewSearch from './previewSearch.json'
import print from './print.json'
import priority from './priority.json'
import priorityControl from './priorityControl.json'
import prioritySettings from './prioritySettings.json'
import project from './project.json'
import projectColorPicker from './projectColorPicker.json'
import projectControl from './projectControl.json'
import projectLabels from './projectLabels.json'
import projectModal from './projectModal.json'
import projectPicker from './projectPicker.json'
import projectTree from './projectTree.json'
import protectStorage from './protectStorage.json'
import recent from './recent.json'
import recentSettings from './recentSettings.json'
import recoveryPhrase from './recoveryPhrase.json'
import recurrence from './recurrence.json'
import refusal from './refusal.json'
import rename from './rename.json'
import resizeHandle from './resizeHandle.json'
import richEditor from './richEditor.json'
import rowActions from './rowActions.json'
import saveTemplate from './saveTemplate.json'
import scheduleRange from './scheduleRange.json'
import scheduleSlot from './scheduleSlot.json'
import scope from './scope.json'
import scopePill from './scopePill.json'
import search from './search.json'
import sectionView from './sectionView.json'
import serverTrouble from './serverTrouble.json'
import settings from './settings.json'
import settingsGroup from './settingsGroup.json'
import settingsTab from './settingsTab.json'
import shapePalette from './shapePalette.json'
import sheetPreview from './sheetPreview.json'
import sidebar from './sidebar.json'
import siteExport from './siteExport.json'
import slash from './slash.json'
import slashMenu from './slashMenu.json'
import spaces from './spaces.json'
import spacesSettings from './spacesSettings.json'
import statusControl from './statusControl.json'
import storage from './storage.json'
import storagePwd from './storagePwd.json'
import storeTrouble from './storeTrouble.json'
import sync from './sync.json'
import syncApproval from './syncApproval.json'
import syncConflict from './syncConflict.json'
import syncConflicts from './syncConflicts.json'
import syncEmpty from './syncEmpty.json'
import syncSettings from './syncSettings.json'
import syncStorage from './syncStorage.json'
import syncTrouble from './syncTrouble.json'
import syncWizard from './syncWizard.json'
import tabBar from './tabBar.json'
import tableAgg from './tableAgg.json'
import tableChrome from './tableChrome.json'
import tableFilter from './tableFilter.json'
import tableMenu from './tableMenu.json'
import tabStrip from './tabStrip.json'
import tabSwitcher from './tabSwitcher.json'
import taskProps from './taskProps.json'
import theme from './theme.json'
import toast from './toast.json'
import topbar from './topbar.json'
import trashTab from './trashTab.json'
import undo from './undo.json'
import unlock from './unlock.json'
import unlockItem from './unlockItem.json'
import updateBanner from './updateBanner.json'
import versionBanner from './versionBanner.json'
import versionChange from './versionChange.json'
import versionCheckout from './versionCheckout.json'
import viewRail from './viewRail.json'
import whatsNew from './whatsNew.json'
import window from './window.json'
import workspace from './workspace.json'
import workspaceNewTab from './workspaceNewTab.json'
import workspacePane from './workspacePane.json'
import workspaceSplitter from './workspaceSplitter.json'

// Every text of the interface, a file an area. Russian is the reference: a text
// without English is shown in Russian.
const areas = {
  action,
  app,
  assistantConfig,
  attachmentsEncryption,
  attachmentsPlugin,
  backupFailure,
  backupRestore,
  board,
  boardFilter,
  boardMenu,
  boardSel,
  bridge,
  bulk,
  calendar,
  calendarDelete,
  calendarDropTime,
  calendarQuickAdd,
  calloutKindMenu,
  calloutView,
  capture,
  captureBackup,
  captureChannel,
  chat,
  chatMode,
  checklist,
  checklistControl,
  chrome,
  cloudVendor,
  codeBlockMax,
  codeFileDrop,
  codeLanguage,
  codeLint,
  codePage,
  codePhrases,
  codePreview,
  codeSearch,
  codeToPage,
  codeToolbar,
  codeTools,
  commandPalette,
  common,
  confirm,
  connections,
  convertBusy,
  convertLoss,
  copyItemLink,
  create,
  createMenu,
  ctxMenu,
  decodedPane,
  diagram,
  diagramEmbed,
  diagramToolbar,
  dnd,
  docActions,
  docSearch,
  docxConvert,
  dragOut,
  dueControl,
  editorMenu,
  editorOpen,
  editorStatusBar,
  errorBoundary,
  errorZone,
  excalidrawCanvas,
  externalAccess,
  extract,
  fileChip,
  fileTransfer,
  folderMove,
  format,
  formatXml,
  help,
  history,
  home,
  hotkeys,
  iconPicker,
  imageMarkup,
  import: importing,
  item,
  itemAction,
  itemDuplicate,
  itemLinkPicker,
  itemLinks,
  itemPanel,
  jsonTools,
  jwt,
  kanban,
  kanbanSettings,
  labelPicker,
  labelsControl,
  layoutBlock,
  legacyDiagram,
  linkCaretBar,
  linkCreatePopover,
  linkEditPopover,
  linkGraph,
  linkMenu,
  linksGraph,
  list,
  listCap,
  llmTrouble,
  location,
  logFilter,
  logFormat,
  lookup,
  manageTemplates,
  markdownExport,
  markupPage,
  mcpServer,
  mdExport,
  mermaidPage,
  mermaidView,
  miniCalendar,
  mirrorRemoval,
  moveDialog,
  moveToTree,
  nav,
  noteBodySearch,
  noteCode,
  noteCodeSearch,
  noteEditor,
  noteImageToolbar,
  noteSearch,
  noteSource,
  noteSpellcheck,
  noteTable,
  noteTableToolbar,
  noteToolbar,
  notifications,
  onboarding,
  openFileImport,
  osDrop,
  outline,
  pageEmbed,
  pageExport,
  pageExtract,
  pageFlip,
  pageHeader,
  pageInspector,
  pageSuggestions,
  palette,
  passwordStrength,
  pasteParts,
  pasteSuggestion,
  pendingImages,
  picker,
  plainPageAttachments,
  pmSlash,
  previewSearch,
  print,
  priority,
  priorityControl,
  prioritySettings,
  project,
  projectColorPicker,
  projectControl,
  projectLabels,
  projectModal,
  projectPicker,
  projectTree,
  protectStorage,
  recent,
  recentSettings,
  recoveryPhrase,
  recurrence,
  refusal,
  rename,
  resizeHandle,
  richEditor,
  rowActions,
  saveTemplate,
  scheduleRange,
  scheduleSlot,
  scope,
  scopePill,
  search,
  sectionView,
  serverTrouble,
  settings,
  settingsGroup,
  settingsTab,
  shapePalette,
  sheetPreview,
  sidebar,
  siteExport,
  slash,
  slashMenu,
  spaces,
  spacesSettings,
  statusControl,
  storage,
  storagePwd,
  storeTrouble,
  sync,
  syncApproval,
  syncConflict,
  syncConflicts,
  syncEmpty,
  syncSettings,
  syncStorage,
  syncTrouble,
  syncWizard,
  tabBar,
  tabStrip,
  tabSwitcher,
  tableAgg,
  tableChrome,
  tableFilter,
  tableMenu,
  taskProps,
  theme,
  toast,
  topbar,
  trashTab,
  undo,
  unlock,
  unlockItem,
  updateBanner,
  versionBanner,
  versionChange,
  versionCheckout,
  viewRail,
  whatsNew,
  window,
  workspace,
  workspaceNewTab,
  workspacePane,
  workspaceSplitter,
} satisfies Record<string, Texts>

/**
 * Taken from the value instead of being written out, so a new area needs just its import and its
 * entry in `areas`. This works because `areas` is checked with `satisfies` and not annotated: the
 * check makes an entry without `ru` fail to compile, yet the inferred type keeps each file's own
 * keys. With `const areas: Record<string, Texts>` the keys would widen to plain `string`, and the
 * union built below would accept whatever string it is given. The area `import` goes by its
 * property name, since a reserved word can't name the binding.
 */
type Areas = typeof areas
/**
 * The mapped type first puts, for each area, the union of its keys in place of its texts; the
 * index at the end then joins these unions into one. If there were just `board` with `board.a` and
 * `nav` with `nav.b`, the first step would give `{ board: 'board.a'; nav: 'nav.b' }` and the
 * second `'board.a' | 'nav.b'`. The shorter `keyof Areas[keyof Areas]` won't do: of a union of
 * objects it yields just the keys they have in common, here none. A key removed from its JSON file
 * leaves the union too, so code that still names it with this type stops compiling.
 */
export type MessageKey = { [Area in keyof Areas]: keyof Areas[Area] }[keyof Areas]

// Each key begins with its area's name.
export function messageOf(locale: Locale, key: string): string | undefined {
  // The part before the first dot chooses the area: for `nav.b.c` `indexOf` gives 3 and the slice
  // is `nav`. It has to be the property name in `areas`, so a text of `import.json` is found by
  // `import.` although the binding is called `importing`. Without a dot `indexOf` gives -1 and
  // `slice(0, -1)` cuts off the last letter: `boards` looks into `board`, and finds nothing unless
  // that whole word is a key there. The parameter is a `string` and not a `MessageKey`, so the
  // compiler doesn't stop unknown keys, and `undefined` stands for an area that doesn't exist.
  const area: Texts | undefined = byArea[key.slice(0, key.indexOf('.'))]
  // The key is looked up whole, prefix included, since the entries carry it in their names too.
  // Each step may miss: no such area, no such key in it, or no text in this language. The caller
  // can't tell the three apart, as each comes back as `undefined`. For an entry `{ ru: 'x' }` the
  // call with `ru` returns `x`, and with `en` it returns `undefined` and not the Russian text;
  // falling back is left to the caller. An empty text is returned as it is, because `?.` stops at
  // null and undefined alone, so `??` and `||` behind a call differ.
  return area?.[key]?.[locale]
}

/**
 * The shape that an area's file must have, used twice: `satisfies` holds each imported file
 * against it, and `byArea` reads through it. `ru` is required and `en` optional, so a text can be
 * added before it is translated, but not without its Russian version. A further language needs its
 * own member here, or `messageOf` can't index an entry with that `Locale`. Being a type, it may
 * stand below the code that uses it. `Readonly` holds at compile time alone and covers the keys of
 * an area, not the `ru` and `en` inside an entry; nothing is frozen at run time.
 */
type Texts = Readonly<Record<string, { ru: string; en?: string }>>
/**
 * The same object as `areas`, not a copy, seen through a wider type. `areas` has a fixed set of
 * property names, and under strict checks it can't be indexed with a name cut out of a string at
 * run time; here that is allowed. The exact type has to stay with `areas`, because `MessageKey`
 * would lose its keys if it were built from this one. `messageOf` stands above this line but reads
 * the constant when it is called, so their order does no harm; a call made before this line has
 * run would throw a ReferenceError.
 */
const byArea: Readonly<Record<string, Texts>> = areas
