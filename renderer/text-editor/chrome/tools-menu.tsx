/*
 * Draws the tools menu of a code editor: selection tools for a text page, and line operations
 * where the caller asks for them. The selection is read once, when the menu opens, and that
 * snapshot decides which items are disabled and what their hints say. A press fetches the view
 * from the ref again, runs the tool on it and closes the menu. So the items show the state at
 * opening, while a tool gets the editor as it is at the press.
 */
import type { EditorView } from '@codemirror/view'
import { Wrench } from 'lucide-react'
import { type RefObject, useState } from 'react'
import {
  isJsonSelection,
  unescapeJsonSelection,
} from '../../../shared/code/structured/json-selection'
import {
  Button,
  cn,
  ICON_MD,
  MENU_HINT_CLASS,
  MENU_ITEM_CLASS,
  Popover,
  SectionLabel,
  Tip,
  useT,
} from '../../ui'
import type { CodeEditorHandle } from '../editor/code-editor-handle'
import {
  HASH_SELECTION_MAX_CHARS,
  hashTooLargeText,
  runDecodeToPane,
  runFormatSelection,
  runHashSelection,
  runUnescapeSelection,
  SELECTION_TOOLS_MAX_CHARS,
} from '../structure/selection-tools'
import { isSelectionEmpty, runLineOperation } from './run-line-operation'

export interface ToolsMenuProps {
  editorRef: RefObject<CodeEditorHandle | null>
  // The text page. Absent for a code block, whose selection has its own menu.
  itemId?: string | undefined
  showLines: boolean
}

export function ToolsMenu({ editorRef, itemId, showLines }: ToolsMenuProps) {
  const t = useT()
  const [selection, setSelection] = useState(NO_SELECTION)
  const [isOpen, setOpen] = useState(false)
  // Closing keeps the old snapshot, as the next opening reads a new one. If the editor is not
  // there yet, NO_SELECTION disables the selection tools except decode, which has no condition.
  const change = (open: boolean) => {
    const view = editorRef.current?.getView()
    if (open) setSelection(view ? readSelection(view) : NO_SELECTION)
    setOpen(open)
  }
  // Makes the click handler of an item. The view is looked up at the press and not at the render,
  // since the ref may hold another editor or none by then. A promise from the tool is not awaited,
  // and the menu closes even when there was no view to work on.
  const run = (tool: (view: EditorView) => unknown) => () => {
    const view = editorRef.current?.getView()
    if (view) void tool(view)
    setOpen(false)
  }
  const { has, json, canUnescape, hashTooLarge, linesWholeDoc } = selection
  // Both hash items share this: a selection over the cap gets the reason about its size, an empty
  // one the request to select text first.
  const hashing = {
    disabled: !has || hashTooLarge,
    disabledHint: hashTooLarge ? hashTooLargeText() : t('codeToolbar.selectTextFirst'),
  }
  // The same press can change the whole text or just some lines, so each line operation tells its
  // reach in the hint.
  const scope = t(linesWholeDoc ? 'codeToolbar.linesScopeDoc' : 'codeToolbar.linesScopeSelection')
  return (
    <Popover
      open={isOpen}
      onOpenChange={change}
      label={t('codeToolbar.tools')}
      contentClassName="w-84"
      trigger={
        <Button size="sm" className={cn(isOpen && 'bg-selected text-accent')}>
          <Wrench aria-hidden size={ICON_MD} />
        </Button>
      }
    >
      {itemId && (
        <>
          <Caption>{t('codeToolbar.selectionSection')}</Caption>
          <ToolsMenuItem
            label={t('codeToolbar.decode')}
            hint="JWT · Base64 · URL"
            onClick={run(view => runDecodeToPane(view, itemId))}
          />
          <ToolsMenuItem
            label={t('codeToolbar.hashSha256')}
            onClick={run(view => runHashSelection(view, 'sha256'))}
            {...hashing}
          />
          <ToolsMenuItem
            label={t('codeToolbar.hashMd5')}
            onClick={run(view => runHashSelection(view, 'md5'))}
            {...hashing}
          />
          <ToolsMenuItem
            label={t('codeToolbar.format')}
            hint={json ? 'JSON' : t('codeToolbar.notJson')}
            disabled={!json}
            disabledHint={t('codeToolbar.selectJsonHint')}
            onClick={run(runFormatSelection)}
          />
          <ToolsMenuItem
            label={t('codeToolbar.unescapeJson')}
            disabled={!canUnescape}
            disabledHint={t('codeToolbar.selectEscapedJsonHint')}
            onClick={run(runUnescapeSelection)}
          />
        </>
      )}
      {showLines && (
        <>
          <Caption>{t('codeToolbar.linesSection')}</Caption>
          {LINE_OPERATIONS.map(([operation, label]) => (
            <ToolsMenuItem
              key={operation}
              label={t(label)}
              hint={scope}
              onClick={run(view => runLineOperation(view, operation))}
            />
          ))}
        </>
      )}
    </Popover>
  )
}

/**
 * Pairs the operation given to runLineOperation with the key of its label, in the order shown. It
 * is read when the menu renders, after the module has loaded, so it can stand below the component.
 */
const LINE_OPERATIONS = [
  ['sort', 'codeToolbar.linesSort'],
  ['dedupe', 'codeToolbar.linesDedupe'],
  ['trimTrailing', 'codeToolbar.linesTrimTrailing'],
] as const

/**
 * Also gives readSelection its return type, so a new flag has to be added in both. linesWholeDoc
 * is true here because line operations take all lines when nothing is selected.
 */
const NO_SELECTION = {
  has: false,
  json: false,
  canUnescape: false,
  hashTooLarge: false,
  linesWholeDoc: true,
}

/**
 * The selection tools look at the main range alone, but linesWholeDoc at all of them. With a bare
 * caret as the main range and a second range that is not empty, has is false while the lines hint
 * still speaks of the selection.
 */
function readSelection({ state }: EditorView): typeof NO_SELECTION {
  const { from, to } = state.selection.main
  const length = to - from
  // The length is checked before the text is cut out, so opening the menu over a huge selection
  // neither copies nor parses it.
  const text = length <= SELECTION_TOOLS_MAX_CHARS ? state.sliceDoc(from, to) : ''
  return {
    has: length > 0,
    json: isJsonSelection(text),
    canUnescape: unescapeJsonSelection(text, String).ok,
    hashTooLarge: length > HASH_SELECTION_MAX_CHARS,
    linesWholeDoc: isSelectionEmpty(state),
  }
}

/**
 * The heading is hidden from screen readers, which get the name of each item from its button.
 */
function Caption({ children }: { children: string }) {
  return (
    <SectionLabel density="menu" aria-hidden className="px-2 font-code">
      {children}
    </SectionLabel>
  )
}

interface ToolsMenuItemProps {
  label: string
  hint?: string
  disabled?: boolean
  disabledHint?: string
  onClick(): void
}

/**
 * The hint on the right is left out of the button's accessible name. The tip has content only
 * while the item is disabled, and the wrapper is asked for then because a disabled button does not
 * react to the pointer itself.
 */
function ToolsMenuItem({
  label,
  hint,
  disabled = false,
  disabledHint,
  onClick,
}: ToolsMenuItemProps) {
  return (
    <Tip
      content={disabled && disabledHint}
      side="right"
      wrapDisabled={disabled}
      wrapClassName="flex"
    >
      <button
        type="button"
        aria-label={label}
        disabled={disabled}
        className={MENU_ITEM_CLASS}
        onClick={onClick}
      >
        {label}
        {hint && (
          <span aria-hidden className={cn(MENU_HINT_CLASS, 'font-code')}>
            {hint}
          </span>
        )}
      </button>
    </Tip>
  )
}
