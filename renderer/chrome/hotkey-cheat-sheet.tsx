import { Keyboard } from 'lucide-react'
import type { MessageKey } from '../../shared/messages'
import {
  type AreaId,
  areaOf,
  HOTKEY_GROUPS,
  type HotkeyEntry,
  type HotkeyGroup,
  useAppStore,
} from '../shell'
import { cn, formatHotkey, ICON_MD, Kbd, ModalShell, SectionLabel, uiPlatform, useT } from '../ui'

// With any modifier.
export function matchesCheatSheetHotkey(event: Pick<KeyboardEvent, 'key'>): boolean {
  return event.key === 'F1'
}

export function HotkeyCheatSheet() {
  const t = useT()
  const isOpen = useAppStore(state => state.cheatSheetOpen)
  const setCheatSheetOpen = useAppStore(state => state.setCheatSheetOpen)
  if (!isOpen) return null
  const groups = availableGroups()
  const isSingle = groups.length === 1
  return (
    <ModalShell
      open
      onClose={() => setCheatSheetOpen(false)}
      title={t('hotkeys.title')}
      titleBar
      titleIcon={<Keyboard aria-hidden size={ICON_MD} className="text-muted" />}
      closeOnBackdrop
      closeOnKey={matchesCheatSheetHotkey}
      testId="hotkey-cheatsheet"
      backdropClassName="z-250 items-start pt-[10vh]"
      className={cn(
        'flex max-h-[80vh] flex-col overflow-hidden',
        isSingle ? 'max-w-[28rem]' : 'max-w-[48rem]',
      )}
    >
      <div
        // biome-ignore lint/a11y/noNoninteractiveTabindex: arrow keys scroll what has the focus
        tabIndex={0}
        className="min-h-0 overflow-y-auto px-[18px] py-4 focus-visible:-outline-offset-2"
      >
        <div className={cn('grid gap-x-8 gap-y-6', !isSingle && 'sm:grid-cols-2')}>
          {groups.map(group => (
            <Group key={group.id} group={group} />
          ))}
        </div>
      </div>
      <p className="shrink-0 border-surface-border border-t px-[18px] py-2.5 text-chrome-xs text-subtle">
        {t('hotkeys.footer')}
      </p>
    </ModalShell>
  )
}

function Group({ group }: { group: HotkeyGroup }) {
  const t = useT()
  return (
    <section className="min-w-0">
      <SectionLabel density="panel" gap="flush" as="h3">
        {t(group.titleKey)}
      </SectionLabel>
      <ul className="mt-1 flex flex-col gap-1.5">
        {group.entries.map(entry => (
          <Entry key={entry.actionKey} entry={entry} />
        ))}
      </ul>
    </section>
  )
}

function Entry({ entry }: { entry: HotkeyEntry }) {
  const t = useT()
  return (
    <li className="flex items-baseline gap-3 text-chrome-sm">
      <span className="min-w-0 flex-1 text-muted">{t(entry.actionKey)}</span>
      <span className="flex max-w-[60%] shrink-0 flex-wrap justify-end gap-1">
        {entry.keys.map(spec => (
          <KbdChip key={spec} combo={formatHotkey(spec, uiPlatform())} />
        ))}
      </span>
    </li>
  )
}

export function KbdChip({ combo }: { combo: string }) {
  return (
    <Kbd className="inline-flex h-control-sm min-w-control-sm items-center justify-center px-1.5">
      {combo}
    </Kbd>
  )
}

// Only keys that do something are listed.
function availableGroups(): HotkeyGroup[] {
  return HOTKEY_GROUPS.map(group => ({
    ...group,
    entries: group.entries.filter(({ actionKey }) => {
      const area = AREA_OF_GROUP[group.id] ?? AREA_OF_ACTION[actionKey]
      return !area || areaOf(area)
    }),
  })).filter(group => group.entries.length > 0)
}

const AREA_OF_GROUP: Partial<Record<string, AreaId>> = {
  editor: 'editor',
  code: 'code',
  diagram: 'diagram',
  calendar: 'calendar',
  search: 'search',
}

// Of the keys that hold everywhere. Those that aren't here belong to the window itself.
const AREA_OF_ACTION: Partial<Record<MessageKey, AreaId>> = {
  'hotkeys.global.search': 'search',
  'hotkeys.global.newPage': 'editor',
  'hotkeys.global.newDiagram': 'diagram',
  'hotkeys.global.newCodePage': 'editor',
  'hotkeys.global.fromFile': 'import',
  'hotkeys.global.sidebar': 'sidebar',
  'hotkeys.global.assistant': 'assistant',
  'hotkeys.global.expandPage': 'editor',
  'hotkeys.global.outline': 'editor',
  'hotkeys.global.splitTab': 'editor',
  'hotkeys.global.splitOrientation': 'editor',
  'hotkeys.global.focusPane': 'editor',
  'hotkeys.global.closeTab': 'editor',
  'hotkeys.global.reopenTab': 'editor',
  'hotkeys.global.cycleTab': 'editor',
  'hotkeys.global.gotoTab': 'editor',
  'hotkeys.global.navHistory': 'editor',
  'hotkeys.global.quickCapture': 'capture',
  'hotkeys.global.printPage': 'print',
}
