/*
 * Shows a bar below the editor with the files of a page that its text doesn't show, and carries
 * out what their menu offers. A hook loads the list and loads it again when the files of the page
 * change; what the text already shows is then filtered out. A click opens a file or its menu,
 * depending on the file. The menu actions talk to the backend and leave the list as it is: it
 * changes when the subscription reports a change.
 */
import { ChevronDown, ChevronRight, Link2, Paperclip } from 'lucide-react'
import { type MouseEvent, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import type { AttachedFile } from '../../shared/channels/files'
import type { MessageKey } from '../../shared/messages'
import { formatFileSize, itemById, subscribeItemFilesChanged, useItemsStore } from '../items'
import { commandOf, confirmAction } from '../shell'
import {
  cn,
  ICON_SM,
  invoke,
  localizeIpcError,
  MENU_DANGER_CLASS,
  MENU_ITEM_CLASS,
  PointMenu,
  Tip,
  translateCached,
  useT,
  useToastInsetRef,
  useToastStore,
} from '../ui'
import {
  type AttachmentAction,
  attachmentActions,
  attachmentClickAction,
  imageChipConvertible,
  isFolder,
  isLinkBroken,
} from './attachment-actions'
import { openAttachedFile, relinkAttachedFile } from './file-requests'
import { filesBesideText } from './files-beside-text'
import { queuePendingEditorTask } from './open-pages'

export interface FilesBelowPageProps {
  /**
   * The page whose files are listed. Without `rich` the filter gets an empty text, and the menu
   * has no row for inserting into the text.
   */
  itemId: string
  // Of a document: its stored text, which shows some of its files, and whether it has a lock.
  rich?: { body: string; extractHidden: boolean }
}

/**
 * Keeps the file as it was when the menu opened, and the point in the viewport where it was
 * pressed.
 */
interface OpenMenu {
  file: AttachedFile
  anchor: { x: number; y: number }
}

// The files of a page that its text doesn't show, in a bar below the editor.
export function FilesBelowPage({ itemId, rich }: FilesBelowPageProps) {
  const t = useT()
  const files = useItemFiles(itemId)
  const body = rich?.body ?? ''
  const listed = useMemo(() => filesBesideText(files, itemId, body), [files, itemId, body])
  const [isExpanded, setExpanded] = useState(false)
  const [menu, setMenu] = useState<OpenMenu | null>(null)
  // The ids of the files that are being opened now; several can be under way at once.
  const [opening, setOpening] = useState<ReadonlySet<string>>(new Set())
  const toastInset = useToastInsetRef()
  // Stays below all the hooks, which have to run in each render, also while the list is empty.
  if (listed.length === 0) return null

  async function open({ id }: AttachedFile): Promise<void> {
    if (opening.has(id)) return
    // Built from the latest set and not from the one of this render, so that two openings that
    // overlap don't undo each other.
    setOpening(ids => new Set([...ids, id]))
    await openAttachedFile(id, itemId)
    // Reached after a failure too, because the request handles its errors itself. Otherwise the
    // button would go on saying that the file is opening.
    setOpening(ids => new Set([...ids].filter(each => each !== id)))
  }

  function press(file: AttachedFile, event: MouseEvent): void {
    const anchor = { x: event.clientX, y: event.clientY }
    if (attachmentClickAction({ file, owner: {} }) === 'menu') setMenu({ file, anchor })
    else void open(file)
  }

  // The file can leave the list while its menu is open, for instance when it is deleted or the
  // text begins to show it. The menu disappears with it.
  const shownMenu = menu && listed.find(({ id }) => id === menu.file.id) ? menu : null
  const Chevron = isExpanded ? ChevronDown : ChevronRight
  return (
    <section
      ref={toastInset}
      className="shrink-0 border-surface-border border-t bg-editor-bg px-3 py-1 text-chrome-xs"
    >
      <button
        type="button"
        aria-expanded={isExpanded}
        className="flex h-6 items-center gap-1.5 rounded-sm pr-2 text-muted hover:text-fg"
        onClick={() => setExpanded(!isExpanded)}
      >
        <Chevron aria-hidden size={ICON_SM} />
        <Paperclip aria-hidden size={ICON_SM} />
        {t('plainPageAttachments.title', { count: listed.length })}
      </button>
      {isExpanded && (
        <ul className="flex max-h-32 flex-wrap gap-1.5 overflow-y-auto py-1.5">
          {listed.map(file => (
            <li key={file.id} className="min-w-0 max-w-80">
              <FileButton
                file={file}
                isOpening={opening.has(file.id)}
                onClick={event => press(file, event)}
                onContextMenu={event => {
                  // Keeps the platform's own context menu from opening as well.
                  event.preventDefault()
                  setMenu({ file, anchor: { x: event.clientX, y: event.clientY } })
                }}
              />
            </li>
          ))}
        </ul>
      )}
      {shownMenu && (
        <PointMenu anchor={shownMenu.anchor} layers={[1000, 1000]} onClose={() => setMenu(null)}>
          {menuRows(shownMenu.file, rich, open).map(({ text, isDanger, run }) => (
            <button
              key={text}
              type="button"
              role="menuitem"
              className={cn(MENU_ITEM_CLASS, isDanger && MENU_DANGER_CLASS)}
              onClick={event => {
                // Measured before the menu closes: once the row is out of the page, its rectangle
                // is all zeros.
                const anchor = event.currentTarget.getBoundingClientRect()
                // Closed before the action runs, since that may bring up a dialog or something
                // else at the anchor.
                setMenu(null)
                run(anchor)
              }}
            >
              {t(text)}
            </button>
          ))}
        </PointMenu>
      )}
    </section>
  )
}

interface FileButtonProps {
  file: AttachedFile
  isOpening: boolean
  onClick(event: MouseEvent): void
  onContextMenu(event: MouseEvent): void
}

function FileButton({ file, isOpening, ...handlers }: FileButtonProps) {
  const t = useT()
  // Being broken outweighs being opened: such a link reads as unavailable even during an opening.
  // The size is shown when neither holds.
  const isBroken = isLinkBroken(file)
  return (
    <Tip content={<FileTip file={file} />}>
      <button
        type="button"
        className={cn(
          'flex h-7 max-w-full items-center gap-1.5 rounded-md border border-surface-border px-2.5 text-fg hover:bg-hover',
          file.kind === 'link' && 'border-dashed',
          isBroken && 'text-muted',
        )}
        {...handlers}
      >
        {file.kind === 'link' && <Link2 aria-hidden size={ICON_SM} className="text-subtle" />}
        <span className="truncate">{file.name}</span>
        <span className="shrink-0 text-subtle">
          {isBroken
            ? t('plainPageAttachments.unavailable')
            : isOpening
              ? t('plainPageAttachments.opening')
              : formatFileSize(file.size)}
        </span>
      </button>
    </Tip>
  )
}

/**
 * Keyed by the status of a link. A status added to the type needs a text here.
 */
const linkTips = {
  ok: 'plainPageAttachments.linkTooltip',
  missing: 'plainPageAttachments.linkMissing',
  unbound: 'plainPageAttachments.linkUnbound',
} as const

/**
 * A link that comes without a status is described as a working one.
 */
function FileTip({ file: { kind, name, link_status = 'ok', path = '' } }: { file: AttachedFile }) {
  const t = useT()
  return (
    <>
      <p>{name}</p>
      {kind === 'link' && <p>{t(linkTips[link_status], { path })}</p>}
    </>
  )
}

interface MenuRow {
  text: MessageKey
  isDanger?: boolean
  // `anchor` is where the row stood.
  run(anchor: DOMRect): void
}

/**
 * Prepares a row for each possible action, then takes those that the file allows, in the order
 * given by attachmentActions. Making the rows has no effect, as the work sits in their `run`.
 */
function menuRows(
  file: AttachedFile,
  rich: FilesBelowPageProps['rich'],
  open: (file: AttachedFile) => Promise<void>,
): MenuRow[] {
  // The Record type makes the compiler ask for a row when an action is added.
  const rows: Record<AttachmentAction, MenuRow> = {
    open: { text: 'plainPageAttachments.open', run: () => void open(file) },
    'open-folder': { text: 'fileChip.openFolder', run: () => void open(file) },
    relink: {
      text: isFolder(file)
        ? 'plainPageAttachments.relinkFolder'
        : 'plainPageAttachments.relinkFile',
      run: () => void relinkAttachedFile(file.id, file.item_id),
    },
    'import-copy': { text: 'plainPageAttachments.importCopy', run: () => void importCopy(file) },
    export: { text: 'plainPageAttachments.export', run: () => void exportCopy(file) },
    delete: { text: 'plainPageAttachments.delete', isDanger: true, run: () => void remove(file) },
  }
  const { menu, primary } = attachmentActions({ file, owner: {} })
  const offered = menu.map(action => rows[action])
  const afterOpening: MenuRow[] = []
  // Offered if the file has a primary action and there is a command of that name at this moment.
  const findInFile = primary && commandOf('findInFile')
  if (findInFile) {
    const run = (anchor: DOMRect) => findInFile(file.id, file.name, anchor)
    afterOpening.push({ text: 'fileChip.findInFile', run })
  }
  // Only a document has a text that the file could go into.
  if (rich) {
    const run = () => insertIntoText(file, rich.extractHidden)
    afterOpening.push({ text: 'plainPageAttachments.insertIntoText', run })
  }
  // The extra rows follow the opening ones: with 'open', 'open-folder', 'relink' the count is 2,
  // and they go in before 'relink'. The count serves as an index, so the actions that open must
  // come first in the menu.
  const opens = menu.filter(action => action.startsWith('open')).length
  return offered.toSpliced(opens, 0, ...afterOpening)
}

// Only the newest answer counts, and another page's never shows.
function useItemFiles(itemId: string): readonly AttachedFile[] {
  // The page is stored with its files. After a change of page the comparison at the end fails
  // until the new answer is there, and the old files aren't shown.
  const [listed, setListed] = useState<{ itemId: string; files: readonly AttachedFile[] }>()
  const newest = useRef(0)
  const refresh = useCallback(async () => {
    newest.current += 1
    // Two requests have the numbers 1 and 2. If the first answers last, 1 no longer equals the
    // newest and its files are dropped.
    const own = newest.current
    try {
      const files = await invoke('files:list', { itemId })
      if (own === newest.current) setListed({ itemId, files })
    } catch (error) {
      console.error('files:list failed', error)
      // A page that can't be made yet has none.
      const isMade = itemById(useItemsStore.getState().items, itemId) !== undefined
      // An outdated failure is logged but not shown. After a failure the files listed before stay
      // as they are.
      if (own !== newest.current || !isMade) return
      toast(translateCached('plainPageAttachments.listFailed'), 'error')
    }
  }, [itemId])
  useEffect(() => {
    void refresh()
    // The news covers all pages, so those about others are passed over.
    const stop = subscribeItemFilesChanged(id => id === itemId && void refresh())
    return () => {
      // Makes the answers still under way outdated, so none sets state or shows a toast after the
      // page has changed or the bar is gone.
      newest.current += 1
      stop()
    }
  }, [itemId, refresh])
  return listed?.itemId === itemId ? listed.files : NO_FILES
}

/**
 * One array for all renders without a list. A new one each time would make the memo above filter
 * again.
 */
const NO_FILES: readonly AttachedFile[] = []

const toast = useToastStore.getState().push

/**
 * A broken link is pointed at its file first, and the copy is made from the answer. Null ends it
 * quietly: the user cancelled, or has been told of the failure.
 */
async function importCopy(file: AttachedFile): Promise<void> {
  const bound = isLinkBroken(file) ? await relinkAttachedFile(file.id, file.item_id) : file
  if (!bound) return
  await orTell(
    invoke('files:import-copy', { fileId: bound.id }),
    'plainPageAttachments.importFailed',
  )
}

async function exportCopy({ id }: AttachedFile): Promise<void> {
  const answer = await orTell(
    invoke('files:export', { fileId: id }),
    'plainPageAttachments.exportFailed',
  )
  // Nothing is said when the answer isn't ok. No answer at all means that the failure has already
  // been shown.
  if (answer?.ok) toast(translateCached('plainPageAttachments.exportDone', { path: answer.path }))
}

/**
 * Asks up to twice. The first deletion goes without force, and the backend can block it and say
 * what still shows the file; the second question names that place, and only a yes to it sends the
 * deletion with force.
 */
async function remove({ id: fileId, kind, name }: AttachedFile): Promise<void> {
  const t = translateCached
  const confirmLabel = t('plainPageAttachments.deleteConfirm')
  const isWanted = await confirmAction({
    title: t('plainPageAttachments.deleteTitle'),
    message: t(
      kind === 'link'
        ? 'plainPageAttachments.deleteLinkMessage'
        : 'plainPageAttachments.deleteCopyMessage',
      { name },
    ),
    confirmLabel,
    destructive: true,
  })
  if (!isWanted) return
  const failure = 'plainPageAttachments.deleteFailed'
  const answer = await orTell(invoke('files:delete', { fileId }), failure)
  // Ends here both when the file was deleted and when the request failed, which has been told by
  // then.
  if (!answer?.blocked) return
  const warning = deleteWarnings[answer.shownBy]
  const isCertain = await confirmAction({
    title: t(warning.title),
    message: t(warning.message, { name, label: answer.label }),
    confirmLabel,
    destructive: true,
  })
  if (isCertain) await orTell(invoke('files:delete', { fileId, force: true }), failure)
}

/**
 * Keyed by what the backend gives as `shownBy` when it blocks a deletion.
 */
const deleteWarnings = {
  version: {
    title: 'plainPageAttachments.deleteAnchoredTitle',
    message: 'plainPageAttachments.deleteAnchoredMessage',
  },
  template: {
    title: 'plainPageAttachments.deleteInTemplateTitle',
    message: 'plainPageAttachments.deleteInTemplateMessage',
  },
} as const

/**
 * Leaves a task for the editor of the page instead of changing the text itself. The chip is part
 * of each task; the image is added when the file can be shown as one and the document has no lock.
 */
function insertIntoText(file: AttachedFile, isLocked: boolean): void {
  // Fields that the file may lack become empty strings.
  const { id: fileId, item_id, name, mime = '', kind, hash = '', url = '' } = file
  const isPicture = !isLocked && imageChipConvertible(file)
  queuePendingEditorTask(item_id, {
    kind: 'insert-into-body',
    chip: { fileId, filename: name, mime, chipKind: kind },
    ...(isPicture && { image: { attachmentId: hash, src: url, alt: name } }),
  })
}

/**
 * Turns a rejection into a toast and undefined. A caller that gets undefined has nothing more to
 * report and should just stop.
 */
async function orTell<T>(answer: Promise<T>, fallback: MessageKey): Promise<T | undefined> {
  try {
    return await answer
  } catch (error) {
    toast(localizeIpcError(error, translateCached(fallback)), 'error')
    return undefined
  }
}
