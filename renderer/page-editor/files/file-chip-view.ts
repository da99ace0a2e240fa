/*
 * Draws one attached file as a chip inside the page: icon, name, a few buttons and a menu. The
 * constructor builds it at once from the node's attributes. The backend's record comes later,
 * through readRecord, lookAgain or a new binding, and showRecord fits the badges, tip and find
 * button to it. The menu asks for a record of its own at each opening. Changes to the page go out
 * as transactions of the view, at the position that getPos gives at that moment. destroy takes
 * back the listeners that reach beyond the chip.
 */
import type { Node } from 'prosemirror-model'
import type { EditorView, NodeView } from 'prosemirror-view'
import { type AttachedFile, FOLDER_MIME } from '../../../shared/channels/files'
import { isSpreadsheetFile } from '../../../shared/code/languages'
import type { MessageKey } from '../../../shared/messages'
import { buildSpreadsheetPreview } from '../../document'
import {
  attachmentActions,
  canOpenFolder,
  canOpenInApp,
  canRelink,
  extractAvailability,
  imageChipConvertible,
  isImageChipFile,
  isLinkBroken,
} from '../../transfer'
import { focusedText, MENU_ITEM_CLASS, setDomTip, translateCached as t } from '../../ui'
import { goBackTo, goOnInText } from '../core/own-carets'
import { FILE_BOUND_TR } from '../core/transaction-metas'
import {
  convertFileChipToContent,
  convertFileChipToImage,
  convertFileChipToTable,
  isDocxFile,
} from './chip-convert'
import type { FileChipHooks } from './chip-hooks'
import { type ChipMenu, openChipMenu } from './chip-menu'
import { fileChipGlyph } from './file-chip-glyph'
import './file-chip.css'

// What acts by itself inside the chip. A press elsewhere on it selects the block.
const OWN_PARTS =
  '.note-file-chip-preview-btn, .note-file-chip-convert-btn, .note-file-chip-menu-btn, .note-file-chip-menu, .note-file-sheet-panel'

// A file that is attached to the page. What can be done with it is asked of the backend when it
// matters: the page itself knows only its name.
export class FileChipView implements NodeView {
  readonly dom: HTMLElement
  private readonly chip = document.createElement('div')
  /**
   * Set only for an attached spreadsheet that can be read. Its presence also decides whether the
   * outer element is a wrapper or the chip itself.
   */
  private readonly panel: HTMLElement | null = null
  private readonly fileId: string
  private readonly outsideTip: string | null = null
  /**
   * Decided once, in the constructor. Later records only hide it or show it again; where it was
   * not made, they do not add it.
   */
  private readonly findButton: HTMLButtonElement | null = null
  private readonly menuButton: HTMLButtonElement
  /**
   * Set for links only, so the methods below also use it to tell a link from a copy.
   */
  private kindBadge: HTMLElement | null = null
  /**
   * Null means closed. The callback given to openChipMenu sets it back, so closing from anywhere
   * ends in the same state.
   */
  private menu: ChipMenu | null = null
  // Since a link was bound anew, what was asked before says nothing.
  private isRelinked = false
  // Dragged out of the window, not to another place in the page.
  private isLeaving = false
  private readonly stopListening: (() => void) | undefined

  constructor(
    private readonly node: Node,
    private readonly view: EditorView,
    private readonly getPos: () => number | undefined,
    private readonly hooks: FileChipHooks,
  ) {
    // Read once here. A change to one of these makes update refuse the node, and the editor then
    // builds a new view.
    const { fileId, filename, mime, kind } = node.attrs
    this.fileId = String(fileId)
    const isLink = kind === 'link'
    const isFolder = isLink && mime === FOLDER_MIME
    const { editable } = view
    const { chip } = this
    chip.className = isLink ? 'note-file-chip is-link' : 'note-file-chip'
    chip.contentEditable = 'false'
    chip.dataset.fileId = this.fileId
    if (isLink) {
      chip.dataset.kind = 'link'
      this.outsideTip = t(isFolder ? 'fileChip.folderOutsideTip' : 'fileChip.linkOutsideTip')
      setDomTip(chip, this.outsideTip)
    }

    const icon = part('span', 'note-file-chip-icon', fileChipGlyph(mime, filename).sign)
    icon.dataset.glyph = fileChipGlyph(mime, filename).name
    const name = part('span', 'note-file-chip-name', filename || t('fileChip.fallbackName'))
    setDomTip(name, filename)
    this.menuButton = this.button('note-file-chip-menu-btn', '⋯', 'fileChip.menuTip', () =>
      this.toggleMenu(),
    )
    this.menuButton.ariaHasPopup = 'menu'
    // No record has come yet, so the page's own attributes decide: a .csv copy can get this button
    // here, while a .pdf does not.
    if (hooks.findInFile && this.entryVerb(null) === 'find-in-file') {
      this.findButton = this.button(
        'note-file-chip-preview-btn',
        t('fileChip.findInFile'),
        'fileChip.findInFileTip',
        button => this.find(button),
      )
    }

    // Holds the reading function itself, or a falsy value. The one name thus serves as the test
    // below and as the callback for the preview and the table.
    const readSpreadsheet = !isLink && isSpreadsheetFile(filename) && hooks.readSpreadsheet
    const isImage = !isLink && isImageChipFile(filename) && !hooks.extractHidden?.()
    const own: HTMLElement[] = []
    let toImage: HTMLElement | null = null
    if (isLink) {
      const badge = t(isFolder ? 'fileChip.badgeFolder' : 'fileChip.badgeLink')
      this.kindBadge = part('span', 'note-file-chip-badge', badge)
      own.push(this.kindBadge)
    }
    if (this.findButton) own.push(this.findButton)
    if (readSpreadsheet) {
      this.panel = part('div', 'note-file-sheet-panel', '')
      this.panel.hidden = true
      const look = this.button('note-file-chip-preview-btn', t('fileChip.view'), null, button =>
        this.togglePreview(button, readSpreadsheet),
      )
      look.ariaExpanded = 'false'
      own.push(look)
      if (editable) {
        own.push(
          this.convertButton('fileChip.toTable', 'fileChip.toTableTip', options =>
            convertFileChipToTable(
              view,
              this.fileId,
              id => readSpreadsheet(id, 'convert'),
              options,
            ),
          ),
        )
      }
    } else if (!isLink) {
      // Taken into constants so that the checks below still count inside the callbacks, which run
      // much later.
      const { getFileMeta, convertDocx } = hooks
      if (editable && isImage && getFileMeta) {
        toImage = this.convertButton('fileChip.toImage', 'fileChip.toImageTip', options =>
          convertFileChipToImage(view, this.fileId, getFileMeta, options),
        )
        own.push(toImage)
      } else if (editable && isDocxFile(filename) && convertDocx) {
        own.push(
          this.convertButton('fileChip.toText', 'fileChip.toTextTip', options =>
            convertFileChipToContent(view, this.fileId, convertDocx, options),
          ),
        )
      }
    }
    // The menu button stands last, and showGone relies on it as the place to put its badge before.
    chip.append(icon, name, ...own, this.menuButton)
    // A right press ends here and does not go on to the page. The key's event has another target
    // and is caught by onMenuKey.
    chip.addEventListener('contextmenu', event => {
      event.preventDefault()
      event.stopPropagation()
      this.toggleMenu()
    })
    // The press comes before the drag starts, so offerDragOut has already set isLeaving when
    // dragstart asks for it.
    if (!isLink && hooks.dragOutFile) {
      chip.addEventListener('pointerdown', this.offerDragOut)
      // The editor would put the text of the chip in place of the file.
      chip.addEventListener('dragstart', event => {
        if (this.isLeaving) event.stopPropagation()
      })
    }

    // The panel has to stand beside the chip, not in it, so only a chip with a panel needs an
    // element around both.
    this.dom = this.panel ? part('div', 'note-file-chip-wrap', '') : chip
    if (this.panel) {
      this.dom.contentEditable = 'false'
      this.dom.append(chip, this.panel)
    }
    // Not awaited: the chip shows at once, and the answer corrects it later. The image button is
    // handed over because no field keeps it.
    void this.readRecord(toImage)
    // The disk of a link that is told as missing can come back.
    if (isLink) this.stopListening = hooks.onFilesChanged?.(() => void this.lookAgain())
  }

  // An anchor is given to a block when somebody links to it, and changes nothing here.
  update(node: Node): boolean {
    // On true this.node stays the old node. That is harmless to what is read from it, since all
    // attributes but the anchor were found equal. A new filename, for example, gives false.
    const { anchorId: _, ...attrs } = node.attrs
    return (
      node.type === this.node.type &&
      Object.entries(attrs).every(([name, value]) => this.node.attrs[name] === value)
    )
  }

  /**
   * The class goes on the chip and not on dom, which may be the wrapper that also holds the open
   * table.
   */
  selectNode(): void {
    this.chip.classList.add('ProseMirror-selectednode')
    this.view.dom.addEventListener('contextmenu', this.onMenuKey, { capture: true })
  }

  deselectNode(): void {
    this.chip.classList.remove('ProseMirror-selectednode')
    // This takes off the listener only because onMenuKey is one fixed function and the capture
    // flag is the same as when it was added.
    this.view.dom.removeEventListener('contextmenu', this.onMenuKey, { capture: true })
  }

  /**
   * True keeps the event from the editor. A press on the icon or the name gives false, so the
   * editor handles it and can select the block.
   */
  stopEvent({ target }: Event): boolean {
    return target instanceof Element && this.dom.contains(target) && !!target.closest(OWN_PARTS)
  }

  /**
   * The chip changes its own badges, texts and hidden buttons. Without this the editor would take
   * these for changes to the document.
   */
  ignoreMutation(): boolean {
    return true
  }

  destroy(): void {
    this.stopListening?.()
    // The menu key's listener sits on the page's element, which outlives the chip, so a chip
    // removed while selected must take it off.
    this.deselectNode()
    this.menu?.close()
  }

  /**
   * Ends in one of three ways: the file is gone, the asking failed, or there is an answer to show,
   * which may be null.
   */
  private async readRecord(toImage: HTMLElement | null): Promise<void> {
    const { findButton, hooks } = this
    let file: AttachedFile | null = null
    let hasFailed = false
    try {
      file = (await hooks.getFileMeta?.(this.fileId)) ?? null
      // The file of a chip that has only just come here is known to another page.
      if (!file && (await hooks.isFileGone?.(this.fileId))) return this.showGone()
    } catch {
      hasFailed = true
    }
    if (toImage) toImage.hidden = !imageChipConvertible(file)
    // A link was bound while this was waiting. The answer is older than the binding and would
    // bring back the broken look.
    if (this.isRelinked) return
    // After a failure nothing is known of the text in the file, so searching is not offered. A
    // chip without that button is drawn as one without a record.
    if (hasFailed && findButton) findButton.hidden = true
    else this.showRecord(file)
  }

  /**
   * A failed or empty answer leaves the chip as it is; only a real record may change the look.
   */
  private async lookAgain(): Promise<void> {
    const file = await this.hooks.getFileMeta?.(this.fileId).catch(() => null)
    if (file) this.showRecord(file)
  }

  /**
   * Leaves only the menu in use. Without a record that menu holds nothing but the removal, and
   * this only in an editable page.
   */
  private showGone(): void {
    const { chip } = this
    chip.classList.add('is-broken')
    for (const button of chip.querySelectorAll('button')) button.hidden = button !== this.menuButton
    this.menuButton.before(part('span', 'note-file-chip-badge', t('fileChip.badgeGone')))
  }

  private showRecord(file: AttachedFile | null): void {
    const { chip, findButton, kindBadge } = this
    if (kindBadge) {
      // This runs again whenever files change. Without the removal, a second "missing" answer
      // would put a second badge beside the first.
      chip.querySelector('[data-reason="link-broken"]')?.remove()
      // A link without a record is not called broken; it gets its ordinary tip back.
      const isBroken = file !== null && isLinkBroken(file)
      chip.classList.toggle('is-broken', isBroken)
      if (isBroken) {
        const badge = part('span', 'note-file-chip-badge', t('fileChip.badgeUnavailable'))
        badge.dataset.reason = 'link-broken'
        kindBadge.after(badge)
        const isMissing = file.link_status === 'missing'
        setDomTip(chip, t(isMissing ? 'fileChip.linkMissing' : 'fileChip.linkUnbound'))
      } else setDomTip(chip, this.outsideTip)
    }
    if (!findButton) return
    // Without a record a copy keeps the button as it was, and a link loses it.
    if (file) findButton.hidden = this.entryVerb(file) !== 'find-in-file'
    else if (kindBadge) findButton.hidden = true
  }

  // What the chip may offer as a button of its own. Without a record the file counts as there.
  private entryVerb(file: AttachedFile | null): 'find-in-file' | null {
    const { filename: name, mime, kind } = this.node.attrs
    // The later spread wins, so the page's name, mime and kind replace those of the record, which
    // adds the rest, such as size and link status. With no record, size 0 and status "ok" fill the
    // gap.
    const known: AttachedFile = {
      ...(file ?? { id: this.fileId, item_id: '', size: 0, link_status: 'ok' }),
      ...{ name, mime, kind },
    }
    return attachmentActions({ file: known, owner: this.owner() }).primary
  }

  /**
   * Asked at each call and not kept, so a change of the lock counts from the next record or menu
   * on.
   */
  private owner() {
    return { locked: this.hooks.extractHidden?.() ?? false }
  }

  private find(anchor: Element): void {
    const { filename } = this.node.attrs
    if (this.fileId) this.hooks.findInFile?.(this.fileId, filename, anchor.getBoundingClientRect())
  }

  private toggleMenu(): void {
    // The same button closes an open menu. The field is not cleared here, since the callback below
    // does that.
    if (this.menu) {
      this.menu.close()
      return
    }
    // Asked anew each time: a link can have broken since.
    const meta = this.hooks.getFileMeta?.(this.fileId) ?? Promise.resolve(null)
    // Handed over as a promise, so the menu need not wait for the backend. A failed request counts
    // as no record, which leaves only the removal.
    const items = meta.catch(() => null).then(file => this.menuItems(file))
    // Remembered before the menu opens, because its items take the focus.
    const before = focusedText()
    this.menu = openChipMenu(this.chip, this.menuButton, items, () => {
      this.menu = null
      // Goes back only if the focus is still on the menu button. If an action or a press has moved
      // it elsewhere, it stays there.
      if (this.menuButton.matches(':focus')) goBackTo(before, this.view)
    })
  }

  // The event of the key has the text as its target, though the chip is selected.
  private readonly onMenuKey = (event: MouseEvent): void => {
    // Button 2 is the right mouse button, which has its own listener on the chip. The key comes
    // with another number.
    if (event.button === 2) return
    event.preventDefault()
    event.stopPropagation()
    this.menuButton.focus()
    this.toggleMenu()
  }

  private menuItems(file: AttachedFile | null): HTMLElement[] {
    const { openFile, relinkFile, findInFile } = this.hooks
    const items: HTMLElement[] = []
    const add = (text: MessageKey, run: () => void) => {
      // The menu closes before the action runs, because the action may take the chip itself out of
      // the page.
      const item = this.button(`note-file-chip-menu-item ${MENU_ITEM_CLASS}`, t(text), null, () => {
        this.menu?.close()
        run()
      })
      item.role = 'menuitem'
      items.push(item)
    }
    if (file) {
      const isFolder = file.mime === FOLDER_MIME
      if (openFile && canOpenInApp(file)) add('fileChip.open', () => openFile(this.fileId))
      if (openFile && canOpenFolder(file)) add('fileChip.openFolder', () => openFile(this.fileId))
      if (relinkFile && canRelink(file)) {
        add(
          isFolder ? 'plainPageAttachments.relinkFolder' : 'plainPageAttachments.relinkFile',
          () => void this.relinkAndReapply(),
        )
      }
      // Searching stands in the menu only where it is not a button of its own, so it is not
      // offered twice.
      const canFind =
        this.entryVerb(file) !== 'find-in-file' &&
        extractAvailability(file, this.owner()).state === 'enabled'
      if (findInFile && canFind) add('fileChip.findInFile', () => this.find(this.menuButton))
    }
    if (this.view.editable) add('fileChip.removeFromText', () => this.removeFromText())
    return items
  }

  private async relinkAndReapply(): Promise<void> {
    const { relinkFile, getFileMeta } = this.hooks
    const file = await relinkFile?.(this.fileId)
    if (!file) return
    // Set before anything else is awaited, so that a readRecord still on its way finds it and
    // drops its older answer.
    this.isRelinked = true
    this.nameBound(file)
    // The record is asked for again, so the link status shown is the one after the binding. If
    // that fails, null takes the broken mark away all the same.
    this.showRecord((await getFileMeta?.(this.fileId).catch(() => null)) ?? null)
  }

  // Where that changes the chip, it is drawn anew.
  private nameBound({ id: fileId, name: filename, mime = '' }: AttachedFile): void {
    const { tr } = this.view.state
    const pos = this.getPos()
    if (pos === undefined) return
    // The keys are the node's attribute names, filled from the record's id, name and mime. Setting
    // an attribute moves nothing, so one position serves for all three.
    for (const [name, value] of Object.entries({ fileId, filename, mime })) {
      if (this.node.attrs[name] !== value) tr.setNodeAttribute(pos, name, value)
    }
    // Binding to a file with the same id, name and mime neither touches the page nor saves it.
    if (!tr.docChanged) return
    this.view.dispatch(tr.setMeta(FILE_BOUND_TR, true))
    this.hooks.savePage?.()
  }

  // The file stays with the page, and shows below it as soon as that is saved.
  private removeFromText(): void {
    const { view, node } = this
    const pos = this.getPos()
    // Without a position the chip has already left the page, and there is nothing to delete.
    if (pos !== undefined) view.dispatch(view.state.tr.delete(pos, pos + node.nodeSize))
    goOnInText(view)
    this.hooks.savePage?.()
  }

  private togglePreview(
    button: HTMLButtonElement,
    read: NonNullable<FileChipHooks['readSpreadsheet']>,
  ): void {
    const { panel } = this
    if (!panel) return
    // Turned over first; the lines below all read the new state. Closing stops early, and each
    // opening reads the file anew.
    panel.hidden = !panel.hidden
    button.ariaExpanded = String(!panel.hidden)
    button.textContent = t(panel.hidden ? 'fileChip.view' : 'fileChip.hide')
    if (panel.hidden) return
    panel.textContent = t('fileChip.loadingTable')
    read(this.fileId).then(
      ({ sheets }) => panel.replaceChildren(buildSpreadsheetPreview(sheets)),
      error => {
        // An error with an empty message also falls through to the general text.
        panel.textContent =
          (error instanceof Error && error.message) || t('fileChip.readTableError')
      },
    )
  }

  private readonly offerDragOut = (event: PointerEvent): void => {
    // Set anew at each press, so an earlier press with Ctrl does not mark a later plain drag as
    // leaving the window.
    this.isLeaving = event.button === 0 && event.ctrlKey && !this.hooks.extractHidden?.()
    if (this.isLeaving) this.hooks.dragOutFile?.(this.fileId, this.chip)
  }

  private convertButton(
    text: MessageKey,
    tip: MessageKey,
    convert: (options: { getPosHint(): number | undefined }) => Promise<void>,
  ): HTMLButtonElement {
    return this.button('note-file-chip-convert-btn', t(text), tip, async button => {
      button.disabled = true
      button.textContent = t('fileChip.reading')
      // The position is passed as a function because the page can change while the file is read.
      // The button gets its text back after a failure too, so one can try again.
      await convert({ getPosHint: () => this.getPos() }).finally(() => {
        button.textContent = t(text)
        button.disabled = false
      })
    })
  }

  private button(
    className: string,
    text: string,
    tip: MessageKey | null,
    act: (button: HTMLButtonElement) => void,
  ): HTMLButtonElement {
    const button = part('button', className, text)
    button.type = 'button'
    if (tip) setDomTip(button, t(tip))
    // The page keeps the keyboard.
    button.addEventListener('mousedown', event => event.preventDefault())
    button.addEventListener('click', event => {
      event.preventDefault()
      event.stopPropagation()
      act(button)
    })
    return button
  }
}

function part<Tag extends keyof HTMLElementTagNameMap>(tag: Tag, className: string, text: string) {
  // The text is set as textContent, so a file name with angle brackets shows as written and is not
  // read as markup.
  return Object.assign(document.createElement(tag), { className, textContent: text })
}
