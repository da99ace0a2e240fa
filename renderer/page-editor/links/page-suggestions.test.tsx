// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { startTestBackend } from '../../../backend/testing'
import { itemOperations, useItemsStore } from '../../items'
import { useAppStore } from '../../shell'
import { connectPage } from '../../shell/testing'
import { PageSuggestions } from './page-suggestions'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

it('offers the pages beside the own one, whichever project is chosen in the tree', async () => {
  const backend = startTestBackend()
  connectPage((channel, payload) => backend.request(channel, payload))
  const garden = backend.invoke('projects:create', { name: 'Сад' })
  const [own] = ['Грядки', 'Теплица'].map(title =>
    backend.invoke('items:create', { type: 'note', title, project_id: garden.id }),
  )
  useAppStore.getState().setCurrentProjectId(backend.projectId)
  await itemOperations.fetchItems()
  useItemsStore.getState().updateLocal(own!)

  const container = document.createElement('div')
  const root = createRoot(container)
  await act(async () =>
    root.render(<PageSuggestions itemId={own!.id} query="" onPick={() => {}} />),
  )
  expect(container.textContent).toContain('Теплица')
  await act(async () => root.unmount())
  await backend.close()
})
