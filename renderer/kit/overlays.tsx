/*
 * Gives a column of buttons that bring up what can't be seen at rest: dialogs, toasts, a landing
 * flash, a capped list and a resizable panel. Overlays keeps which dialog is open, and the dialogs
 * are rendered throughout with an open flag rather than mounted on demand. The confirmation can
 * also be raised from within the settings dialog, which tests one dialog on top of another.
 * Nothing is deleted or saved: confirming just closes the dialog.
 */
import { SlidersHorizontal } from 'lucide-react'
import { useRef, useState } from 'react'
import {
  Button,
  ConfirmDialog,
  ESC_OWNER_ATTR,
  flashAnchorTarget,
  ICON_MD,
  Input,
  LIST_RENDER_CAP,
  ModalShell,
  PANEL_WIDTH,
  ResizeHandle,
  SectionLabel,
  Select,
  ShowMoreRow,
  useHorizontalResize,
  useListRenderCap,
  useToastStore,
} from '../ui'
import { useSample } from './samples'

type Dialog = 'settings' | 'confirm' | 'word' | null

export function Overlays() {
  const say = useSample()
  // Read through getState and not as a hook, so a new toast does not render this column again.
  const { push } = useToastStore.getState()
  // A single value, so opening one of these closes the others.
  const [dialog, setDialog] = useState<Dialog>(null)
  // Kept apart from dialog so that the confirmation can open over the settings. Going through
  // dialog = 'confirm' instead would close the settings beneath it.
  const [isAsking, setIsAsking] = useState(false)
  // Shared by the select in the settings and the one in the confirmation: a space chosen in either
  // shows in both.
  const [target, setTarget] = useState('forty')
  const flashed = useRef<HTMLButtonElement>(null)
  const close = () => setDialog(null)

  // The first ConfirmDialog serves two callers, and its handlers look at isAsking to tell them
  // apart. Raised from the settings, dialog is still 'settings', so an answer clears isAsking
  // alone and leads back there; raised from the column, it calls close. The rename field spreads
  // an object because JSX has no syntax for an attribute whose name is a constant.
  return (
    <>
      <SectionLabel density="tree">Dialogs</SectionLabel>
      <Row onClick={() => setDialog('settings')}>ModalShell</Row>
      <Row onClick={() => setDialog('confirm')}>ConfirmDialog</Row>
      <Row onClick={() => setDialog('word')}>ConfirmDialog, confirmWord</Row>
      <SectionLabel density="tree">Toasts</SectionLabel>
      <Row
        onClick={() =>
          push(say('Страница перемещена на доску', 'Page moved to the board'), 'info', {
            actions: [{ label: say('Отменить', 'Undo'), onClick: () => {} }],
          })
        }
      >
        info
      </Row>
      <Row onClick={() => push(say('Сохраните заметку', 'Save the note first'), 'warn')}>warn</Row>
      <Row onClick={() => push(say('Не удалось сохранить', 'Could not save'), 'error')}>error</Row>
      <Row
        onClick={() =>
          push(say('Ссылка скопирована', 'Link copied'), 'info', { variant: 'subtle' })
        }
      >
        subtle
      </Row>
      <SectionLabel density="tree">Landing flash</SectionLabel>
      <Button
        ref={flashed}
        size="sm"
        className="justify-start px-2 font-text"
        onClick={() => flashed.current && flashAnchorTarget(flashed.current)}
      >
        flashAnchorTarget
      </Button>
      <SectionLabel density="tree">Capped list</SectionLabel>
      <CappedList />
      <SectionLabel density="tree">Resize handle</SectionLabel>
      <ResizablePanel />

      <ModalShell
        open={dialog === 'settings'}
        onClose={close}
        closeOnBackdrop
        title={say('Настройки', 'Settings')}
        titleBar
        titleIcon={<SlidersHorizontal aria-hidden size={ICON_MD} className="text-subtle" />}
        className="max-w-[36rem]"
      >
        <div className="grid gap-3 p-5">
          <Input aria-label="name" defaultValue={say('Сорок трав', 'Forty Herbs')} />
          <Input aria-label="rename" placeholder="ESC_OWNER_ATTR" {...{ [ESC_OWNER_ATTR]: '' }} />
          <SpaceSelect value={target} onChange={setTarget} />
          <Button variant="outline" className="h-control-lg" onClick={() => setIsAsking(true)}>
            {say('Удалить спейс…', 'Delete space…')}
          </Button>
        </div>
      </ModalShell>

      <ConfirmDialog
        open={dialog === 'confirm' || isAsking}
        title={say('Удалить спейс «Ярмарка 2025»?', 'Delete the space “Fair 2025”?')}
        message={say(
          'Проекты и папки не удаляются — они переедут в выбранный спейс.',
          'Projects and folders are not deleted: they move to the chosen space.',
        )}
        confirmLabel={say('Удалить и перенести', 'Delete and move')}
        destructive
        onConfirm={isAsking ? () => setIsAsking(false) : close}
        onCancel={isAsking ? () => setIsAsking(false) : close}
      >
        <p className="mt-4 mb-1.5 text-chrome-xs text-subtle">
          {say('Куда перенести содержимое', 'Where the contents go')}
        </p>
        <SpaceSelect value={target} onChange={setTarget} />
      </ConfirmDialog>

      <ConfirmDialog
        open={dialog === 'word'}
        title={say('Стереть все данные?', 'Erase all data?')}
        message={say('Это нельзя отменить.\nКопии останутся.', 'This is final.\nBackups stay.')}
        confirmWord={say('СТЕРЕТЬ', 'ERASE')}
        destructive
        onConfirm={close}
        onCancel={close}
      />
    </>
  )
}

function Row({ children, onClick }: { children: string; onClick(): void }) {
  return (
    <Button size="sm" className="justify-start px-2 font-text" onClick={onClick}>
      {children}
    </Button>
  )
}

function SpaceSelect({ value, onChange }: { value: string; onChange(value: string): void }) {
  const say = useSample()
  return (
    <Select
      testId="space"
      ariaLabel={say('Спейс', 'Space')}
      value={value}
      onChange={onChange}
      options={[
        { value: 'forty', label: say('Сорок трав', 'Forty Herbs') },
        { value: 'home', label: say('Дом', 'Home') },
      ]}
    />
  )
}

/**
 * Made once for the module, so the hook in CappedList gets the same array on every render. It
 * holds the numbers 0 to 449.
 */
const ENTRIES = Array.from({ length: 450 }, (_, index) => index)

/**
 * Prints how many entries are visible out of 450 in place of the entries themselves. The row for
 * more goes away once hiddenCount reaches 0.
 */
function CappedList() {
  const { visible, hiddenCount, nextChunk, showMore } = useListRenderCap(
    ENTRIES,
    LIST_RENDER_CAP,
    'kit',
  )
  return (
    <div className="px-2 text-chrome-xs">
      {visible.length} / {ENTRIES.length}
      {hiddenCount > 0 && <ShowMoreRow count={nextChunk} onClick={showMore} className="ml-3" />}
    </div>
  )
}

function ResizablePanel() {
  const { min, max } = PANEL_WIDTH.sidebar
  // Held here and not in the panel's element, so it outlives the collapse: the panel opens again
  // at the last width the hook reported.
  const [width, setWidth] = useState(200)
  const [isCollapsed, setIsCollapsed] = useState(false)
  const { onPointerDown, collapsing } = useHorizontalResize({
    width,
    onWidthChange: setWidth,
    min,
    max,
    // Only sets the flag; the width is left alone.
    onCollapse: () => setIsCollapsed(true),
  })
  // Has to stay below the hooks: returning above them would change their number between renders,
  // which React does not allow.
  if (isCollapsed) return <Row onClick={() => setIsCollapsed(false)}>Open again</Row>
  return (
    <div
      className="relative z-10 grid h-16 place-items-center rounded-md bg-raised text-chrome-xs"
      style={{ width }}
    >
      {width} px
      <ResizeHandle side="right" onPointerDown={onPointerDown} collapsing={collapsing} />
    </div>
  )
}
