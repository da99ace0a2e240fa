import { areaOf, hasMod, type KeyPress, type PaletteEntry, useAppStore } from '../../shell'
import { createOperations } from './create-item'

// The editable bodies of pages. In any other field the keys belong to the field.
const EDITOR_BODY_ROOTS = '.cm-content, .ProseMirror'

// A title, the texts of a drawing and the checklist of a task are written in the page as well.
const PAGE_FIELDS =
  ':is([data-page-header-block], [data-canvas-surface], [data-checklist]) textarea, [data-checklist-add]'

const { requestCreate } = createOperations
const hasDiagrams = () => areaOf('diagrams') !== undefined

// The key of a new page matches the others too: it comes last.
export const createCommands: readonly PaletteEntry[] = [
  {
    id: 'create-code',
    group: 'create',
    title: 'palette.createCode',
    hotkey: {
      action: 'hotkeys.global.newCodePage',
      matches: press => isModN(press) && press.altKey,
      isFree: isCreatingFree,
    },
    run: () => requestCreate('note', { bodyFormat: 'text' }),
  },
  {
    id: 'create-diagram',
    group: 'create',
    title: 'palette.createDiagram',
    keywords: ['диаграмма', 'diagram', 'скетч', 'sketch'],
    hotkey: {
      action: 'hotkeys.global.newDiagram',
      matches: press => isModN(press) && press.shiftKey,
      isFree: isCreatingFree,
      isOffered: hasDiagrams,
    },
    isApplicable: hasDiagrams,
    run: () => requestCreate('diagram'),
  },
  {
    id: 'create-note',
    group: 'create',
    title: 'palette.createNote',
    hotkey: { action: 'hotkeys.global.newPage', matches: isModN, isFree: isCreatingFree },
    run: () => requestCreate('note'),
  },
  {
    id: 'create-task',
    group: 'create',
    title: 'palette.createTask',
    isApplicable: () => areaOf('board') !== undefined,
    run: () => requestCreate('task'),
  },
]

function isModN(press: KeyPress): boolean {
  return hasMod(press) && press.code === 'KeyN'
}

// For every key that makes a page.
export function isCreatingFree(): boolean {
  const isWelcoming = useAppStore.getState().onboardingStage === 'welcome'
  return !isWelcoming && !isTypingElsewhere(document.activeElement)
}

function isTypingElsewhere(focused: Element | null): boolean {
  if (!(focused instanceof HTMLElement) || focused.matches(PAGE_FIELDS)) return false
  if (focused.matches('input:not([type=checkbox], [type=radio]), textarea')) return true
  return focused.isContentEditable && !focused.closest(EDITOR_BODY_ROOTS)
}
