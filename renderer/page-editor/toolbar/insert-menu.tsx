/*
 * Draws the button that opens a list of blocks to insert, and runs the one chosen. The session
 * supplies the actions by block id, and the catalogue makes the rows from them. Callouts alone
 * have a second button, which unfolds their kinds under the row and leaves the menu open.
 */
import { ChevronRight, Plus } from 'lucide-react'
import { Fragment, memo, useState } from 'react'
import { Button, ICON_MD, MENU_HINT_CLASS, MenuSeparator, Popover, Tip, useT } from '../../ui'
import { insertMenuBlocks } from '../blocks/block-catalog'
import { CALLOUT_KINDS } from '../blocks/containers/callout-kind-menu'
import { insertCallout } from '../commands'
import type { EditorSession } from '../editor/editor-session'
import { MenuRow } from './toolbar-parts'
import type { ToolbarLevel } from './use-toolbar-level'

interface InsertMenuProps {
  session: EditorSession
  compactLevel: ToolbarLevel
}

export const InsertMenu = memo(function InsertMenu({ session, compactLevel }: InsertMenuProps) {
  const t = useT()
  const [isOpen, setIsOpen] = useState(false)
  const [hasKinds, setHasKinds] = useState(false)
  // Every opening and closing folds the kinds up again, so the menu starts with its short list.
  const setOpen = (next: boolean) => {
    setIsOpen(next)
    setHasKinds(false)
  }
  // Wraps an action as a click handler that closes the menu first. The handler holds the action
  // from the render in which the menu was open, so the empty `actions` of a closed menu can't take
  // it away.
  const run = (action: () => void) => () => {
    setOpen(false)
    action()
  }
  // The session is asked only while the menu is open.
  const actions = isOpen ? session.blockActions() : {}
  const blocks = insertMenuBlocks(actions, compactLevel === 3)
  return (
    <Popover
      label={t('noteToolbar.insertBlock')}
      open={isOpen}
      onOpenChange={setOpen}
      contentClassName="w-60"
      trigger={
        <Button size="sm">
          <Plus aria-hidden size={ICON_MD} />
          {compactLevel === 0 && t('noteToolbar.insert')}
        </Button>
      }
    >
      {blocks.map(({ id, group, icon, labelKey, tipKey }, index) => {
        // An id without an action gets a click that merely closes the menu.
        const row = (
          <MenuRow icon={icon} onClick={run(actions[id] ?? (() => {}))}>
            <span className="truncate">{t(labelKey)}</span>
            {id === 'callout' && (
              <span className={MENU_HINT_CLASS}>{t('noteToolbar.calloutKinds')}</span>
            )}
          </MenuRow>
        )
        // A line goes where the group changes: groups a, a, b give one, before the third row.
        // Blocks of one group must therefore be neighbours.
        return (
          <Fragment key={id}>
            {index > 0 && group !== blocks[index - 1]?.group && <MenuSeparator />}
            {id === 'callout' ? (
              <div className="flex">
                {row}
                <Button
                  size="xs"
                  aria-label={t('noteToolbar.calloutVariants')}
                  aria-expanded={hasKinds}
                  onClick={() => setHasKinds(!hasKinds)}
                >
                  <ChevronRight aria-hidden size={14} className={hasKinds ? 'rotate-90' : ''} />
                </Button>
              </div>
            ) : tipKey ? (
              <Tip content={t(tipKey)}>{row}</Tip>
            ) : (
              row
            )}
            {id === 'callout' &&
              hasKinds &&
              CALLOUT_KINDS.map(({ kind, label, icon: Icon, color }) => (
                <MenuRow
                  key={kind}
                  className="pl-7"
                  onClick={run(() => insertCallout(session.view, kind))}
                >
                  <Icon aria-hidden size={14} className={color} />
                  {t(label)}
                </MenuRow>
              ))}
          </Fragment>
        )
      })}
    </Popover>
  )
})
