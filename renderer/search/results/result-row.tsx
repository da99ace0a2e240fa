import type { LucideIcon } from 'lucide-react'
import type { PointerEvent } from 'react'
import type { SearchHit } from '../../../shared/channels/search'
import { ICONS, PAGE_ICON, TYPE_ICONS } from '../../items'
import { CutText, DOM_TIP_DELAY_ATTR, ICON_SM } from '../../ui'
import { HighlightedSnippet } from '../snippets'

interface ResultRowProps {
  hit: SearchHit
  isActive: boolean
  onPointerMove(event: PointerEvent): void
  onChoose(beside: boolean): void
}

export function ResultRow({ hit, isActive, onPointerMove, onChoose }: ResultRowProps) {
  const { kind, id, title, project_name: projectName, excerpt } = hit
  const Icon = iconOf(hit)
  return (
    <div className="pb-0.5 pl-2">
      <button
        type="button"
        role="option"
        tabIndex={-1}
        aria-selected={isActive}
        data-open-item={kind === 'item' ? id : undefined}
        className="search-result"
        onPointerMove={onPointerMove}
        onClick={event => onChoose(event.ctrlKey || event.metaKey)}
      >
        <Icon aria-hidden size={ICON_SM} />
        <CutText className="text-chrome-sm text-fg" {...{ [DOM_TIP_DELAY_ATTR]: TIP_DELAY_MS }}>
          {title}
        </CutText>
        {projectName && <span className="max-w-28 truncate text-subtle">{projectName}</span>}
        {excerpt && (
          <span className="col-start-2 col-end-[-1] line-clamp-2 wrap-anywhere">
            <HighlightedSnippet text={excerpt} />
          </span>
        )}
      </button>
    </div>
  )
}

// Results come under a pointer that rests.
const TIP_DELAY_MS = 1000

const SIGNS: Readonly<Record<string, LucideIcon | undefined>> = TYPE_ICONS

function iconOf({ kind, type }: SearchHit): LucideIcon {
  return kind === 'project' ? ICONS.folder : (SIGNS[type] ?? PAGE_ICON)
}
