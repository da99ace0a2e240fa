/*
 * Draws a button with the name of the active space and, behind it, a menu in which spaces are
 * chosen, renamed, created and deleted. The list and the active id come from the caller; the state
 * here says whether the menu is open, which name is being typed and which space is up for
 * deletion. A row reports a press by callbacks, and the switcher then closes the menu or puts a
 * field in the row's place. The deletion dialog stands beside the popover, not inside it, so it
 * doesn't depend on the menu staying open.
 */
import { Check, ChevronDown, GalleryVerticalEnd, Pencil, Plus, Trash2 } from 'lucide-react'
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { DEFAULT_SPACE_ID, type WorkspaceSpace } from '../../shared/projects/spaces'
import { DeleteSpaceDialog, typeOnInSpace, useSpaces } from '../projects'
import { hasSettingsTab, useAppStore } from '../shell'
import {
  Button,
  CutText,
  cn,
  focusedText,
  giveFocusBack,
  ICON_MD,
  ICON_SM,
  InlineRename,
  isCutOff,
  isFocusLost,
  MENU_ACTIONS_CLASS,
  MENU_CHECK_SIZE,
  MENU_ITEM_CLASS,
  MenuSeparator,
  Popover,
  Tip,
  useT,
} from '../ui'

export interface SpaceSwitcherProps {
  spaces: readonly WorkspaceSpace[]
  activeSpaceId: string
  onSelect(spaceId: string): void
}

// The name that is being typed in the menu.
type NameField = { kind: 'rename'; spaceId: string } | { kind: 'create' }

export function SpaceSwitcher({ spaces, activeSpaceId, onSelect }: SpaceSwitcherProps) {
  const t = useT()
  const { createSpace, renameSpace } = useSpaces()
  const [isOpen, setIsOpen] = useState(false)
  const [field, setField] = useState<NameField | null>(null)
  const [spaceToDelete, setSpaceToDelete] = useState<WorkspaceSpace | null>(null)
  // True for both kinds of field, so focus is also looked after when the name of a new space is
  // cancelled.
  const menu = useFocusAfterRename<HTMLDivElement>(field !== null)
  // An active id that the list doesn't hold leaves the button without a name.
  const activeName = spaces.find(({ id }) => id === activeSpaceId)?.name ?? ''

  // The popover and the rows both close through here. Without dropping the field, the menu would
  // open the next time with a name still being edited.
  function changeOpen(next: boolean) {
    setIsOpen(next)
    if (!next) setField(null)
  }
  const close = () => changeOpen(false)

  // Stands after the hooks: React needs the same ones in the same order when the list goes from
  // empty to filled.
  if (spaces.length === 0) return null
  return (
    <>
      <Popover
        open={isOpen}
        onOpenChange={changeOpen}
        label={t('spaces.menu')}
        // The name itself shows what is cut off of it.
        tip=""
        rootClassName="w-full"
        contentClassName="max-h-[60vh] w-max min-w-[260px] max-w-[360px]"
        trigger={
          <button
            type="button"
            aria-haspopup="menu"
            data-testid="space-switcher"
            className="flex h-control-lg w-full min-w-0 items-center gap-2 rounded-md pr-[5px] pl-[7px] text-left font-strong text-chrome-sm hover:bg-hover aria-expanded:bg-hover"
          >
            <GalleryVerticalEnd aria-hidden size={ICON_MD} className="shrink-0 text-muted" />
            <CutText className="flex-1">{activeName}</CutText>
            <ChevronDown aria-hidden size={ICON_SM} className="shrink-0 text-subtle" />
          </button>
        }
      >
        <div
          ref={element => {
            // This callback is a new function in each render, so React calls it with null and then
            // with the element again. The width is therefore measured anew each time: it can grow
            // with the content, but doesn't shrink while the menu is mounted.
            menu.current = element
            // As wide as before when its longest name becomes a field.
            if (element) element.style.minWidth = `${element.offsetWidth}px`
          }}
          role="menu"
          tabIndex={-1}
          aria-label={t('spaces.menu')}
          className="outline-none"
        >
          {spaces.map(space =>
            field?.kind === 'rename' && field.spaceId === space.id ? (
              <div key={space.id} className={FIELD_ROW_CLASS}>
                <InlineRename
                  editing
                  value={space.name}
                  ariaLabel={t('spaces.name')}
                  inputClassName={FIELD_CLASS}
                  onCommit={name => {
                    // The row is back without waiting for the rename, and shows the old name until
                    // `spaces` brings the new one.
                    setField(null)
                    return renameSpace(space.id, name)
                  }}
                  onCancel={() => setField(null)}
                />
              </div>
            ) : (
              <SpaceRow
                key={space.id}
                space={space}
                isActive={space.id === activeSpaceId}
                onSelect={() => {
                  close()
                  // Pressing the space that is already active just closes the menu.
                  if (space.id !== activeSpaceId) onSelect(space.id)
                }}
                onRename={() => setField({ kind: 'rename', spaceId: space.id })}
                onDelete={() => {
                  close()
                  // Keeps the record as it was at the press; it isn't looked up in `spaces` again.
                  setSpaceToDelete(space)
                }}
              />
            ),
          )}
          <MenuSeparator />
          {field?.kind === 'create' ? (
            <div className={FIELD_ROW_CLASS}>
              <InlineRename
                editing
                value=""
                placeholder={t('spaces.name')}
                ariaLabel={t('spaces.name')}
                inputClassName={FIELD_CLASS}
                onCommit={name => {
                  close()
                  void typeOnInSpace(createSpace(name))
                }}
                onCancel={() => setField(null)}
              />
            </div>
          ) : (
            <button
              type="button"
              role="menuitem"
              className={MENU_ITEM_CLASS}
              onClick={() => setField({ kind: 'create' })}
            >
              <Plus aria-hidden size={ICON_SM} />
              {t('spaces.new')}
            </button>
          )}
          {hasSettingsTab('spaces') && (
            <button
              type="button"
              role="menuitem"
              className={cn(MENU_ITEM_CLASS, 'pl-[30px]')}
              onClick={() => {
                close()
                // Read at the click, not by the hook, so the switcher isn't drawn anew when that
                // store changes.
                useAppStore.getState().openSettings('spaces')
              }}
            >
              {t('spaces.settings')}
            </button>
          )}
        </div>
      </Popover>
      <DeleteSpaceDialog
        space={spaceToDelete}
        spaces={spaces}
        // A deletion that ends late leaves the dialog of another space open.
        onClose={() => setSpaceToDelete(now => (now === spaceToDelete ? null : now))}
      />
    </>
  )
}

// What is typed stands where the names stand.
const FIELD_ROW_CLASS = 'flex min-h-control items-center pr-1 pl-[22px]'
const FIELD_CLASS = 'mx-0 h-control-sm w-full px-[7px]'

interface SpaceRowProps {
  space: WorkspaceSpace
  isActive: boolean
  onSelect(): void
  onRename(): void
  onDelete(): void
}

/**
 * Rename and delete lie beside the button that selects, not in it, since HTML allows no button
 * inside another. The default space gets no delete button.
 */
function SpaceRow({ space, isActive, onSelect, onRename, onDelete }: SpaceRowProps) {
  const t = useT()
  const name = useRef<HTMLSpanElement>(null)
  const [isCut, setIsCut] = useState(false)
  // Measured once per mount and before the browser paints, so a cut name has its tip from the
  // first frame.
  useLayoutEffect(() => {
    if (name.current) setIsCut(isCutOff(name.current))
  }, [])
  return (
    <div className="group relative rounded-sm hover:bg-hover">
      <Tip content={isCut ? space.name : ''} side="right">
        <button
          type="button"
          role="menuitemradio"
          aria-checked={isActive}
          className={cn(
            MENU_ITEM_CLASS,
            'hover:bg-transparent group-hover:text-fg',
            isActive && 'text-fg',
          )}
          onClick={onSelect}
        >
          <Check
            aria-hidden
            size={MENU_CHECK_SIZE}
            className={cn('shrink-0', isActive ? 'text-accent!' : 'invisible')}
          />
          <span ref={name} className="min-w-0 flex-1 truncate">
            {space.name}
          </span>
        </button>
      </Tip>
      <span className={MENU_ACTIONS_CLASS}>
        <Tip content={t('spaces.rename')}>
          <Button size="xs" aria-label={t('spaces.rename')} onClick={onRename}>
            <Pencil aria-hidden size={ICON_SM} />
          </Button>
        </Tip>
        {space.id !== DEFAULT_SPACE_ID && (
          <Tip content={t('spaces.deleteWithTransfer')}>
            <Button size="xs" aria-label={t('spaces.deleteWithTransfer')} onClick={onDelete}>
              <Trash2 aria-hidden size={ICON_SM} />
            </Button>
          </Tip>
        )}
      </span>
    </div>
  )
}

// Whoever has renamed a row by the keyboard goes on with it there, and whoever has pressed it while
// he wrote, in his text. The field took the focus with it when it went.
function useFocusAfterRename<E extends HTMLElement>(isRenaming: boolean): RefObject<E | null> {
  const row = useRef<E>(null)
  // What had the focus for writing before the field came. It is kept until the next field appears.
  const text = useRef<Element>(null)
  // Lags one effect behind `isRenaming`. That shows the start during a render (false here, true
  // there) and the end in the effect (true here, false there). Going straight from renaming to
  // creating keeps both true, so the text remembered first stays.
  const wasRenaming = useRef(false)
  // During the render: the field takes the focus at once.
  if (isRenaming && !wasRenaming.current) text.current = focusedText()
  useEffect(() => {
    // Has to be read before the next line overwrites the ref. On the first mount both are false,
    // and nothing is focused.
    const hasEnded = wasRenaming.current && !isRenaming
    wasRenaming.current = isRenaming
    // Focus that has already found another place is left there.
    if (!hasEnded || !isFocusLost()) return
    if (text.current) giveFocusBack(text.current)
    else row.current?.focus({ preventScroll: true })
  }, [isRenaming])
  return row
}
