import { CircleDot, type LucideProps } from 'lucide-react'
import { isValidIconName } from '../../../shared/projects/icon-catalog'
import { CATALOG_ICONS } from './catalog-icons'

export type DynamicIconProps = Omit<LucideProps, 'name'> & { name?: string | null | undefined }

// An icon by the name that a column, a priority or a setting has stored.
export function DynamicIcon({ name, size = 16, ...props }: DynamicIconProps) {
  const Icon = (isValidIconName(name) && CATALOG_ICONS[name]) || CircleDot
  return (
    <Icon size={size} {...props}>
      {name?.startsWith('Signal') && <path d={SIGNAL_BARS} opacity={0.3} />}
    </Icon>
  )
}

// A weak signal is only known for one beside the bars that it lacks.
const SIGNAL_BARS = 'M2 20h.01M7 20v-4M12 20v-8M17 20V8M22 4v16'
