// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { startTestBackend } from '../../../backend/testing'
import { useProjectsStore, useTreeStore } from '../../projects'
import { revealInSidebar } from '../../shell'
import { useSidebarStore } from '../sidebar-store'
import type { SidebarTree } from './sidebar-tree'
import { useSidebarFollowing } from './use-sidebar-following'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

function Sidebar() {
  const activeProjects = useProjectsStore(({ projects }) => projects)
  const nowhere = { itemId: null, projectId: null, folderId: null }
  useSidebarFollowing({ activeProjects } as SidebarTree, nowhere, false)
  return null
}

it('a project that is opened before the tree knows it is unfolded when its pages come', async () => {
  const backend = startTestBackend()
  const root = createRoot(document.createElement('div'))
  const read = () => useProjectsStore.setState({ projects: backend.invoke('projects:list') })
  const readPages = () => useTreeStore.setState({ tree: backend.invoke('sidebar:today') })
  await act(async () => {
    read()
    readPages()
    root.render(<Sidebar />)
  })
  const { id } = backend.invoke('projects:create', { name: 'Квартира' })
  await act(async () => revealInSidebar({ projectId: id, folderId: null }))
  await act(async () => read())
  // Otherwise they would come below the edge that it was scrolled to.
  expect(useSidebarStore.getState().ui.expandedProjects).toEqual([])
  await act(async () => readPages())
  expect(useSidebarStore.getState().ui.expandedProjects).toEqual([id])
  await act(async () => root.unmount())
  await backend.close()
})
