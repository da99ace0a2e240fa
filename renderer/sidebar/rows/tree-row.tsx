import {
  type ComponentProps,
  createContext,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useContext,
  useEffect,
  useRef,
} from 'react'
import { isFocusByKey, OWN_KEYS_ATTR, PART_START_ATTR } from '../../ui'
import { cancelRename, isRenaming, startRename, useSidebarStore } from '../sidebar-store'
import type { SidebarRenameTarget } from '../sidebar-types'
import { isLeftToPage, leadThroughTree } from '../tree/tree-keys'
import { commitRename } from './row-commands'

// The tree as keys and screen readers know it: rows of the role "treeitem" on levels, those
// below a row in a group after it. What else stands between them has no role of its own.

const TreeLevel = createContext(1)

export function Tree({ label, children }: { label: string; children: ReactNode }) {
  const tree = useRef<HTMLDivElement>(null)
  useEffect(() => (tree.current ? leadThroughTree(tree.current) : undefined), [])
  return (
    // Each project may have a chosen folder.
    <div
      ref={tree}
      {...{ [PART_START_ATTR]: '' }}
      role="tree"
      aria-label={label}
      aria-multiselectable
    >
      {children}
    </div>
  )
}

export function TreeGroup({ className, children }: { className: string; children: ReactNode }) {
  const level = useContext(TreeLevel)
  return (
    <TreeLevel value={level + 1}>
      {/* biome-ignore lint/a11y/useSemanticElements: no fields of a form */}
      <div role="group" className={className}>
        {children}
      </div>
    </TreeLevel>
  )
}

// Any row that the keys stop at. One of them can be reached by Tab: the tree sees to that.
export function useTreeItem() {
  return { role: 'treeitem', 'aria-level': useContext(TreeLevel), tabIndex: -1 } as const
}

// A row that holds buttons, and so can't be one.
export function TreeRow(props: ComponentProps<'div'>) {
  return <div role="treeitem" tabIndex={-1} {...props} />
}

export interface TreeRowOptions {
  fold?: { isExpanded: boolean; toggle(): void } | undefined
  // What else the row does by keys.
  keys?: Readonly<Record<string, () => void>>
}

// A row with a name that can be changed where it stands.
export function useTreeRow(target: SidebarRenameTarget, { fold, keys }: TreeRowOptions) {
  const item = useTreeItem()
  const renamed = useSidebarStore(({ renameTarget }) =>
    isRenaming(renameTarget, target) ? renameTarget : null,
  )
  const rename = () => startRename(target)

  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    const { key, defaultPrevented, ctrlKey, metaKey, altKey } = event
    const isOwn = event.target === event.currentTarget && !defaultPrevented
    if (!isOwn || ctrlKey || metaKey || altKey) return
    const isAsked = key === 'F2' || key === 'Delete'
    // A press has opened it already: the blank is the first letter for its page.
    const isLetter = key === ' ' && !isFocusByKey
    if (!isAsked && (isLetter || isLeftToPage(event.currentTarget))) return
    const foldKey = fold?.isExpanded ? 'ArrowLeft' : 'ArrowRight'
    const act = key === 'F2' ? rename : key === foldKey ? fold?.toggle : keys?.[key]
    if (!act) return
    event.preventDefault()
    act()
  }

  return {
    isRenamed: renamed !== null,
    rowProps: {
      ...item,
      [OWN_KEYS_ATTR]: '',
      'aria-expanded': fold?.isExpanded,
      onKeyDown,
      onDoubleClick(event: MouseEvent) {
        event.preventDefault()
        rename()
      },
    },
    nameProps: {
      editing: renamed !== null,
      editingOf: renamed,
      onStartEdit: rename,
      onCommit: (name: string, formerName: string) =>
        renamed && commitRename(renamed, name, formerName),
      onCancel: cancelRename,
    },
  }
}
