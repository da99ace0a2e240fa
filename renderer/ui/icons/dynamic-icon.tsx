import { CircleDot, type LucideProps } from 'lucide-react'
import { isValidIconName } from '../../../shared/projects/icon-catalog'
import { CATALOG_ICONS } from './catalog-icons'

export type DynamicIconProps = Omit<LucideProps, 'name'> & { name?: string | null | undefined }

// An icon by the name that a column, a priority or a setting has stored.
export function DynamicIcon({ name, size = 16, ...props }: DynamicIconProps) {
  const Icon = (isValidIconName(name) && CATALOG_ICONS[name]) || CircleDot
  return <Icon size={size} {...props} />
}
