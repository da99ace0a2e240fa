/*
 * Draws the switch between source, split and preview for a code page. The current mode comes in as
 * a prop while a press writes to the shared preview store, so the switch moves once the parent
 * passes the new mode back in. The kind of page picks the wording, and a diagram over the cap
 * leaves source as the one choice that can be pressed.
 */
import { Code, Columns2, Eye, type LucideIcon } from 'lucide-react'
import { MERMAID_RENDER_MAX_CHARS } from '../../../shared/limits'
import { ICON_SM, SegmentedControl, useT } from '../../ui'
import type { CodePreviewKind } from '../editor/capabilities'
import { type CodePreviewMode, useCodePreviewStore } from './preview-mode'

const ICONS: Record<CodePreviewMode, LucideIcon> = { source: Code, split: Columns2, preview: Eye }

/**
 * In each pair the label key comes first and the tip key second, the order in which the items
 * below take them apart.
 */
const SOURCE = ['codeToolbar.previewSource', 'codeToolbar.previewSourceTip'] as const
const SPLIT = ['codeToolbar.previewSplit', 'codeToolbar.previewSplitTip'] as const
const MARKUP = ['codeToolbar.previewPreview', 'codeToolbar.previewPreviewTip'] as const
const DIAGRAM = ['codeToolbar.previewDiagram', 'codeToolbar.previewDiagramTip'] as const

export interface PreviewModeSegmentProps {
  kind: CodePreviewKind
  mode: CodePreviewMode
  // The diagram is too long to be drawn.
  overCap: boolean
}

// Whether a page shows its source, what comes out of it, or both.
export function PreviewModeSegment({ kind, mode, overCap }: PreviewModeSegmentProps) {
  const t = useT()
  const setMode = useCodePreviewStore(state => state.setMode)
  const isDiagram = kind === 'diagram'
  const texts = { source: SOURCE, split: SPLIT, preview: isDiagram ? DIAGRAM : MARKUP }
  // For a disabled choice this takes the place of both the tip and the accessible name, so a
  // screen reader hears the reason as well.
  const tooLong = t('codeToolbar.diagramOverCap', {
    limit: russianNumber(MERMAID_RENDER_MAX_CHARS),
  })
  return (
    <SegmentedControl
      value={mode}
      onChange={setMode}
      ariaLabel={t(isDiagram ? 'codeToolbar.diagramView' : 'codeToolbar.markupView')}
      items={(['source', 'split', 'preview'] as const).map(id => {
        const [label, tip] = texts[id]
        // Source stays open over the cap, so there is a mode left to go back to.
        const disabled = overCap && id !== 'source'
        const Icon = ICONS[id]
        return {
          id,
          disabled,
          icon: <Icon aria-hidden size={ICON_SM} />,
          label: <span className="@max-[60rem]:hidden">{t(label)}</span>,
          ariaLabel: disabled ? tooLong : t(label),
          tip: disabled ? tooLong : t(tip),
        }
      })}
    />
  )
}

// Limits are written so in both languages.
export function russianNumber(value: number): string {
  // Groups the digits with a no-break space: 50000 comes out as 50 000, not as 50,000.
  return value.toLocaleString('ru-RU')
}
