/*
 * Draws the tools of the canvas: lock, hand and, where a pen was detected, pen mode, then the row
 * of drawing tools with the palette button among them and a popover for the rest. What is lit
 * comes from the state in the props, while a press only acts on the whiteboard's API, so a button
 * changes its look when a new state comes down. After an action onDone gives the keyboard back.
 * The narrow layout moves tools from the row into the popover and loses none.
 */
import type { ExcalidrawImperativeAPI } from '@excalidraw/excalidraw/types'
import {
  ArrowRight,
  ChevronDown,
  Circle,
  Diamond,
  Ellipsis,
  Eraser,
  Frame,
  Hand,
  Image,
  Lock,
  type LucideIcon,
  Minus,
  MousePointer2,
  Pencil,
  PenLine,
  Shapes,
  Square,
  Type,
  Zap,
} from 'lucide-react'
import { useState } from 'react'
import type { MessageKey } from '../../../shared/messages'
import {
  Button,
  cn,
  formatHotkey,
  ICON_MD,
  ICON_SM,
  Popover,
  SectionLabel,
  Tip,
  uiPlatform,
  useT,
} from '../../ui'
import { ToolbarRule } from '../../workspace'
import { SHAPE_PALETTE_HOTKEY, SHAPE_PALETTE_SIDEBAR } from '../shapes/palette-sidebar'
import { selectTool, toggleHand, toggleLock, togglePalette, togglePen } from './canvas-tools'
import type { ToolId, ToolState } from './tool-state'

interface Tool {
  id: ToolId
  label: MessageKey
  // The canvas's own.
  keys: readonly string[]
  icon: LucideIcon
}

/**
 * The literal ids survive through "as const", while "satisfies" still checks each entry against
 * Tool.
 */
const TOOLS = [
  { id: 'selection', label: 'diagramToolbar.selection', keys: ['V', '1'], icon: MousePointer2 },
  { id: 'rectangle', label: 'diagramToolbar.rectangle', keys: ['R', '2'], icon: Square },
  { id: 'diamond', label: 'diagramToolbar.diamond', keys: ['D', '3'], icon: Diamond },
  { id: 'ellipse', label: 'diagramToolbar.ellipse', keys: ['O', '4'], icon: Circle },
  { id: 'arrow', label: 'diagramToolbar.arrow', keys: ['A', '5'], icon: ArrowRight },
  { id: 'line', label: 'diagramToolbar.line', keys: ['L', '6'], icon: Minus },
  { id: 'freedraw', label: 'diagramToolbar.freedraw', keys: ['P', '7'], icon: Pencil },
  { id: 'text', label: 'diagramToolbar.text', keys: ['T', '8'], icon: Type },
  { id: 'image', label: 'diagramToolbar.image', keys: ['9'], icon: Image },
  { id: 'eraser', label: 'diagramToolbar.eraser', keys: ['E', '0'], icon: Eraser },
  { id: 'frame', label: 'diagramToolbar.frame', keys: ['F'], icon: Frame },
  { id: 'laser', label: 'diagramToolbar.laser', keys: ['K'], icon: Zap },
] as const satisfies readonly Tool[]

/**
 * Derived from the table, so that the rows below can name only tools that have an entry there.
 */
type ToolbarToolId = (typeof TOOLS)[number]['id']

const FULL_ROW: readonly ToolbarToolId[] = [
  'selection',
  'rectangle',
  'diamond',
  'ellipse',
  'arrow',
  'line',
  'freedraw',
  'text',
  'image',
  'eraser',
]
/**
 * Together with COMPACT_TAIL this has to cover FULL_ROW: five here and five there make its ten. A
 * tool left out of both could not be reached from the narrow toolbar.
 */
const COMPACT_ROW: readonly ToolbarToolId[] = [
  'selection',
  'rectangle',
  'arrow',
  'text',
  'freedraw',
]
const COMPACT_TAIL: readonly ToolbarToolId[] = ['line', 'diamond', 'ellipse', 'image', 'eraser']
const RARE_TOOLS: readonly ToolbarToolId[] = ['frame', 'laser']
// The ready-made shapes stand behind these.
const PRIMITIVES: readonly ToolbarToolId[] = ['rectangle', 'diamond', 'ellipse']

export interface DiagramToolbarProps {
  api: ExcalidrawImperativeAPI
  state: ToolState
  compact: boolean
  // Gives the keyboard back to the canvas.
  onDone(): void
}

export function DiagramToolbar({ api, state, compact, onDone }: DiagramToolbarProps) {
  const t = useT()
  // Returns a click handler and runs nothing yet. The focus moves only after the action has been
  // called.
  const act = (action: (api: ExcalidrawImperativeAPI) => void) => () => {
    action(api)
    onDone()
  }
  // Serves the row and the popover alike. Only the popover passes a second argument, with which it
  // closes itself.
  const toolButton = (id: ToolbarToolId, afterwards?: () => void) => {
    const { label, keys, icon } = toolOf(id)
    return (
      <CanvasButton
        key={id}
        label={t(label)}
        keys={keys}
        icon={icon}
        active={state.tool === id}
        onClick={() => {
          // The popover is told to close first, so that giving the keyboard back to the canvas is
          // the last step.
          afterwards?.()
          act(() => selectTool(api, id))()
        }}
      />
    )
  }
  const row = compact ? COMPACT_ROW : FULL_ROW
  // The palette button goes right behind the last primitive. In the full row the ellipse is at
  // index 3, so this is 4; in the compact row the rectangle at 1 is the only one, so it is 2. A
  // row without primitives would give -1 + 1 = 0 and put the button first.
  const shapesAt = row.findLastIndex(id => PRIMITIVES.includes(id)) + 1
  return (
    <fieldset
      aria-label={t('diagramToolbar.label')}
      className={cn('flex min-w-0 flex-wrap items-center', !compact && 'gap-0.5')}
    >
      <CanvasButton
        label={t('diagramToolbar.lock')}
        keys={['Q']}
        icon={Lock}
        active={state.locked}
        onClick={act(toggleLock)}
      />
      <CanvasButton
        label={t('diagramToolbar.hand')}
        keys={['H', 'Space']}
        icon={Hand}
        active={state.tool === 'hand'}
        onClick={act(toggleHand)}
      />
      {state.penDetected && (
        <CanvasButton
          label={t('diagramToolbar.pen')}
          keys={[]}
          icon={PenLine}
          active={state.penMode}
          onClick={act(togglePen)}
        />
      )}
      <ToolbarRule />
      {row.slice(0, shapesAt).map(id => toolButton(id))}
      <ShapesButton
        open={state.sidebar === SHAPE_PALETTE_SIDEBAR}
        compact={compact}
        onToggle={act(togglePalette)}
      />
      {row.slice(shapesAt).map(id => toolButton(id))}
      <ToolbarRule />
      <MoreTools
        tools={compact ? [...COMPACT_TAIL, ...RARE_TOOLS] : RARE_TOOLS}
        active={state.tool}
        renderTool={toolButton}
      />
    </fieldset>
  )
}

interface ShapesButtonProps {
  open: boolean
  compact: boolean
  onToggle(): void
}

/**
 * The browser counts quick clicks in event.detail. The second of a double click carries 2 and is
 * skipped, or it would close what the first has opened. A press by the keyboard carries 0 and
 * passes.
 */
function ShapesButton({ open, compact, onToggle }: ShapesButtonProps) {
  const t = useT()
  const label = t('shapePalette.title')
  return (
    <Tip content={`${label} · ${formatHotkey(SHAPE_PALETTE_HOTKEY, uiPlatform())}`}>
      <Button
        size="sm"
        aria-label={label}
        aria-expanded={open}
        className={cn(open && ACTIVE_CLASS)}
        // A press here is none outside the palette: that would close it before the click.
        data-prevent-outside-click
        onMouseDown={event => event.preventDefault()}
        // A double click opens it once.
        onClick={event => event.detail !== 2 && onToggle()}
      >
        <Shapes aria-hidden size={ICON_MD} />
        {!compact && label}
        {!compact && <ChevronDown aria-hidden size={ICON_SM} />}
      </Button>
    </Tip>
  )
}

interface MoreToolsProps {
  tools: readonly ToolbarToolId[]
  active: ToolId
  renderTool(id: ToolbarToolId, afterwards: () => void): React.ReactNode
}

function MoreTools({ tools, active, renderTool }: MoreToolsProps) {
  const t = useT()
  const [isOpen, setOpen] = useState(false)
  // The chosen tool may be hidden in the popover. Then the trigger lights up and its label names
  // the tool, as with the laser. For the hand or a tool of the row nothing is found and the plain
  // label stays.
  const activeTool = tools.find(id => id === active)
  const label = activeTool
    ? `${t('diagramToolbar.more')} · ${t(toolOf(activeTool).label)}`
    : t('diagramToolbar.more')
  return (
    <Popover
      open={isOpen}
      onOpenChange={setOpen}
      label={label}
      trigger={
        <Button size="sm" className={cn(activeTool && ACTIVE_CLASS)}>
          <Ellipsis aria-hidden size={ICON_MD} />
        </Button>
      }
    >
      <SectionLabel density="panel" gap="flush">
        {t('diagramToolbar.moreSection')}
      </SectionLabel>
      <div className="flex items-center gap-0.5 p-1">
        {tools.map(id => renderTool(id, () => setOpen(false)))}
      </div>
    </Popover>
  )
}

interface CanvasButtonProps {
  label: string
  keys: readonly string[]
  icon: LucideIcon
  active: boolean
  onClick(): void
}

/**
 * Read only while rendering, so the components above can use it although it is declared after
 * them.
 */
const ACTIVE_CLASS = 'bg-selected text-accent'

function CanvasButton({ label, keys, icon: Icon, active, onClick }: CanvasButtonProps) {
  // For the rectangle this joins three parts: the label and the formatted R and 2. The pen has no
  // keys, so its label stands alone.
  const tip = [label, ...keys.map(key => formatHotkey(key, uiPlatform()))].join(' · ')
  return (
    <Tip content={tip}>
      <Button
        size="sm"
        aria-label={label}
        aria-pressed={active}
        className={cn(active && ACTIVE_CLASS)}
        // The canvas keeps the keyboard.
        onMouseDown={event => event.preventDefault()}
        onClick={onClick}
      >
        <Icon aria-hidden size={ICON_MD} />
      </Button>
    </Tip>
  )
}

/**
 * The cast holds because the type of the id is made from this very table, so find has a match for
 * each of its values.
 */
function toolOf(id: ToolbarToolId): Tool {
  return TOOLS.find(tool => tool.id === id) as Tool
}
