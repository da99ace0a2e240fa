import { ESC_OWNER_ATTR, isFocusLeaving, useT } from '../../../ui'
import { focusActivePage } from '../../save/pane-registry'
import { useTitleField } from '../use-title-field'

interface TabTitleInputProps {
  itemId: string
  placeholder: string
  onEnd(): void
}

export function TabTitleInput({ itemId, placeholder, onEnd }: TabTitleInputProps) {
  const t = useT()
  const title = useTitleField(itemId, focusActivePage)
  return (
    <input
      {...title}
      ref={selectAll}
      {...{ [ESC_OWNER_ATTR]: '' }}
      className="tab-input"
      aria-label={t('tabBar.renameTabAria')}
      placeholder={placeholder}
      onBlur={event => {
        title.onBlur(event)
        if (isFocusLeaving(event)) onEnd()
      }}
    />
  )
}

function selectAll(input: HTMLInputElement | null): void {
  input?.focus()
  input?.select()
}
