/*
 * Shows a page's format on a button and offers the other one in a popover. A text page may also
 * get a way back to its earlier document: opening the menu asks the backend for the page's
 * versions, and the answer moves a small state from checking to found, none or failed, which
 * decides the rows. Choosing a row closes the menu and hands over to the conversion code, which
 * does its own checks and asks its own questions. Nothing is drawn until the page's tab has
 * loaded.
 */
import { Check, ChevronDown } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { PAGE_DOC_CONVERT_MAX_CHARS } from '../../../shared/limits'
import { isTextPage } from '../../../shared/records'
import { itemById, PAGE_FORMAT_SIGN, useItemsStore } from '../../items'
import {
  Button,
  cn,
  ICON_MD,
  ICON_SM,
  invoke,
  MENU_CHECK_SIZE,
  MENU_ITEM_CLASS,
  MENU_NOTE_CLASS,
  Popover,
  useT,
} from '../../ui'
import { useEditorStore } from '../editor-store'
import { tabOf } from '../state'
import { anchorTimeLabel, askToReturn, switchPageFormat } from './convert-page'

// Whether there is a document to return to.
type Anchor =
  | { kind: 'unknown' | 'checking' | 'failed' | 'none' }
  | { kind: 'found'; id: string; createdAt: string }

// The format of a page: a document, or a plain text.
export function FormatMenu({ itemId, isLabelled }: { itemId: string; isLabelled: boolean }) {
  const t = useT()
  const [isOpen, setOpen] = useState(false)
  const { anchor, check } = useReturnVersion(itemId)
  // An item missing from the store counts as a document.
  const isText = useItemsStore(({ items }) => {
    const item = itemById(items, itemId)
    return item !== undefined && isTextPage(item)
  })
  const sign = PAGE_FORMAT_SIGN[isText ? 'text' : 'html']
  const isLoaded = useEditorStore(state => tabOf(state, itemId)?.loading === false)
  // Gives a yes or no instead of the length, so the result changes only when the body crosses the
  // limit and not at each key.
  const isTooLong = useEditorStore(
    state => (tabOf(state, itemId)?.body.length ?? 0) > PAGE_DOC_CONVERT_MAX_CHARS,
  )
  // Stands below all hooks, as React needs the same ones at each render.
  if (!isLoaded) return null
  // Closes the menu first, so that a question the action asks doesn't come up with the popover
  // still open.
  const run = (action: () => Promise<void>) => () => {
    setOpen(false)
    void action()
  }
  const toDocument = {
    note: t(isTooLong ? 'format.tooLarge' : 'format.documentDesc'),
    isDisabled: isTooLong,
    onSelect: run(() => switchPageFormat(itemId, 'html')),
  }
  return (
    <Popover
      open={isOpen}
      onOpenChange={next => {
        setOpen(next)
        // Only an opening on a text page looks for a version; a document page has no row for it.
        if (next && isText) check()
      }}
      align="right"
      label={t('format.aria')}
      contentClassName="w-80"
      trigger={
        <Button size="sm" aria-label={t('format.triggerPrefix') + t(sign.labelKey)}>
          <sign.icon aria-hidden size={ICON_MD} />
          {isLabelled && <span className="in-data-compact:hidden">{t(sign.labelKey)}</span>}
          <ChevronDown aria-hidden size={ICON_SM} className="text-subtle" />
        </Button>
      }
    >
      {isText ? (
        <>
          <FormatRow label={t('format.plain')} note={t('format.plainDesc')} isActive />
          <FormatRow
            label={t(anchor.kind === 'found' ? 'format.convertCurrent' : 'format.document')}
            {...toDocument}
          />
          {anchor.kind === 'found' && (
            <FormatRow
              label={t('format.restoreAnchor', { time: anchorTimeLabel(anchor.createdAt) })}
              note={t('format.restoreAnchorDesc')}
              onSelect={run(() => askToReturn(itemId, anchor))}
            />
          )}
          {anchor.kind === 'checking' && (
            <FormatRow label={t('format.anchorChecking')} isDisabled />
          )}
          {anchor.kind === 'failed' && <FormatRow label={t('format.anchorError')} isDisabled />}
        </>
      ) : (
        <>
          <FormatRow label={t('format.document')} note={t('format.documentDesc')} isActive />
          <FormatRow
            label={t('format.plain')}
            note={t('format.plainDesc')}
            onSelect={run(() => switchPageFormat(itemId, 'text'))}
          />
        </>
      )}
    </Popover>
  )
}

interface FormatRowProps {
  label: string
  note?: string
  isActive?: boolean
  isDisabled?: boolean
  onSelect?(): void
}

/**
 * A disabled row is marked by aria-disabled and loses its handler; the disabled attribute would
 * take it out of reach of the keyboard.
 */
function FormatRow({ label, note, isActive = false, isDisabled, onSelect }: FormatRowProps) {
  return (
    <button
      type="button"
      className={cn(MENU_ITEM_CLASS, 'items-start py-1.5', isDisabled && 'opacity-60')}
      aria-current={isActive || undefined}
      aria-disabled={isDisabled}
      onClick={isDisabled ? undefined : onSelect}
    >
      <span className="flex h-4 w-4 shrink-0 items-center">
        {isActive && <Check aria-hidden size={MENU_CHECK_SIZE} className="text-accent" />}
      </span>
      <span className="min-w-0">
        <span className="block text-fg">{label}</span>
        {note && <span className={cn(MENU_NOTE_CLASS, 'block')}>{note}</span>}
      </span>
    </button>
  )
}

// Looked for at each opening: a conversion or another version may have retired it.
function useReturnVersion(itemId: string) {
  const [anchor, setAnchor] = useState<Anchor>({ kind: 'unknown' })
  // Number of the latest check. An answer counts only while its own number is still this one.
  const lastCheck = useRef(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: what was found is of one page
  useEffect(() => {
    setAnchor({ kind: 'unknown' })
    return () => {
      // Runs at a change of page and at unmount: an answer still on its way then has an old number
      // and is dropped.
      lastCheck.current += 1
    }
  }, [itemId])

  function check() {
    lastCheck.current += 1
    const number = lastCheck.current
    // Opened twice quickly, the menu has checks 1 and 2 under way. If the answer to 1 comes last,
    // 1 is not 2 and the state stays as 2 left it.
    const take = (next: Anchor) => number === lastCheck.current && setAnchor(next)
    take({ kind: 'checking' })
    invoke('versions:list', { itemId }).then(
      versions => {
        const version = versions.find(each => each.convert_anchor)
        take(
          version
            ? { kind: 'found', id: version.id, createdAt: version.created_at }
            : { kind: 'none' },
        )
      },
      () => take({ kind: 'failed' }),
    )
  }
  return { anchor, check }
}
