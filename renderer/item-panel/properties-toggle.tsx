/*
 * Draws the toolbar button that shows or hides the properties beside an open page, and draws
 * nothing while that page has no properties to show.
 */
import { PanelRight } from 'lucide-react'
import { itemById, useItemsStore } from '../items'
import { useAppStore } from '../shell'
import { Button, ICON_MD, Tip, useT } from '../ui'
import { hasProperties } from './properties-rail'

export function PropertiesToggle({ itemId }: { itemId: string }) {
  const t = useT()
  // The selector gives a boolean, so edits that leave the answer as it was don't redraw the
  // button.
  const isNeeded = useItemsStore(state => hasProperties(itemById(state.items, itemId)))
  const isOpen = useAppStore(state => state.taskPropertiesRailOpen)
  if (!isNeeded) return null
  return (
    <Tip content={t('chrome.properties')}>
      <Button
        size="sm"
        aria-label={t('chrome.properties')}
        aria-pressed={isOpen}
        onMouseDown={event => event.preventDefault()}
        onClick={useAppStore.getState().toggleTaskPropertiesRail}
      >
        <PanelRight aria-hidden size={ICON_MD} />
      </Button>
    </Tip>
  )
}
