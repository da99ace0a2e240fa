// @vitest-environment jsdom
import type { EditorView } from 'prosemirror-view'
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { connectPage } from '../../../shell/testing'
import { openPage } from '../../editor/testing'
import { setEmbedMount } from './embed-mounts'
import { Embeds } from './embeds'

// React looks at this global before it lets act run its updates; without it, it warns that the
// environment does not support act.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

it.each([
  ['page', 'Страница удалена'],
  ['diagram', 'Схема удалена'],
] as const)('says of a %s that it was deleted', async (kind, text) => {
  connectPage(() => null)
  // It only tells whose embeds are meant.
  const view = {} as EditorView
  const place = document.createElement('div')
  // The id differs by kind, so what one case leaves in the item cache is not read by the other.
  setEmbedMount({ place, view, kind, itemId: `deleted ${kind}` })
  const root = createRoot(document.createElement('div'))
  await act(async () => root.render(<Embeds view={view} />))
  expect(place.textContent).toBe(text)
  await act(async () => root.unmount())
})

it('takes what is dropped beside itself, but not its own words', () => {
  connectPage(() => null)
  const { view } = openPage('<div class="note-page-embed" data-page-id="n_1"></div><p>а</p>')
  // jsdom lays nothing out, so the lookup by coordinates is replaced; null means no place under
  // the pointer.
  vi.spyOn(view, 'posAtCoords').mockReturnValue(null)
  const shown = view.dom.querySelector('.note-page-embed-mount')
  // dispatchEvent gives false once a handler has prevented the event, so true here means that the
  // drag was taken. A missing mount would give true as well, and fail after dragstart.
  const drag = (type: string) =>
    !shown?.dispatchEvent(new Event(type, { bubbles: true, cancelable: true }))
  expect(drag('dragover')).toBe(true)
  drag('dragstart')
  expect(drag('dragover')).toBe(false)
  drag('dragend')
  expect(drag('dragover')).toBe(true)
  view.destroy()
})
