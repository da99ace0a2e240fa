/*
 * Draws the row of formatting controls for a note, and decides by the width level which of them
 * stand in the row and which move into the "more" menu. From level 2 on, history, decoration and
 * alignment are in that menu; at level 3 the lists follow, and the table and image buttons go.
 * Lists and history are components of their own, so the same buttons serve in both places. The
 * parts take the toolbar's whole props, and their clicks act on the session or its view.
 */
import {
  Bold,
  Ellipsis,
  ImagePlus,
  Italic,
  Link,
  List,
  ListOrdered,
  Redo2,
  SquareCheck,
  Table2,
  Underline,
  Undo2,
} from 'lucide-react'
import { memo, useState } from 'react'
import { ICON_MD, Popover, SectionLabel, Tip, useT } from '../../ui'
import { execToggleMark, insertChecklist, toggleBulletList, toggleOrderedList } from '../commands'
import type { HistoryAvailability } from '../history/note-history'
import { NoteTableMenu } from '../tables/menus/table-menu'
import type { DecorationMode } from './decoration-colors'
import {
  AlignButtons,
  AlignMenu,
  DecorationMenu,
  DecorationPanel,
  type DecorationProps,
} from './decoration-menu'
import { TextMenu, TextStyleMenu, type ToolbarProps } from './text-menus'
import { MenuTrigger, Rule, ToolButton } from './toolbar-parts'
import type { ToolbarLevel } from './use-toolbar-level'

export interface NoteToolbarProps extends ToolbarProps {
  /**
   * Only tells which of undo and redo can be pressed; the steps themselves are taken by the
   * session.
   */
  history: HistoryAvailability
  // 0: all of it; 3: the narrowest.
  compactLevel: ToolbarLevel
  // No table is made inside another: its own menu takes the place of the button.
  isInTable: boolean
  // There is room for the word on both. They are equally wide: nothing moves when the caret enters
  // a table.
  hasTableLabel: boolean
  /**
   * Gets the pressed button, as something to place a popup by. Without this callback no link
   * button is drawn.
   */
  onInsertLink?(anchor: HTMLElement): void
}

// What is done to the text, above it. Not drawn anew with every letter.
export const NoteToolbar = memo(function NoteToolbar(props: NoteToolbarProps) {
  const { session, format, compactLevel, isInTable, onInsertLink } = props
  const { view } = session
  const t = useT()
  // Level 2 is folded but not narrowest: history is in the "more" menu by then, while the lists
  // and the table button still stand in the row.
  const isFolded = compactLevel >= 2
  const isNarrowest = compactLevel === 3
  // Read when the toolbar is drawn, not at the click. Where the session offers no image action,
  // the image button is left out.
  const { table, image } = session.blockActions()
  // Stays when its menu closes.
  const [mode, onMode] = useState<DecorationMode>('marker')
  // `mode` is held above both forms of the decoration menu, so it also survives a change of width
  // that swaps one for the other. The last rule is drawn only if something can follow it: at level
  // 3 outside a table neither the table button nor the image button is there, and a line would end
  // the row.
  return (
    <>
      {!isFolded && (
        <>
          <HistoryButtons {...props} />
          <Rule />
        </>
      )}
      <TextStyleMenu {...props} />
      <ToolButton
        icon={Bold}
        label={t('noteToolbar.bold')}
        active={format.bold}
        onClick={() => execToggleMark(view, 'bold')}
      />
      <ToolButton
        icon={Italic}
        label={t('noteToolbar.italic')}
        active={format.italic}
        onClick={() => execToggleMark(view, 'italic')}
      />
      <ToolButton
        icon={Underline}
        label={t('noteToolbar.underline')}
        active={format.underline}
        onClick={() => execToggleMark(view, 'underline')}
      />
      <TextMenu {...props} />
      <Rule />
      {!isNarrowest && <ListButtons {...props} />}
      {onInsertLink && (
        <ToolButton
          icon={Link}
          label={t('noteToolbar.link')}
          onClick={event => onInsertLink(event.currentTarget)}
        />
      )}
      <Rule />
      {isFolded ? (
        <MoreMenu {...props} mode={mode} onMode={onMode} />
      ) : (
        <>
          <DecorationMenu {...props} mode={mode} onMode={onMode} />
          <AlignMenu {...props} />
        </>
      )}
      {(isInTable || !isNarrowest) && <Rule />}
      {/* The menu beside it, which inserts blocks, has them too. */}
      {isInTable ? (
        <NoteTableMenu session={session} compact={compactLevel > 0} />
      ) : (
        !isNarrowest && <TableButton isLabelled={props.hasTableLabel} onClick={() => table?.()} />
      )}
      {image && !isNarrowest && (
        <ToolButton icon={ImagePlus} label={t('noteToolbar.image')} onClick={image} />
      )}
    </>
  )
})

/**
 * The tip is needed only while the word isn't shown; `aria-label` names the button in both cases.
 * `isMenu={false}` hides the arrow but keeps its room, which the equal width with the table's menu
 * rests on.
 */
function TableButton({ isLabelled, onClick }: { isLabelled: boolean; onClick(): void }) {
  const label = useT()('noteToolbar.table')
  return (
    <Tip content={isLabelled ? undefined : label}>
      <MenuTrigger isMenu={false} aria-label={label} onClick={onClick}>
        <Table2 aria-hidden size={ICON_MD} />
        {isLabelled && <span className="ml-1">{label}</span>}
      </MenuTrigger>
    </Tip>
  )
}

/**
 * Takes in what the folded row leaves out. The lists are added at level 3 alone: at level 2 they
 * are still in the row and would appear twice.
 */
function MoreMenu(props: NoteToolbarProps & DecorationProps) {
  const t = useT()
  return (
    <Popover
      label={t('noteToolbar.more')}
      trigger={
        <MenuTrigger>
          <Ellipsis aria-hidden size={16} />
        </MenuTrigger>
      }
    >
      {props.compactLevel === 3 && (
        <div className="flex pb-1">
          <ListButtons {...props} />
        </div>
      )}
      <SectionLabel density="menu" className="px-2">
        {t('noteToolbar.history')}
      </SectionLabel>
      <div className="flex">
        <HistoryButtons {...props} />
      </div>
      <SectionLabel density="menu" className="px-2">
        {t('noteToolbar.decoration')}
      </SectionLabel>
      <DecorationPanel {...props} />
      <SectionLabel density="menu" className="px-2">
        {t('noteToolbar.align')}
      </SectionLabel>
      <AlignButtons {...props} />
    </Popover>
  )
}

/**
 * No `active` is passed, so unlike bold or italic these don't show whether the selection is
 * already in a list.
 */
function ListButtons({ session: { view } }: NoteToolbarProps) {
  const t = useT()
  return (
    <>
      <ToolButton
        icon={List}
        label={t('noteToolbar.bulletList')}
        onClick={() => toggleBulletList(view)}
      />
      <ToolButton
        icon={ListOrdered}
        label={t('noteToolbar.numberedList')}
        onClick={() => toggleOrderedList(view)}
      />
      <ToolButton
        icon={SquareCheck}
        label={t('noteToolbar.checklist')}
        onClick={() => insertChecklist(view)}
      />
    </>
  )
}

/**
 * What can be pressed follows the `history` prop, not the session. As the toolbar is memoised, its
 * owner must pass a new object when this changes; one altered in place would leave the buttons as
 * they were.
 */
function HistoryButtons({ session, history }: NoteToolbarProps) {
  const t = useT()
  return (
    <>
      <ToolButton
        icon={Undo2}
        label={t('noteToolbar.undo')}
        disabled={!history.canUndo}
        onClick={() => session.undo()}
      />
      <ToolButton
        icon={Redo2}
        label={t('noteToolbar.redo')}
        disabled={!history.canRedo}
        onClick={() => session.redo()}
      />
    </>
  )
}
