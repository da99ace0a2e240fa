/*
 * Shows what belongs to a link in the text: a small bar while the caret is on one, or a popover in
 * which a link is made, edited or led to another page. The parent holds the popover's state; the
 * bar asks for it through onPopover, and closing sets it to null. Edits go through the helpers for
 * link ranges, which work on the view directly. Since the document can change while a popover is
 * open, the place of an edited link is tracked and asked for at the moment of saving.
 */
import { Copy, ExternalLink } from 'lucide-react'
import { type KeyboardEvent, useCallback, useEffect, useId, useRef, useState } from 'react'
import { ZELKORA_URI_SCHEME } from '../../../shared/items/uri'
import { isFileHref, normalizeLinkHref } from '../../../shared/pages/web-links'
import type { Item } from '../../../shared/records'
import { copyLinkAddress } from '../../items'
import { openFileHref, openWebLink } from '../../shell'
import {
  type AnchorRect,
  Button,
  focusedText,
  Input,
  isFocusReturning,
  MENU_NOTE_CLASS,
  useT,
} from '../../ui'
import { type KeptPlace, keepPlace } from '../arriving/places'
import { EmbedPicker } from '../blocks/embeds/embed-picker'
import { goBackTo } from '../core/own-carets'
import type { EditorSession } from '../editor/editor-session'
import { Rule, ToolButton } from '../toolbar/toolbar-parts'
import { DismissLayer, FloatingPanel } from './floating-panel'
import {
  insertLinkText,
  insertZelkoraLinkForItem,
  type LinkTarget,
  linkSelection,
  removeLinkAtPos,
  updateLinkAtPos,
  zelkoraLinkAttrsForItem,
} from './link-ranges'
import { insertReference, linkifyZelkoraRefsInView } from './linkify'
import { openInnerLink, openZelkoraLink } from './open-item-link'
import { PageSuggestions } from './page-suggestions'
import { LINK_CARET_BAR_ATTR, useLinkCaret } from './use-link-caret'

/**
 * While this state is set, the bar under the caret isn't shown. replacesPage has an effect only
 * together with a target.
 */
export interface LinkPopoverState {
  anchor: AnchorRect
  // Null: a link is made.
  target: LinkTarget | null
  // Only another page is chosen for it.
  replacesPage?: boolean
}

/**
 * Letter case and spaces around the address don't matter, so one typed by hand is recognised as
 * well.
 */
const isItemHref = (href: string) =>
  href.trim().toLowerCase().startsWith(`${ZELKORA_URI_SCHEME}://`)

interface LinkOverlaysProps {
  session: EditorSession
  popover: LinkPopoverState | null
  onPopover(state: LinkPopoverState | null): void
}

// What hangs from a link in the text: its bar, and the fields that change it.
export function LinkOverlays({ session, popover, onPopover }: LinkOverlaysProps) {
  const caret = useLinkCaret(session)
  const close = useCallback(() => onPopover(null), [onPopover])
  if (popover?.target && popover.replacesPage) {
    return (
      <OtherPagePicker session={session} {...popover} target={popover.target} onClose={close} />
    )
  }
  if (popover) return <LinkPopover session={session} state={popover} onClose={close} />
  if (!caret) return null
  // Measured at the start of the link, so the bar stays put while the caret moves through the
  // words.
  const anchor = anchorAt(session, caret.from)
  return (
    <LinkCaretBar
      session={session}
      target={caret}
      anchor={anchor}
      onEdit={() => onPopover({ anchor, target: caret })}
    />
  )
}

/**
 * A box without width: right equals left, and the panel hangs from a point at the height of the
 * line.
 */
function anchorAt({ view }: EditorSession, pos: number): AnchorRect {
  const { left, top, bottom } = view.coordsAtPos(pos)
  return { left, top, bottom, right: left, width: 0 }
}

interface LinkCaretBarProps {
  session: EditorSession
  target: LinkTarget
  anchor: AnchorRect
  onEdit(): void
}

function LinkCaretBar({ session, target, anchor, onEdit }: LinkCaretBarProps) {
  const t = useT()
  const { href, title, text, zelkoraItemId, from } = target
  // Either sign is enough: an item's id kept on the link, or an address with the scheme for items.
  const isItem = zelkoraItemId !== null || isItemHref(href)
  // An item's address says little to a reader, so its title is shown, or the linked words where it
  // has none.
  const name = isItem ? title || text : href

  function open() {
    // The order matters. Items and files have their own ways to open, and openInnerLink tries the
    // address before the browser gets it.
    if (isItem) void openZelkoraLink(href, zelkoraItemId, session.resolveRef)
    else if (isFileHref(href)) void openFileHref(href)
    else if (!openInnerLink(href, session.itemId)) openWebLink(href)
  }

  return (
    <FloatingPanel
      anchor={anchor}
      content={name}
      role="toolbar"
      label={t('linkCaretBar.ariaLabel')}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: keeps the caret in the text */}
      <div
        {...{ [LINK_CARET_BAR_ATTR]: '' }}
        className="flex items-center p-1"
        onMouseDown={event => event.preventDefault()}
      >
        <span className="max-w-64 truncate px-2 text-muted">{name}</span>
        <Rule />
        <ToolButton
          icon={ExternalLink}
          label={t(isItem ? 'linkCaretBar.openPage' : 'linkCaretBar.openInBrowser')}
          onClick={open}
        />
        <ToolButton
          icon={Copy}
          label={t('linkCaretBar.copyAddress')}
          onClick={() => copyLinkAddress(href)}
        />
        {!isItem && (
          <Button size="sm" onClick={onEdit}>
            {t('linkCaretBar.edit')}
          </Button>
        )}
        <Button size="sm" onClick={() => removeLinkAtPos(session.view, from)}>
          {t('linkCaretBar.remove')}
        </Button>
      </div>
    </FloatingPanel>
  )
}

interface OtherPagePickerProps {
  session: EditorSession
  anchor: AnchorRect
  target: LinkTarget
  onClose(): void
}

function OtherPagePicker({ session, anchor, target, onClose }: OtherPagePickerProps) {
  const place = useLinkPlace(session, target)
  function choose(page: Item) {
    // The page's title replaces the linked words. A blank title leaves them as they are, since
    // updateLinkAtPos takes empty text for no change.
    updateLinkAtPos(session.view, place(), zelkoraLinkAttrsForItem(page), page.title)
    session.view.focus()
  }
  return <EmbedPicker kind="otherPage" {...{ session, anchor, onClose }} onChoose={choose} />
}

interface LinkPopoverProps {
  session: EditorSession
  state: LinkPopoverState
  onClose(): void
}

function LinkPopover({ session, state: { anchor, target }, onClose }: LinkPopoverProps) {
  const t = useT()
  const { view } = session
  // Both fields start from the target and then live on their own: a change of the link in the
  // document doesn't overwrite what is being typed.
  const [text, setText] = useState(target?.text ?? '')
  const [href, setHref] = useState(target?.href ?? '')
  const [textId, hrefId] = [useId(), useId()]
  // "@" leads to the pages of the workspace.
  const isPageQuery = href.startsWith('@')
  const place = useLinkPlace(session, target)
  // Taken at the first render, before the address field gets the focus, and kept through the later
  // ones. Read any later, it would be the popover's own field.
  const [before] = useState(focusedText)

  // After a change the focus goes to the text of the page; cancel instead returns to where it was
  // before the popover opened.
  function finish() {
    onClose()
    view.focus()
  }

  function cancel() {
    onClose()
    goBackTo(before, view)
  }

  function save() {
    // An address that wasn't touched is passed on as it stands, because normalizing could refuse
    // one that came with pasted text. Then the words of such a link couldn't be edited.
    const address = href === target?.href ? href : normalizeLinkHref(href)
    // An address that can't be used leaves the popover open, with the fields as typed.
    if (!address) return
    if (target) {
      // An edited link is no longer the one to its old item.
      const isSameItem = isItemHref(address) && address === target.href.trim()
      const { title, zelkoraItemId } = target
      // Title and id go together. If just the words are edited, both stay; with another address
      // both become null, or the link would still open the old item.
      const identity = isSameItem ? { title, zelkoraItemId } : { title: null, zelkoraItemId: null }
      updateLinkAtPos(view, place(), { href: address, ...identity }, text)
    } else {
      // Selected words become the link and stay. With a bare caret something has to be inserted: a
      // reference for an item's address, otherwise the address itself as text.
      if (!view.state.selection.empty) linkSelection(view, address)
      else if (isItemHref(address)) void insertReference(view, address, session.resolveRef)
      else insertLinkText(view, address)
    }
    finish()
    // Runs after the link is in the document, and looks up the title for an item's address that
    // was given here.
    if (isItemHref(address)) void linkifyZelkoraRefsInView(view, session.resolveRef)
  }

  function pick(page: Item) {
    if (target) {
      // The words in the text field stay, and the page's title stands in if the field was emptied.
      updateLinkAtPos(view, place(), zelkoraLinkAttrsForItem(page), text || page.title)
    } else insertZelkoraLinkForItem(view, page)
    finish()
  }

  const onKeyDown = (event: KeyboardEvent) => {
    const isInField = event.target instanceof HTMLInputElement
    // Enter on a button has to press that button, so only the fields count. While letters are
    // being composed, Enter confirms them and must not save.
    if (event.key !== 'Enter' || !isInField || event.nativeEvent.isComposing) return
    event.preventDefault()
    if (!isPageQuery) save()
  }

  // The layer comes before the panel: both have the same z-index, so the later one lies on top and
  // its fields can be pressed. The query is the panel's content while pages are suggested, as the
  // list changes its height with the letters; the fixed word otherwise spares a new placing at
  // each letter of an address.
  return (
    <>
      <DismissLayer onClose={cancel} />
      <FloatingPanel
        anchor={anchor}
        content={isPageQuery ? href : 'fields'}
        role="dialog"
        label={t(target ? 'linkEditPopover.ariaLabel' : 'linkCreatePopover.ariaLabel')}
        className="w-80 p-2"
      >
        {/* biome-ignore lint/a11y/noStaticElementInteractions: Enter in any of its fields */}
        <div className="flex flex-col gap-2" onKeyDown={onKeyDown}>
          {target && (
            <div className="flex items-center gap-2 text-muted">
              <label htmlFor={textId} className="w-12 shrink-0">
                {t('linkEditPopover.textLabel')}
              </label>
              <Input
                id={textId}
                inputSize="sm"
                value={text}
                onChange={event => setText(event.target.value)}
              />
            </div>
          )}
          <div className="flex items-center gap-2 text-muted">
            {target && (
              <label htmlFor={hrefId} className="w-12 shrink-0">
                {t('linkEditPopover.addressLabel')}
              </label>
            )}
            <Input
              id={hrefId}
              autoFocus
              inputSize="sm"
              value={href}
              aria-label={t('linkEditPopover.addressLabel')}
              placeholder={t(
                target ? 'linkEditPopover.hrefPlaceholder' : 'linkCreatePopover.placeholder',
              )}
              // The sign that asks for a page stays.
              onFocus={({ target }) =>
                isFocusReturning || target.setSelectionRange(isPageQuery ? 1 : 0, href.length)
              }
              onChange={event => setHref(event.target.value)}
            />
          </div>
          {isPageQuery ? (
            <div className="list-fade max-h-60 overflow-y-auto">
              <PageSuggestions itemId={session.itemId ?? ''} query={href.slice(1)} onPick={pick} />
            </div>
          ) : (
            <div className="flex items-center gap-1">
              <span className={`${MENU_NOTE_CLASS} flex-1`}>
                {t(target ? 'linkEditPopover.replaceHint' : 'linkCreatePopover.atHint')}
              </span>
              {target && (
                <>
                  <Button size="sm" onClick={cancel}>
                    {t('confirm.cancel')}
                  </Button>
                  <Button variant="primary" size="sm" onClick={save}>
                    {t('linkEditPopover.save')}
                  </Button>
                </>
              )}
            </div>
          )}
        </div>
      </FloatingPanel>
    </>
  )
}

// Others may write before the link while its address is typed.
function useLinkPlace({ view }: EditorSession, target: LinkTarget | null): () => number {
  // A ref, so that the function returned below reads the place at the time of the call and not as
  // it was at some render.
  const take = useRef<KeptPlace['take']>(null)
  useEffect(() => {
    if (!target) return
    const { take: takePlace } = keepPlace(view, target.from, target.to)
    take.current = takePlace
    // Taking the place also ends the keeping of it, when the popover closes or gets another
    // target.
    return () => void takePlace()
  }, [view, target])
  // Without a kept place this is 0, which lies before the first block and not in a line. No link
  // is found there, and updateLinkAtPos changes nothing.
  return () => take.current?.()?.from ?? 0
}
