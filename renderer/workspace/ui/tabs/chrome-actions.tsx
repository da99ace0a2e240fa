/*
 * Draws a row of page actions in a fixed order: mode switch, quick actions, menu, unsplit,
 * properties, close. The parent decides what appears, since a part whose node or handler is left
 * out is not drawn, and its dividing line goes with it. Nothing is kept here; whether the
 * properties are open comes in as a prop.
 */
import { Merge, PanelRightClose, PanelRightOpen, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, ICON_MD, onSingleClick, Tip, useT } from '../../../ui'

export interface WorkspaceChromeActionsProps {
  // The page's format, quick actions and menu.
  modeSwitch?: ReactNode
  quickActions?: ReactNode
  documentMenu?: ReactNode
  /**
   * Undefined is spelled out so that a parent may pass a handler on a condition.
   */
  onUnsplit?: (() => void) | undefined
  onToggleProperties?: (() => void) | undefined
  /**
   * Changes only the label, icon and colour of the properties button, and has no effect without
   * its handler.
   */
  propertiesOpen?: boolean
  onClose?: (() => void) | undefined
  /**
   * Serves as tooltip and as accessible name of the close button; the general label stands in when
   * it is missing.
   */
  closeTitle?: string | undefined
}

// What acts on the page that a pane shows: at the end of the header of a split pane, or
// in the toolbar of the editor.
export function WorkspaceChromeActions({
  modeSwitch,
  quickActions,
  documentMenu,
  onUnsplit,
  onToggleProperties,
  propertiesOpen = false,
  onClose,
  closeTitle,
}: WorkspaceChromeActionsProps) {
  const t = useT()
  const closeLabel = closeTitle ?? t('chrome.close')
  // The label names what the click will do, so it says hide while the properties are open.
  const propertiesLabel = t(propertiesOpen ? 'chrome.hideProperties' : 'chrome.properties')
  const PropertiesIcon = propertiesOpen ? PanelRightClose : PanelRightOpen
  return (
    <>
      {modeSwitch && (
        <>
          {modeSwitch}
          <Rule />
        </>
      )}
      {quickActions}
      {documentMenu}
      {onUnsplit && (
        <Tip content={t('chrome.unsplit')}>
          <Button size="sm" aria-label={t('chrome.unsplit')} onClick={onSingleClick(onUnsplit)}>
            <Merge aria-hidden size={ICON_MD} />
          </Button>
        </Tip>
      )}
      {onToggleProperties && (
        <Tip content={propertiesLabel}>
          <Button
            size="sm"
            aria-label={propertiesLabel}
            className={propertiesOpen ? 'text-accent' : undefined}
            onClick={onSingleClick(onToggleProperties)}
          >
            <PropertiesIcon aria-hidden size={ICON_MD} />
          </Button>
        </Tip>
      )}
      {onClose && (
        <>
          <Rule />
          <Tip content={closeLabel}>
            <Button
              size="sm"
              data-workspace-close
              aria-label={closeLabel}
              className="hover:text-danger"
              onClick={event => {
                // The pane around it would take the click for its own.
                event.stopPropagation()
                onClose()
              }}
            >
              <X aria-hidden size={ICON_MD} />
            </Button>
          </Tip>
        </>
      )}
    </>
  )
}

/**
 * Purely a visual divider, hidden from screen readers and dropped once the surrounding container
 * is 12rem wide or less.
 */
function Rule() {
  return (
    <span
      aria-hidden="true"
      className="mx-1 h-4 w-px shrink-0 bg-surface-border @max-[12rem]:hidden"
    />
  )
}
