/*
 * Draws the notes and diagrams of one folder, or of the project's root, as a drop zone with one
 * row each. EntryList caps and staggers the rows and works out what each row needs from the list:
 * its index, its zone and its highlight. EntryRow, which is memoised, joins the tree row's keys
 * and renaming, the drag source, the context menu and the opening of the item. The icon name found
 * by entryIcon is used for the drag preview, the sign in the row and the spoken description.
 */
import { Lock, LockOpen } from 'lucide-react'
import { type MouseEvent, memo, type PointerEvent, useDeferredValue } from 'react'
import type { ProjectItemFolder } from '../../../shared/records'
import { type DropZoneId, useDraggable } from '../../dnd'
import { ICONS, openItemSidebarAttrs } from '../../items'
import type { SidebarEntry } from '../../projects'
import { offerDragOut } from '../../transfer'
import {
  DOM_TIP_ATTR,
  ICON_SM,
  InlineRename,
  LIST_RENDER_CAP,
  ShowMoreRow,
  useListRenderCap,
  useT,
} from '../../ui'
import {
  openEntry,
  openItemInBackgroundTab,
  useEditorStore,
  useItemLockStore,
} from '../../workspace'
import { SidebarDropZoneList, useDragSourceRowDimming } from '../drag/drop-zones'
import { useSidebarLocation } from '../sidebar-context'
import { entryListDroppableId } from '../sidebar-ids'
import { openContextMenu } from '../sidebar-store'
import { isDiagramSidebarEntry } from '../tree/tree-model'
import { treeHandlers } from '../tree-handlers'
import { tellFailure } from './row-commands'
import { DRAG_ROW_OWNER, SIDEBAR_DIAGRAM_ROW_ATTR } from './row-marks'
import { middleClickProps, PRIMARY_BUTTON } from './row-parts'
import { useTreeItem, useTreeRow } from './tree-row'

export interface EntryListProps {
  projectId: string
  // Null: the project's root.
  folderId: string | null
  // In their order.
  entries: readonly SidebarEntry[]
  itemFolders: readonly ProjectItemFolder[]
}

// The pages and diagrams of one place. An empty list still takes a drop.
export function EntryList({ projectId, folderId, entries, itemFolders }: EntryListProps) {
  const zoneId = entryListDroppableId(projectId, folderId)
  const { itemId } = useSidebarLocation()
  const isBehind = useEditorStore(state => state.editorMinimized)
  const { visible, nextChunk, showMore } = useListRenderCap(entries, LIST_RENDER_CAP, zoneId)
  const more = useTreeItem()
  // The first rows of a long list come at once, the others when there is time for them.
  const isWhole = useDeferredValue(true, false)
  // The row that shows more takes up a place of its own, so it counts as one.
  const rowCount = visible.length + (nextChunk > 0 ? 1 : 0)
  // No gap follows the last row: 3 rows give 3 * 28 - 4 = 80. While only the first rows are drawn
  // this is also the minimum height, so what lies below doesn't jump when the others come.
  const heightPx = rowCount * ROW_PITCH_PX - ROW_GAP_PX
  // An empty root list is kept taller than other lists, which leaves more room to drop on.
  const emptyHeight = folderId === null && entries.length === 0 ? 'min-h-6' : 'min-h-1.5'

  return (
    <SidebarDropZoneList
      zoneId={zoneId}
      className={`sidebar-entries flex flex-col gap-1 ${emptyHeight}`}
      style={{
        containIntrinsicHeight: `auto ${heightPx}px`,
        ...(!isWhole && rowCount > 0 && { minHeight: heightPx }),
      }}
    >
      {(isWhole ? visible : visible.slice(0, FIRST_ROWS)).map((entry, index) => (
        <EntryRow
          key={entry.id}
          entry={entry}
          zoneId={zoneId}
          index={index}
          projectId={projectId}
          itemFolders={itemFolders}
          highlight={sidebarEntryHighlight(entry.id, itemId, isBehind)}
        />
      ))}
      {nextChunk > 0 && (
        <li role="none" className="pl-[18px]">
          <ShowMoreRow {...more} count={nextChunk} onClick={showMore} />
        </li>
      )}
    </SidebarDropZoneList>
  )
}

/**
 * With 25 visible rows and no more to show, the first render draws 10 but holds the height of all:
 * 25 * 28 - 4 = 696.
 */
const FIRST_ROWS = 10
/**
 * Must agree with the gap-1 class of the list, which is 4 pixels at Tailwind's default scale.
 * Otherwise the reserved height differs from the real one.
 */
const ROW_GAP_PX = 4
const ROW_PITCH_PX = 24 + ROW_GAP_PX

/**
 * Goes onto the row as data-highlight. Either of the two texts also sets aria-current on the
 * button.
 */
type Highlight = 'shown' | 'behind' | undefined

/**
 * Gives a plain text or undefined, not an object, so that memo can skip the rows whose highlight
 * stays the same when another item becomes the current one.
 */
function sidebarEntryHighlight(
  itemId: string,
  highlightedItemId: string | null,
  editorMinimized: boolean,
): Highlight {
  if (itemId !== highlightedItemId) return undefined
  return editorMinimized ? 'behind' : 'shown'
}

interface EntryRowProps {
  entry: SidebarEntry
  // Of its list.
  zoneId: DropZoneId
  /**
   * The place among the visible rows. The slice of first rows starts at 0, so a row keeps its
   * index when the others arrive.
   */
  index: number
  projectId: string
  itemFolders: readonly ProjectItemFolder[]
  highlight: Highlight
}

/**
 * Drawn again only when a prop changes by reference or when a store or hook it reads does. The
 * entry and itemFolders must therefore keep their identity as long as nothing in them changed.
 */
const EntryRow = memo(function EntryRow(props: EntryRowProps) {
  const { entry, zoneId, index, projectId, itemFolders, highlight } = props
  const { id, title, entryType } = entry
  const isDiagram = isDiagramSidebarEntry(entry)
  const isUnlocked = useItemLockStore(state => state.unlockedIds.has(id))
  const t = useT()
  // A diagram goes by the kind 'note' here and in the context menu too. Only the drag kind below
  // sets it apart.
  const { isRenamed, rowProps, nameProps } = useTreeRow(
    { kind: 'note', id },
    {
      keys: {
        Delete: () => treeHandlers.requestItemDelete(id),
        // Unlike a click, Enter asks for the keyboard to move into the opened item, and it opens a
        // diagram in fullscreen. A click may ask for the item to open beside instead.
        Enter: () => openEntry(entry, projectId, { fullscreen: isDiagram, takesKeyboard: true }),
      },
    },
  )
  const icon = entryIcon(entry)
  const kind = isDiagram ? 'diagram-root' : 'note'
  // Switched off during renaming, so that pressing and moving the pointer in the text field
  // selects text and does not drag the row.
  const { draggableProps, dragHandleProps } = useDraggable({
    kind,
    id,
    zoneId,
    index,
    disabled: isRenamed,
    label: title,
    rowPreview: { icon },
  })
  const dimming = useDragSourceRowDimming(kind, id)

  function onContextMenu(event: MouseEvent) {
    // A folder id that is not among the project's folders is handed over as null, the same value
    // as for an entry in the root. The menu thus never gets a current folder that its own list
    // lacks.
    const target = {
      kind: 'note' as const,
      entryType,
      itemFolders,
      currentItemFolderId: itemFolders.some(folder => folder.id === entry.sidebar_folder_id)
        ? entry.sidebar_folder_id
        : null,
      locked: Boolean(entry.locked),
      isUnlocked,
    }
    openContextMenu(event, isDiagram ? { ...target, canMoveToFolder: true } : target, id, {
      projectId,
    })
  }

  // Ctrl with the primary button on a note offers it for dragging out of the window, and the drag
  // engine doesn't see that press. All other presses go on to the drag handle, among them those on
  // diagrams. On the li this handler stands after draggableProps, so it is the one that counts.
  function onPointerDown(event: PointerEvent<HTMLElement>) {
    if (event.button === PRIMARY_BUTTON && event.ctrlKey && !isDiagram && !isRenamed) {
      offerDragOut(event.currentTarget, { kind: 'item', itemId: id })
    } else dragHandleProps.onPointerDown(event)
  }

  const sign = t(SIGN_TEXTS[icon])
  const LockIcon = isUnlocked ? LockOpen : Lock
  // Falsy for a page that has no lock and for diagrams; then neither the icon nor its words
  // appear. Where entry.locked is set, isUnlocked chooses between the open and the closed lock.
  const lockSign =
    entry.locked &&
    !isDiagram &&
    t(isUnlocked ? 'projectTree.pageUnlocked' : 'projectTree.pageLocked')
  // A document is the plain case, so its sign is left out of the description. With no lock either,
  // the joined text is empty and becomes undefined, which drops the attribute.
  const row = {
    ...rowProps,
    className: 'sidebar-row',
    'data-highlight': highlight,
    // The title alone, so that the ear finds its row quickly; what the signs say comes after.
    'aria-label': title,
    'aria-description':
      [icon !== 'note-doc' && sign, lockSign].filter(Boolean).join(', ') || undefined,
  }
  const content = (
    <>
      <EntrySign icon={icon} label={sign} />
      <InlineRename value={title} {...nameProps} />
      {lockSign && (
        <span role="img" aria-label={lockSign} className="ml-1.5 text-subtle">
          <LockIcon aria-hidden size={ICON_SM} />
        </span>
      )}
    </>
  )

  return (
    <li
      role="none"
      className="sidebar-entry"
      {...dimming}
      {...draggableProps}
      onPointerDown={onPointerDown}
      {...DRAG_ROW_OWNER}
    >
      {isRenamed ? (
        // No button: a field inside one can't take a space.
        <div {...row}>{content}</div>
      ) : (
        <button
          {...row}
          type="button"
          aria-current={highlight ? true : undefined}
          {...openItemSidebarAttrs({ id, projectId, title, itemType: entryType })}
          {...(isDiagram && { [SIDEBAR_DIAGRAM_ROW_ATTR]: id })}
          {...middleClickProps(() => {
            // Nothing waits for this promise, so the catch is what keeps a failure from being an
            // unhandled rejection.
            openItemInBackgroundTab(id, entryType).catch(tellFailure)
          })}
          onClick={event => openEntry(entry, projectId, { beside: event.ctrlKey || event.metaKey })}
          onContextMenu={onContextMenu}
        >
          {content}
        </button>
      )}
    </li>
  )
})

/**
 * Diagrams are sorted out first; body_format decides only for the rest. Any format other than
 * 'text' counts as a document.
 */
function entryIcon(entry: SidebarEntry): keyof typeof SIGN_TEXTS {
  if (isDiagramSidebarEntry(entry)) return 'diagram'
  return entry.body_format === 'text' ? 'note-text' : 'note-doc'
}

/**
 * The keys are also the names looked up in ICONS and the return type of entryIcon. A new sign
 * needs an entry in both tables.
 */
const SIGN_TEXTS = {
  diagram: 'createMenu.diagram',
  'note-text': 'format.tabPlain',
  'note-doc': 'format.tabDocument',
} as const

/**
 * A diagram's icon gets neither label nor tooltip; its sign is spoken through the row's
 * description alone.
 */
function EntrySign({ icon, label }: { icon: keyof typeof SIGN_TEXTS; label: string }) {
  const Icon = ICONS[icon]
  if (icon === 'diagram') {
    return (
      <span className="sidebar-glyph">
        <Icon aria-hidden size={11} />
      </span>
    )
  }
  return (
    // The shared tooltip of the page: a list may have hundreds of these.
    <span role="img" aria-label={label} className="sidebar-glyph" {...{ [DOM_TIP_ATTR]: label }}>
      <Icon aria-hidden size={11} />
    </span>
  )
}
