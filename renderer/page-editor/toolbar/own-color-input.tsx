import { useRef } from 'react'

interface OwnColorInputProps {
  value: string
  label: string
  // Every colour that one passes in the system's window. Those of one choice share a gesture, and
  // are undone in one.
  onPick(color: string, gesture: string): void
}

let gestures = 0

// Lies unseen over a swatch.
export function OwnColorInput({ value, label, onPick }: OwnColorInputProps) {
  const gesture = useRef('')
  return (
    <input
      type="color"
      value={value}
      aria-label={label}
      className="absolute inset-0 size-full cursor-pointer opacity-0"
      onClick={() => {
        gestures += 1
        gesture.current = `color-${gestures}`
      }}
      onChange={event => onPick(event.target.value, gesture.current)}
    />
  )
}
