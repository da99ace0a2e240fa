// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { startTestBackend } from '../../../backend/testing'
import { itemOperations, useItemsStore } from '../../items'
import { useAppStore } from '../../shell'
import { connectPage } from '../../shell/testing'
import { PageSuggestions } from './page-suggestions'

// React expects this flag wherever act is used, and warns about updates without it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

/**
 * Reads only the first span of each button, which holds the title; the place name and the hint are
 * later spans. Unmounting before the return keeps one call's component from reacting to the stores
 * during the next.
 */
async function offered(itemId: string, query: string): Promise<string[]> {
  const container = document.createElement('div')
  const root = createRoot(container)
  await act(async () =>
    root.render(<PageSuggestions itemId={itemId} query={query} onPick={() => {}} />),
  )
  const titles = Array.from(container.querySelectorAll('button span:first-of-type'))
  await act(async () => root.unmount())
  return titles.map(title => title.textContent)
}

it('offers the pages beside the own one, whichever project is chosen in the tree', async () => {
  const backend = startTestBackend()
  connectPage((channel, payload) => backend.request(channel, payload))
  const garden = backend.invoke('projects:create', { name: 'Сад' })
  const [own] = ['Грядки', 'Теплица'].map(title =>
    backend.invoke('items:create', { type: 'note', title, project_id: garden.id }),
  )
  // Another project is chosen on purpose: with an empty query the offer has to come from the
  // project of the page itself.
  useAppStore.getState().setCurrentProjectId(backend.projectId)
  await itemOperations.fetchItems()
  // The component finds its project by looking the page up in the store, so the page has to be
  // there before rendering.
  useItemsStore.getState().updateLocal(own!)
  expect(await offered(own!.id, '')).toContain('@Теплица')
  await backend.close()
})

it('offers first what is called as was typed, however many newer pages have the word', async () => {
  const backend = startTestBackend()
  connectPage((channel, payload) => backend.request(channel, payload))
  // The best matches are made first and are therefore the oldest; by age alone, the six later
  // pages would fill the whole list.
  const titles = ['Анна', 'Анна, 1901', ...Array(6).fill('Тётя Анна')]
  for (const title of titles) {
    backend.clock.pass(1000)
    backend.invoke('items:create', { type: 'note', title, project_id: backend.projectId })
  }
  const newest = Array(4).fill('@Тётя Анна')
  // Two close matches and four of the six others make up the cap of six. The empty item id does no
  // harm, as a typed word isn't bound to a project.
  expect(await offered('', 'анна')).toEqual(['@Анна', '@Анна, 1901', ...newest])
  await backend.close()
})
