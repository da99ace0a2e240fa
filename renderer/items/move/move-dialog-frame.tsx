import type { KeyboardEvent, ReactNode } from 'react'
import { foldCase } from '../../../shared/text/fold-letters'
import { Button, DIALOG_BUTTON_CLASS, Input, isCutOff, ModalShell, setDomTip, useT } from '../../ui'

interface MoveDialogFrameProps {
  title: string
  notice?: string | undefined
  search: {
    placeholder: string
    value: string
    onChange(text: string): void
    // The list that it narrows, and the row that the keys lead to.
    listId: string
    activeId?: string | undefined
    onKeyDown?(event: KeyboardEvent): void
  }
  // Undefined: there is nothing to confirm.
  onConfirm: (() => void) | undefined
  onClose(): void
  // The list of places.
  children: ReactNode
}

// Asks where something shall go: a search field over a list that scrolls.
export function MoveDialogFrame(props: MoveDialogFrameProps) {
  const { title, notice, search, onConfirm, onClose, children } = props
  const t = useT()
  return (
    <ModalShell
      open
      title={title}
      titleBar
      closeOnBackdrop
      className="flex max-h-[min(420px,70vh)] max-w-[320px] flex-col overflow-hidden"
      onClose={onClose}
    >
      {/* The edges of field and rows lie in one line, and their words below the title. */}
      <div className="px-3 pt-3 pb-2">
        {notice && <p className="mb-2 px-2 text-chrome-xs text-muted">{notice}</p>}
        <Input
          type="search"
          autoFocus
          autoComplete="off"
          spellCheck={false}
          inputSize="sm"
          className="px-[7px]"
          placeholder={search.placeholder}
          aria-label={search.placeholder}
          aria-controls={search.listId}
          aria-activedescendant={search.activeId}
          value={search.value}
          onChange={event => search.onChange(event.target.value)}
          onKeyDown={search.onKeyDown}
        />
      </div>
      <div
        ref={keepHeight}
        className="list-fade min-h-0 flex-1 overflow-y-auto pb-2 pl-3 [scrollbar-gutter:stable]"
      >
        {children}
      </div>
      <div className="flex justify-end gap-2 border-surface-border border-t px-3 py-2.5">
        <Button className={DIALOG_BUTTON_CLASS} onClick={onClose}>
          {t('moveDialog.cancel')}
        </Button>
        <Button
          variant="primary"
          className={DIALOG_BUTTON_CLASS}
          disabled={!onConfirm}
          onClick={onConfirm}
        >
          {t('moveDialog.confirm')}
        </Button>
      </div>
    </ModalShell>
  )
}

// The dialog stays as it is while the search makes its list shorter.
function keepHeight(list: HTMLElement | null): void {
  if (list) list.style.flexBasis = `${list.offsetHeight}px`
}

// Of a long path the beginning gives way: the end is what tells two folders apart.
export function PathLabel({ children: path }: { children: string }) {
  const end = path.lastIndexOf(' / ')
  return (
    <span
      className="flex min-w-0 gap-1"
      onPointerEnter={({ currentTarget: element }) =>
        setDomTip(element, [...element.children].some(isCutOff) ? path : null)
      }
    >
      {end > 0 && <span className="shrink-100000 truncate">{path.slice(0, end + 1)}</span>}
      <span className="truncate">{end > 0 ? path.slice(end + 1) : path}</span>
    </span>
  )
}

export function filterByLabel<Option extends { label: string }>(
  options: readonly Option[],
  query: string,
): readonly Option[] {
  const wanted = foldCase(query.trim())
  return wanted ? options.filter(({ label }) => foldCase(label).includes(wanted)) : options
}
