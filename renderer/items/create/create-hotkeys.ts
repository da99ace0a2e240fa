import {
  areaOf,
  commandOf,
  type Hotkey,
  hasMod,
  type KeyPress,
  matchesFromFileHotkey,
  useAppStore,
} from '../../shell'
import { createOperations } from './create-item'

// The editable bodies of pages. In any other field the keys belong to the field.
const EDITOR_BODY_ROOTS = '.cm-content, .ProseMirror'

// The title is written in the page as well.
const PAGE_TITLE = '[data-page-header-block] textarea'

const { requestCreate } = createOperations

// New page, new text page, new diagram, and a page from a file.
export const createHotkeys: readonly Hotkey[] = [
  {
    action: 'hotkeys.global.fromFile',
    matches: press => matchesFromFileHotkey(press),
    isFree: isCreatingFree,
    isOffered: () => commandOf('createFromFile') !== undefined,
    run: once(() => commandOf('createFromFile')?.()),
  },
  {
    action: 'hotkeys.global.newCodePage',
    matches: press => isModN(press) && press.altKey,
    isFree: isCreatingFree,
    run: once(() => requestCreate('note', { bodyFormat: 'text' })),
  },
  {
    action: 'hotkeys.global.newDiagram',
    matches: press => isModN(press) && press.shiftKey,
    isFree: isCreatingFree,
    isOffered: () => areaOf('diagrams') !== undefined,
    run: once(() => requestCreate('diagram')),
  },
  {
    action: 'hotkeys.global.newPage',
    matches: isModN,
    isFree: isCreatingFree,
    run: once(() => requestCreate('note')),
  },
]

function isModN(press: KeyPress): boolean {
  return hasMod(press) && press.code === 'KeyN'
}

// Held down, the key makes one page.
function once(create: () => unknown): Hotkey['run'] {
  return event => {
    if (!event.repeat) void create()
  }
}

function isCreatingFree(): boolean {
  const isWelcoming = useAppStore.getState().onboardingStage === 'welcome'
  return !isWelcoming && !isTypingElsewhere(document.activeElement)
}

function isTypingElsewhere(focused: Element | null): boolean {
  if (!(focused instanceof HTMLElement) || focused.matches(PAGE_TITLE)) return false
  if (focused.matches('input, textarea')) return true
  return focused.isContentEditable && !focused.closest(EDITOR_BODY_ROOTS)
}
