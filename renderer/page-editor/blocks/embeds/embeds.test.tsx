// @vitest-environment jsdom
import type { EditorView } from 'prosemirror-view'
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { connectPage } from '../../../shell/testing'
import { setEmbedMount } from './embed-mounts'
import { Embeds } from './embeds'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

it.each([
  ['page', 'Страница удалена'],
  ['diagram', 'Схема удалена'],
] as const)('says of a %s that it was deleted', async (kind, text) => {
  connectPage(() => null)
  // It only tells whose embeds are meant.
  const view = {} as EditorView
  const place = document.createElement('div')
  setEmbedMount({ place, view, kind, itemId: `deleted ${kind}` })
  const root = createRoot(document.createElement('div'))
  await act(async () => root.render(<Embeds view={view} />))
  expect(place.textContent).toBe(text)
  await act(async () => root.unmount())
})
