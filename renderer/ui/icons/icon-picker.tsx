import { CircleSlash } from 'lucide-react'
import { useState } from 'react'
import { formatIconLabel, type IconGroup, searchIcons } from '../../../shared/projects/icon-catalog'
import { cn } from '../cn'
import { Button, Input, SectionLabel } from '../controls'
import { PANEL_AUTOFOCUS_ATTR } from '../focus'
import { DOM_TIP_ATTR } from '../overlays/dom-tips'
import { Popover } from '../overlays/popover'
import { MENU_ITEM_CLASS, MENU_SELECTED_CLASS } from '../recipes'
import { useT } from '../texts/translate'
import { DynamicIcon } from './dynamic-icon'

export interface IconPickerProps {
  value: string | undefined
  // Undefined: no icon.
  onChange(name: string | undefined): void
  label?: string
  allowClear?: boolean
  // Tints the icons.
  color?: string
  size?: 'md' | 'sm'
}

export function IconPicker({
  value,
  onChange,
  label,
  allowClear = true,
  color,
  size = 'md',
}: IconPickerProps) {
  const t = useT()
  // Found again when the panel is opened once more.
  const [query, setQuery] = useState('')
  const name = label ?? t('iconPicker.label')
  const groups = searchIcons(query)
  const glyphSize = size === 'sm' ? 16 : 18
  return (
    <Popover
      label={name}
      tip={name}
      contentClassName="w-[280px] overflow-hidden p-2"
      trigger={
        <Button
          variant="outline"
          aria-label={name}
          className={size === 'sm' ? 'size-8' : 'min-h-9 min-w-9'}
        >
          {value ? (
            <DynamicIcon aria-hidden name={value} size={glyphSize} color={color} />
          ) : (
            <CircleSlash aria-hidden size={glyphSize} className="text-subtle" />
          )}
        </Button>
      }
    >
      <Input
        type="search"
        inputSize="sm"
        autoComplete="off"
        spellCheck={false}
        {...{ [PANEL_AUTOFOCUS_ATTR]: '' }}
        placeholder={t('iconPicker.searchPlaceholder')}
        aria-label={t('iconPicker.searchPlaceholder')}
        value={query}
        onChange={event => setQuery(event.target.value)}
      />
      <div className="list-fade -mx-1 mt-2 max-h-64 overflow-y-auto px-1">
        {allowClear && query.trim() === '' && (
          <button
            type="button"
            aria-pressed={!value}
            className={cn(MENU_ITEM_CLASS, !value && MENU_SELECTED_CLASS)}
            onClick={() => onChange(undefined)}
          >
            <CircleSlash aria-hidden size={16} />
            {t('iconPicker.noIcon')}
          </button>
        )}
        {groups.length === 0 && (
          <p className="px-2 py-1.5 text-chrome-xs text-subtle">{t('iconPicker.nothingFound')}</p>
        )}
        {groups.map(group => (
          <IconGroupSection
            key={group.id}
            group={group}
            selected={value}
            color={color}
            onSelect={onChange}
          />
        ))}
      </div>
    </Popover>
  )
}

function IconGroupSection(props: {
  group: IconGroup
  selected: string | undefined
  color?: string | undefined
  onSelect(name: string): void
}) {
  const t = useT()
  const { group, selected, color, onSelect } = props
  return (
    <section>
      <SectionLabel density="menu" className="px-2">
        {t(group.label)}
      </SectionLabel>
      <div className="grid grid-cols-6">
        {group.icons.map(name => (
          <button
            key={name}
            type="button"
            aria-label={formatIconLabel(name)}
            aria-pressed={name === selected}
            // Hundreds of tooltips of their own would hold up the opening.
            {...{ [DOM_TIP_ATTR]: formatIconLabel(name) }}
            className={cn(
              'grid h-8 place-items-center rounded-sm text-muted hover:bg-hover hover:text-fg',
              name === selected && 'bg-selected text-accent ring-1 ring-accent ring-inset',
            )}
            onClick={() => onSelect(name)}
          >
            <DynamicIcon aria-hidden name={name} color={color} />
          </button>
        ))}
      </div>
    </section>
  )
}
