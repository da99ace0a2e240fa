/*
 * Draws a modal list of keyboard shortcuts while the app store says the sheet is open. Each render
 * of the open sheet works out the groups afresh from the registered areas: entries that no area
 * backs are dropped, the redo entry is folded into the line of undo, and groups left empty vanish.
 * What remains is passed down as props, from group to entry to one chip for each key. The store
 * alone holds the open state, and closing the modal writes it back there.
 */
import { Keyboard } from 'lucide-react'
import type { MessageKey } from '../../shared/messages'
import { allAreas, HOTKEY_GROUPS, type HotkeyEntry, type HotkeyGroup, useAppStore } from '../shell'
import { cn, formatHotkey, ICON_MD, Kbd, ModalShell, SectionLabel, uiPlatform, useT } from '../ui'

// With any modifier.
export function matchesCheatSheetHotkey(event: Pick<KeyboardEvent, 'key'>): boolean {
  return event.key === 'F1'
}

export function HotkeyCheatSheet() {
  const t = useT()
  const isOpen = useAppStore(state => state.cheatSheetOpen)
  const setCheatSheetOpen = useAppStore(state => state.setCheatSheetOpen)
  // The hooks have to stay above this return, since React needs the same hooks in the same order
  // on each render. The groups below it are only worked out while the sheet is open.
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
        ref={takeFocus}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: arrow keys scroll what has the focus
        tabIndex={0}
        className="list-fade min-h-0 overflow-y-auto px-5 py-4 outline-none"
      >
        <div className={cn('-mb-6 gap-8', !isSingle && 'sm:columns-2')}>
          {groups.map(group => (
            <Group key={group.id} group={group} />
          ))}
        </div>
      </div>
      <p className="shrink-0 border-surface-border border-t px-5 py-2.5 text-chrome-xs text-subtle">
        {t('hotkeys.footer')}
      </p>
    </ModalShell>
  )
}

// The list is longer than most windows are high: the arrows scroll it at once.
function takeFocus(list: HTMLElement | null): void {
  // React passes null when the element goes away, hence the optional call. The function stands at
  // module level so that its identity never changes: an inline one would be called again on each
  // render and pull the focus back to the list.
  list?.focus()
}

function Group({ group }: { group: HotkeyGroup }) {
  const t = useT()
  return (
    <section className="break-inside-avoid pb-6">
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

function KbdChip({ combo }: { combo: string }) {
  return (
    <Kbd className="inline-flex h-control-sm min-w-control-sm items-center justify-center px-1.5">
      {combo}
    </Kbd>
  )
}

// Only keys that do something are listed.
function availableGroups(): HotkeyGroup[] {
  const areas = allAreas()
  const hotkeys = areas.flatMap(area => area.hotkeys ?? [])
  // A hotkey without isOffered gives undefined here and is kept. Only an explicit false drops it.
  const offered = hotkeys.filter(hotkey => hotkey.isOffered?.() !== false)
  const actions = new Set<MessageKey>(offered.map(hotkey => hotkey.action))
  // An area that names a group as its own brings in the entries of that group without declaring a
  // hotkey for each.
  const ownGroups = new Set(areas.map(area => area.keyGroup))
  return HOTKEY_GROUPS.map(group => ({
    ...group,
    entries: joinRedo(
      group.entries.filter(
        ({ actionKey }) =>
          ownGroups.has(group.id) || actions.has(actionKey) || ALWAYS.includes(actionKey),
      ),
    ),
  })).filter(group => group.entries.length > 0)
}

// The second key for "redo" stands in the line that names the first one.
function joinRedo(entries: readonly HotkeyEntry[]): HotkeyEntry[] {
  // When redo was filtered out before, this is undefined and the steps below change nothing.
  // Otherwise undo's line with keys [A] and redo's with [B] become one line with [A, B], in a copy
  // that leaves the shared table as it was.
  const redo = entries.find(({ actionKey }) => actionKey === 'hotkeys.editor.redo')
  return entries
    .filter(entry => entry !== redo)
    .map(entry =>
      redo && entry.actionKey === 'hotkeys.editor.undoRedo'
        ? { ...entry, keys: [...entry.keys, ...redo.keys] }
        : entry,
    )
}

// Bound by no area alone.
const ALWAYS: readonly MessageKey[] = ['hotkeys.global.escLadder']
