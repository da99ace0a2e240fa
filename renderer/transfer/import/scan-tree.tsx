import {
  ChevronDown,
  ChevronRight,
  CircleX,
  FileCode,
  FileText,
  Folder,
  Image,
  Network,
} from 'lucide-react'
import { useState } from 'react'
import type { ScanNode } from '../../../shared/channels/import'
import { cn, ICON_SM, LIST_RENDER_CAP, ShowMoreRow, Tip, useListRenderCap, useT } from '../../ui'

const INDENT_PX = 16

// One level of what was found in a source.
export function ScanTree({ nodes, depth }: { nodes: readonly ScanNode[]; depth: number }) {
  const { visible, hiddenCount, nextChunk, showMore } = useListRenderCap(nodes, LIST_RENDER_CAP, '')
  return (
    <ul>
      {visible.map(node => (
        <ScanTreeNode key={node.relPath} node={node} depth={depth} />
      ))}
      {hiddenCount > 0 && (
        <li style={{ paddingLeft: indent(depth) }}>
          <ShowMoreRow count={nextChunk} onClick={showMore} />
        </li>
      )}
    </ul>
  )
}

function ScanTreeNode({ node, depth }: { node: ScanNode; depth: number }) {
  return (
    <li>
      {node.kind === 'folder' ? (
        <FolderRow node={node} depth={depth} />
      ) : (
        <FileRow node={node} depth={depth} />
      )}
    </li>
  )
}

const ROW_CLASS = 'flex h-6 w-full min-w-0 items-center gap-1.5 pr-2 text-left text-chrome-sm'

function FolderRow({ node, depth }: { node: ScanNode; depth: number }) {
  const [isExpanded, setIsExpanded] = useState(depth === 0)
  const Chevron = isExpanded ? ChevronDown : ChevronRight
  return (
    <>
      <Tip content={node.relPath}>
        <button
          type="button"
          aria-expanded={isExpanded}
          className={cn(ROW_CLASS, 'rounded-sm hover:bg-hover')}
          style={{ paddingLeft: indent(depth) }}
          onClick={() => setIsExpanded(!isExpanded)}
        >
          <Chevron aria-hidden size={ICON_SM} className="shrink-0 text-subtle" />
          <Folder aria-hidden size={ICON_SM} className="shrink-0 text-muted" />
          <span className="truncate">{node.name}</span>
        </button>
      </Tip>
      {isExpanded && node.children && <ScanTree nodes={node.children} depth={depth + 1} />}
    </>
  )
}

const icons = { page: FileText, text: FileCode, diagram: Network, asset: Image, skip: CircleX }

function FileRow({ node, depth }: { node: ScanNode; depth: number }) {
  const t = useT()
  const { alreadyImported, kind, name, reason, relPath } = node
  const hint = alreadyImported ? t('import.alreadyImported') : reason
  const Icon = kind === 'folder' ? CircleX : icons[kind]
  const isSubdued = kind === 'skip' || alreadyImported
  return (
    <Tip content={hint ? `${relPath} — ${hint}` : relPath}>
      <div
        className={cn(ROW_CLASS, isSubdued && 'text-subtle')}
        style={{ paddingLeft: indent(depth) }}
      >
        <span className="shrink-0" style={{ width: ICON_SM }} />
        <Icon aria-hidden size={ICON_SM} className={cn('shrink-0', !isSubdued && 'text-muted')} />
        <span className="truncate">{hint ? `${name} (${hint})` : name}</span>
      </div>
    </Tip>
  )
}

function indent(depth: number): number {
  return depth * INDENT_PX + 4
}
