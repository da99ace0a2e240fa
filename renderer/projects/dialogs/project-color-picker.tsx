/*
 * Draws a round swatch for each preset colour and one more for a colour of one's own. It keeps no
 * state: a click goes to `onChange`, and the mark moves once the caller passes the new `value`.
 */
import { PROJECT_COLORS } from '../../../shared/projects/colors'
import { CustomColorSwatch, cn, Tip, useT } from '../../ui'

export interface ProjectColorPickerProps {
  // "#" and six hexadecimal digits.
  value: string
  // Also called for each colour passed over in the system's chooser.
  onChange(color: string): void
  /**
   * Smaller swatches, set closer together.
   */
  compact?: boolean
}

export function ProjectColorPicker({ value, onChange, compact = false }: ProjectColorPickerProps) {
  const t = useT()
  const sizeClass = compact ? 'size-6' : 'size-7'
  // With a colour that isn't among the presets, the custom swatch bears the mark.
  const isPreset = PROJECT_COLORS.some(color => color === value.toLowerCase())
  return (
    <div className={cn('flex flex-wrap', compact ? 'gap-1.5' : 'gap-2')}>
      {PROJECT_COLORS.map(color => (
        <Tip key={color} content={color}>
          <button
            type="button"
            aria-label={t('projectColorPicker.colorAria', { color })}
            aria-pressed={color === value}
            className={cn('rounded-full', sizeClass, SWATCH_CLASS, color === value && CHOSEN_CLASS)}
            style={{ backgroundColor: color }}
            onClick={() => onChange(color)}
          />
        </Tip>
      ))}
      <CustomColorSwatch
        value={value}
        onChange={onChange}
        active={!isPreset}
        round
        sizeClass={sizeClass}
        title={t('docActions.customCanvasBackground')}
      />
    </div>
  )
}

/**
 * Standing below the component is fine: both constants are read when it is drawn, after the module
 * has run.
 */
const SWATCH_CLASS = 'shrink-0 transition-transform'
const CHOSEN_CLASS = 'scale-105 border-2 border-white ring-2 ring-accent'
