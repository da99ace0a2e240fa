import { Pipette } from 'lucide-react'
import { type CSSProperties, type MouseEvent, useEffect, useEffectEvent, useRef } from 'react'
import { cn } from './cn'
import { Tip } from './overlays/tip'
import { useT } from './texts/translate'

interface CustomColorSwatchProps {
  value: string
  onChange(color: string): void
  // Takes the final colour instead of `onChange`: only that one is worth storing.
  onCommit?(color: string): void
  active?: boolean
  round?: boolean
  sizeClass?: string
  title?: string
  onMouseDown?(event: MouseEvent): void
}

// The way to any colour: the system's chooser opens over it.
export function CustomColorSwatch({
  value,
  onChange,
  onCommit = onChange,
  active = false,
  round = false,
  sizeClass = 'size-5',
  title,
  onMouseDown,
}: CustomColorSwatchProps) {
  const t = useT()
  const name = title ?? t('common.customColor')
  const input = useRef<HTMLInputElement>(null)
  const report = useEffectEvent((event: Event) => {
    const color = input.current?.value.toLowerCase()
    if (color) (event.type === 'change' ? onCommit : onChange)(color)
  })

  // React's own `onChange` hears only "input", which comes while the user still chooses.
  useEffect(() => {
    const element = input.current
    if (!element) return
    const listen = (event: Event) => report(event)
    element.addEventListener('input', listen)
    element.addEventListener('change', listen)
    return () => {
      element.removeEventListener('input', listen)
      element.removeEventListener('change', listen)
    }
  }, [])

  // Set by hand: a controlled field would jump back while the chooser is open.
  useEffect(() => {
    if (input.current) input.current.value = value
  }, [value])

  return (
    <Tip content={name}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the field inside takes all input */}
      <span
        className={cn(
          'relative grid place-items-center text-white has-focus-visible:outline-2',
          'has-focus-visible:outline-accent has-focus-visible:outline-offset-2',
          round ? 'rounded-full' : 'rounded-sm',
          sizeClass,
          SWATCH_CLASS,
          active && CHOSEN_CLASS,
        )}
        style={RAINBOW}
        onMouseDown={onMouseDown}
      >
        <Pipette aria-hidden size={12} className="drop-shadow-[0_0_1px_rgb(0_0_0/0.9)]" />
        <input
          ref={input}
          type="color"
          aria-label={name}
          defaultValue={value}
          className="absolute inset-0 size-full cursor-pointer opacity-0"
        />
      </span>
    </Tip>
  )
}

const RAINBOW: CSSProperties = {
  backgroundImage: 'conic-gradient(from 90deg, #f00, #ff0, #0f0, #0ff, #00f, #f0f, #f00)',
}
const SWATCH_CLASS = 'shrink-0 transition-transform'
const CHOSEN_CLASS = 'scale-105 border-2 border-white ring-2 ring-accent'
