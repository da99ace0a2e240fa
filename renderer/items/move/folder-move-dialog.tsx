/*
 * Lets the user pick a new parent for a folder from a searchable list and reports the pick to the
 * caller, without moving anything itself. The options are computed from the folder list, narrowed
 * by the query and capped before they are rendered. A click on a row only selects it; the frame's
 * confirm button passes the id on and closes the dialog.
 */
import { useId, useMemo, useState } from 'react'
import {
  type FolderMoveOption,
  type FolderRecord,
  folderCurrentParentId,
  folderMoveMenuTargets,
} from '../../projects'
import {
  cn,
  LIST_RENDER_CAP,
  MENU_ITEM_CLASS,
  MENU_SELECTED_CLASS,
  ShowMoreRow,
  useListRenderCap,
  useT,
} from '../../ui'
import { filterByLabel, MoveDialogFrame, PathLabel } from './move-dialog-frame'

export interface FolderMoveDialogProps {
  open: boolean
  movingFolderId: string
  // All folders of the tree that holds it.
  folders: readonly FolderRecord[]
  /**
   * Names the root row; without it a translated default is used.
   */
  rootLabel?: string
  title?: string
  onClose(): void
  // Null: the root.
  onConfirm(parentId: string | null): void
}

// Puts a folder into another one of the same tree.
export function FolderMoveDialog({ open, ...props }: FolderMoveDialogProps) {
  // The inner component is mounted only while the dialog is open, so each opening starts with an
  // empty query and no choice.
  return open && <OpenDialog {...props} />
}

/**
 * Pins the generic filter to this option type; the work is done by `filterByLabel`.
 */
const filterFolderMoveOptions: (
  options: readonly FolderMoveOption[],
  query: string,
) => readonly FolderMoveOption[] = filterByLabel

function OpenDialog(props: Omit<FolderMoveDialogProps, 'open'>) {
  const { movingFolderId, folders, onClose, onConfirm } = props
  const t = useT()
  const listId = useId()
  const rootLabel = props.rootLabel ?? t('folderMove.root')
  const options = useMemo(() => {
    // The present parent is looked up in the same list, so the options follow when the folders
    // change while the dialog is open.
    const parentId = folderCurrentParentId(folders, movingFolderId)
    return folderMoveMenuTargets(folders, movingFolderId, parentId, rootLabel)
  }, [folders, movingFolderId, rootLabel])
  const [query, setQuery] = useState('')
  // Until a row is chosen, the root is meant. A folder that lies there already waits for one.
  const [chosenId, setChosenId] = useState<string | null>(null)
  const shown = useMemo(() => filterFolderMoveOptions(options, query), [options, query])
  const { visible, nextChunk, showMore } = useListRenderCap(shown, LIST_RENDER_CAP, query)
  // The choice is looked up in all options, not in the shown ones: a search that hides the chosen
  // row keeps it valid as long as something matches. If the chosen folder disappears from the
  // list, or null is chosen and no root is offered, there is nothing to confirm.
  const isReady = shown.length > 0 && options.some(({ id }) => id === chosenId)

  return (
    <MoveDialogFrame
      title={props.title ?? t('folderMove.title')}
      search={{
        placeholder: t('folderMove.search'),
        value: query,
        onChange: setQuery,
        listId,
      }}
      onConfirm={
        isReady
          ? () => {
              // The result isn't awaited: the dialog closes at once, and a failure of the move is
              // the caller's to report.
              onConfirm(chosenId)
              onClose()
            }
          : undefined
      }
      onClose={onClose}
    >
      <div id={listId}>
        {shown.length === 0 && (
          <p className="px-2 py-1.5 text-chrome-xs text-subtle">{t('folderMove.noMatches')}</p>
        )}
        {visible.map(option => (
          <FolderMoveOptionRow
            key={option.id ?? '__root__'}
            option={option}
            selected={option.id === chosenId}
            onSelect={() => setChosenId(option.id)}
          />
        ))}
        {nextChunk > 0 && <ShowMoreRow className="px-2" count={nextChunk} onClick={showMore} />}
      </div>
    </MoveDialogFrame>
  )
}

/**
 * A toggle button, told to assistive technology by `aria-pressed`. This dialog gives the search
 * field no key handler, so rows are reached by pointer or by tabbing.
 */
function FolderMoveOptionRow(props: {
  option: FolderMoveOption
  selected: boolean
  onSelect(): void
}) {
  const { option, selected, onSelect } = props
  return (
    <button
      type="button"
      aria-pressed={selected}
      className={cn(MENU_ITEM_CLASS, selected && MENU_SELECTED_CLASS)}
      onClick={onSelect}
    >
      <PathLabel>{option.label}</PathLabel>
    </button>
  )
}
