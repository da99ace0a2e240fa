// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { shieldPage } from './shield'

it('shields what is there and what comes later, and frees only that', async () => {
  document.body.innerHTML = `
    <div id="page"><button>Page</button></div>
    <div id="behind"></div>
    <div id="screen"><textarea></textarea><input /></div>`
  const part = (id: string) => document.getElementById(id) as HTMLElement
  const isInert = (id: string) => part(id).inert === true
  part('behind').inert = true
  part('page').querySelector('button')?.focus()

  const stop = shieldPage(part('screen'))
  expect(['page', 'behind', 'screen'].map(isInert)).toEqual([true, true, false])
  expect(document.activeElement?.tagName).toBe('INPUT')

  const toast = document.createElement('div')
  document.body.append(toast)
  await vi.waitFor(() => expect(toast.inert).toBe(true))

  stop()
  expect([...['page', 'behind'].map(isInert), toast.inert]).toEqual([false, true, false])
})
