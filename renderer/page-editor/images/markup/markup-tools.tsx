/*
 * Shows the buttons for tool, colour and width that fit the mode. It keeps no state: what is
 * pressed follows from the props, and each choice goes back through a callback. Colours are
 * offered only for drawing.
 */
import { Button, CustomColorSwatch, useT } from '../../../ui'
import type { MarkTool } from './marks'
import type { MarkupMode } from './markup-stage'

const DRAW_TOOLS: readonly MarkTool[] = ['brush', 'line', 'arrow', 'rect', 'ellipse', 'text']
/**
 * The dialog reads this too: on a switch to redact, a tool that isn't listed gives way to the
 * rectangle.
 */
export const REDACT_TOOLS: readonly MarkTool[] = ['rect', 'brush']
/**
 * Compared as strings with the current colour, so the case matters: '#DC2626' would count as a
 * custom one.
 */
const COLORS = ['#000000', '#dc2626', '#16a34a', '#2563eb', '#eab308', '#ffffff']
const WIDTHS = [4, 10, 20]
/**
 * The dots of the buttons stop at 18 pixels, so 28 and 44 look alike and only their labels tell
 * them apart.
 */
const TEXT_SIZES = [16, 28, 44]

/**
 * Each tool in the lists above needs an entry, as its button looks its label up here.
 */
const TOOL_LABELS = {
  brush: 'imageMarkup.toolBrush',
  line: 'imageMarkup.toolLine',
  arrow: 'imageMarkup.toolArrow',
  rect: 'imageMarkup.toolRect',
  ellipse: 'imageMarkup.toolEllipse',
  text: 'imageMarkup.toolText',
} as const

interface MarkupToolsProps {
  mode: MarkupMode
  tool: MarkTool
  /**
   * With the text tool, the width is the font size and is matched against the text sizes.
   */
  look: { color: string; width: number }
  onTool(tool: MarkTool): void
  onColor(color: string): void
  onWidth(width: number): void
}

export function MarkupTools({ mode, tool, look, onTool, onColor, onWidth }: MarkupToolsProps) {
  const t = useT()
  // Decides which sizes are offered and how they are announced.
  const isText = tool === 'text'
  // What is being written keeps the keyboard.
  const keepFocus = (event: { preventDefault(): void }) => event.preventDefault()
  return (
    <div className="image-markup-tools">
      {(mode === 'redact' ? REDACT_TOOLS : DRAW_TOOLS).map(each => (
        <Button
          key={each}
          size="sm"
          data-testid={`image-markup-tool-${each}`}
          aria-pressed={each === tool}
          onClick={() => onTool(each)}
        >
          {t(TOOL_LABELS[each])}
        </Button>
      ))}
      <span className="image-markup-sep" aria-hidden />
      {mode === 'draw' && (
        <>
          {COLORS.map(color => (
            <button
              key={color}
              type="button"
              className="image-markup-color"
              aria-label={t('imageMarkup.colorAria', { color })}
              aria-pressed={color === look.color}
              style={{ backgroundColor: color }}
              onMouseDown={keepFocus}
              onClick={() => onColor(color)}
            />
          ))}
          <CustomColorSwatch
            value={look.color}
            onChange={onColor}
            active={!COLORS.includes(look.color)}
            round
          />
          <span className="image-markup-sep" aria-hidden />
        </>
      )}
      {(isText ? TEXT_SIZES : WIDTHS).map(width => (
        <Button
          key={width}
          size="sm"
          aria-label={t(isText ? 'imageMarkup.sizeAria' : 'imageMarkup.widthAria', {
            value: String(width),
          })}
          aria-pressed={width === look.width}
          onMouseDown={keepFocus}
          onClick={() => onWidth(width)}
        >
          <span
            className="image-markup-dot"
            style={{ width: Math.min(width, 18), height: Math.min(width, 18) }}
          />
        </Button>
      ))}
    </div>
  )
}
