/*
 * Draws the menu in which a callout's kind is chosen. It shows nothing until the store holds a
 * request, which brings the element to open at, the current kind, and the view and position to
 * change. A choice clears the request and hands the new kind to setCalloutKind.
 */
import { Check, Info, Lightbulb, type LucideIcon, TriangleAlert } from 'lucide-react'
import type { MessageKey } from '../../../../shared/messages'
import {
  cn,
  ICON_MD,
  MENU_CHECK_SIZE,
  MENU_ITEM_CLASS,
  MENU_SELECTED_CLASS,
  PointMenu,
  useT,
} from '../../../ui'
import { setCalloutKind } from '../../commands'
import { closeCalloutMenu, useCalloutMenu } from './callout-menu-store'

/**
 * The kind is what gets compared with the request and passed to the command; the color is a class
 * for the icon.
 */
interface CalloutKind {
  kind: string
  label: MessageKey
  icon: LucideIcon
  color: string
}

export const CALLOUT_KINDS: readonly CalloutKind[] = [
  { kind: 'info', label: 'calloutKindMenu.info', icon: Info, color: 'text-info' },
  { kind: 'warning', label: 'calloutKindMenu.warning', icon: TriangleAlert, color: 'text-warning' },
  { kind: 'tip', label: 'calloutKindMenu.tip', icon: Lightbulb, color: 'text-success' },
]

const GAP = 4

export function CalloutKindMenu() {
  const t = useT()
  const request = useCalloutMenu(state => state.request)
  if (!request) return null
  // Measured anew at each render. With an anchor from 100 to 120, y is 124 and top is 96, so the
  // gap is kept on both sides.
  const { left, top, bottom } = request.anchor.getBoundingClientRect()
  const anchor = { x: left, y: bottom + GAP, top: top - GAP }
  return (
    <PointMenu anchor={anchor} layers={[1000, 1001]} onClose={closeCalloutMenu}>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset brings a form's layout and legend */}
      <div role="group" aria-label={t('calloutKindMenu.label')}>
        {CALLOUT_KINDS.map(({ kind, label, icon: Icon, color }) => {
          // A kind that isn't in the list leaves all the choices unchecked.
          const isCurrent = kind === request.kind
          return (
            <button
              key={kind}
              type="button"
              role="menuitemradio"
              aria-checked={isCurrent}
              className={cn(MENU_ITEM_CLASS, isCurrent && MENU_SELECTED_CLASS)}
              onClick={() => {
                // Closing first loses nothing, as the handler still holds the request it was
                // rendered with.
                closeCalloutMenu()
                setCalloutKind(request.view, request.pos, kind)
              }}
            >
              <Icon aria-hidden size={ICON_MD} className={color} />
              <span className="grow">{t(label)}</span>
              <Check aria-hidden size={MENU_CHECK_SIZE} className={cn(!isCurrent && 'invisible')} />
            </button>
          )
        })}
      </div>
    </PointMenu>
  )
}
