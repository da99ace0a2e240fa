/*
 * Offers the diagram templates in two places, a toolbar popover and the empty state of a diagram
 * page. Both draw the same rows, which build the source in the user's locale and hand it to
 * onPick; putting it into the text is left to the caller.
 */
import { Workflow } from 'lucide-react'
import { useState } from 'react'
import { MERMAID_TEMPLATE_CATALOG, templateSource } from '../../../shared/code/mermaid-templates'
import {
  Button,
  cn,
  ICON_MD,
  MENU_ITEM_CLASS,
  Popover,
  SectionLabel,
  useLocaleTag,
  useT,
} from '../../ui'

/**
 * Gets the finished source along with the id, so the receiver need not know the catalog or the
 * locale.
 */
export type OnPickTemplate = (id: string, source: string) => void

export function MermaidTemplateMenu({ onPick }: { onPick: OnPickTemplate }) {
  const t = useT()
  const [isOpen, setOpen] = useState(false)
  const label = t('codeToolbar.diagramTemplates')
  return (
    <Popover
      open={isOpen}
      onOpenChange={setOpen}
      align="right"
      label={label}
      trigger={
        <Button size="sm" className={cn(isOpen && 'bg-selected text-accent')}>
          <Workflow aria-hidden size={ICON_MD} />
        </Button>
      }
    >
      <SectionLabel density="menu" aria-hidden className="px-2">
        {label}
      </SectionLabel>
      <TemplateRows
        onPick={(id, source) => {
          // The popover is controlled, so a pick has to close it here; the empty state passes
          // onPick on unchanged.
          onPick(id, source)
          setOpen(false)
        }}
      />
    </Popover>
  )
}

// In place of a diagram that has no text yet.
export function MermaidTemplateEmptyState({ onPick }: { onPick: OnPickTemplate }) {
  const t = useT()
  return (
    <div className="@container flex h-full flex-col items-center justify-center gap-1 p-6 text-center">
      <p className="font-medium text-chrome-md text-fg">{t('mermaidPage.emptyTitle')}</p>
      <p className="text-chrome-sm text-muted">{t('mermaidPage.emptyHint')}</p>
      <div className="mt-3 grid w-full max-w-md grid-cols-2 gap-1 @md:grid-cols-3">
        <TemplateRows onPick={onPick} />
      </div>
    </div>
  )
}

function TemplateRows({ onPick }: { onPick: OnPickTemplate }) {
  const locale = useLocaleTag()
  // Rows keep the order of the catalog, and a source is built only when its row is clicked.
  return MERMAID_TEMPLATE_CATALOG.map(template => (
    <button
      key={template.id}
      type="button"
      className={MENU_ITEM_CLASS}
      onClick={() => onPick(template.id, templateSource(template, locale))}
    >
      {template.label}
    </button>
  ))
}
