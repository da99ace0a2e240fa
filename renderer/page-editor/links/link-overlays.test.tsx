// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { TooltipProvider } from '../../ui'
import { NOTE_BASE_FONT_PX } from '../core/active-format'
import { EditorSession } from '../editor/editor-session'
import { LinkOverlays } from './link-overlays'
import { linkTargetAtPos } from './link-ranges'

// React expects this flag wherever act is used.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

it('an address that is typed reaches its link, though others write before it', async () => {
  const link = '<a href="https://old.example/">сайт</a>'
  const session = new EditorSession(document.createElement('div'), {
    itemId: 'note-1',
    value: `<p>Наш ${link}</p>`,
    baseFontPx: NOTE_BASE_FONT_PX,
    undoCache: null,
    events: { onChange: () => {} },
    getScrollContainer: () => null,
  })
  const anchor = { left: 0, right: 0, top: 0, bottom: 0, width: 0 }
  // The text starts at 1 and "Наш " takes four places, so the link runs from 5 to 9 and 6 lies
  // within it.
  const target = linkTargetAtPos(session.view.state, 6)
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  await act(async () =>
    root.render(
      <TooltipProvider>
        <LinkOverlays session={session} popover={{ anchor, target }} onPopover={() => {}} />
      </TooltipProvider>,
    ),
  )
  // The new paragraph has 12 letters and two edges, which moves the link from 5 to 19. Saving at
  // the old place would find no link there.
  await act(async () => session.showValue(`<p>Чужое начало</p><p>Наш ${link}</p>`))
  // The address field takes the focus by itself when the popover opens.
  const field = document.activeElement as HTMLInputElement
  await act(async () => {
    // React keeps track of values set on the element itself. The setter of the prototype goes past
    // that, so the input event counts as a change.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(
      field,
      'https://new.example/',
    )
    field.dispatchEvent(new Event('input', { bubbles: true }))
  })
  await act(async () => {
    field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
  })
  expect(session.getValue()).toContain('href="https://new.example/"')
  // Unmounting gives back the kept place through the view, so the session has to outlive the
  // components.
  await act(async () => root.unmount())
  session.destroy()
})
