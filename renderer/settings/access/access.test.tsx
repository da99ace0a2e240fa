// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { freePort } from '../../../backend/local-server/testing'
import { startTestBackend, type TestBackend } from '../../../backend/testing'
import type { TodayData } from '../../../shared/items/lists'
import { useProjectsStore, useTreeStore } from '../../projects'
import { connectPage } from '../../shell/testing'
import { useToastStore } from '../../ui'
import { ExternalAccessSettings } from './external-access-tab'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

let app: TestBackend
let page: ReturnType<typeof connectPage>
let root: Root

beforeEach(async () => {
  // Both channels get ports that are free at this moment, so a running program doesn't hold them
  // already.
  const [api, mcp] = [await freePort(), await freePort()]
  app = startTestBackend({ settings: { api: { port: api }, mcp: { port: mcp } } })
  await app.invoke('ingress:config-set', { enabled: true })
  await app.invoke('mcp:set-enabled', { enabled: true })
  // Project boxes stay disabled while there is no token, so one must exist before the first press.
  app.invoke('ingress:issue-token')
  // The page is connected before the first render, because the settings ask for their status as
  // soon as they mount.
  page = connectPage(app.request)
  useProjectsStore.setState({ projects: app.invoke('projects:list') })
  root = createRoot(document.body.appendChild(document.createElement('div')))
  await act(async () => root.render(<ExternalAccessSettings />))
})
afterEach(async () => {
  // Removing the page can still send a port that was typed, so the backend closes after it.
  await act(async () => root.unmount())
  document.body.replaceChildren()
  await app.close()
})

const card = (name: string) => document.querySelector(`section[aria-label="${name}"]`)
/**
 * The card's switch stands before its content and is a checkbox too, so slice(1) leaves the rows
 * below it, and index 0 is the first of them.
 */
const boxes = (name: string) =>
  [...(card(name)?.querySelectorAll<HTMLInputElement>('input[type=checkbox]') ?? [])].slice(1)
const click = (element: HTMLElement | undefined) => act(async () => element?.click())
const button = (name: string) =>
  [...document.querySelectorAll('button')].find(each => each.textContent === name)

it('takes back a grant that the backend refused, and says why', async () => {
  const project = () => boxes('Приём захватов')[0]
  // Another window has made a new token meanwhile.
  app.invoke('ingress:issue-token')
  // The page still holds the credential epoch of the first token. The refusal makes it read the
  // status again, which brings the new epoch, so the same press succeeds the second time.
  await click(project())
  expect(project()?.checked).toBe(false)
  expect(document.body.textContent).toContain('Токен был перевыпущен')
  await click(project())
  expect(project()?.checked).toBe(true)
  expect(app.invoke('ingress:status').grantedProjectIds).toEqual([app.projectId])
})

it('says the space beside projects of one name, so that no other client opens to a program', async () => {
  const folders = [{ id: 'cafe', name: 'Кафе', sort_order: 0 }]
  const [own] = app.invoke('projects:list')
  // The copy differs in id and folder alone, so the space behind the name is what tells the two
  // apart.
  const projects = own ? [own, { ...own, id: 'cafe-site', folder_id: 'cafe' }] : []
  await act(async () => {
    useTreeStore.setState({ tree: { folders } as TodayData })
    useProjectsStore.setState({ projects })
  })
  const names = boxes('Приём захватов').map(box => box.closest('label')?.textContent)
  expect(names).toEqual([`${own?.name} · Основной`, `${own?.name} · Кафе`])
})

it('never shows access as withdrawn that is still given', async () => {
  const everything = () => boxes('MCP-сервер')[0]
  await click(everything())
  expect(app.invoke('mcp:grants-get').grantAll).toBe(true)
  // From here the request fails while the backend keeps the grant, so the box has to stay checked.
  page.failing.add('mcp:set-grant-all')
  await click(everything())
  expect(everything()?.checked).toBe(true)
  expect(useToastStore.getState().toasts.map(({ message }) => message)).toEqual([
    'Связь прервалась',
  ])
})

it('makes one token, however often the button is pressed', async () => {
  await click(button('Выпустить новый токен'))
  // One turn of the microtask queue lies between the presses, and the confirming button must be
  // disabled by then.
  await act(async () => {
    button('Выпустить новый')?.click()
    await Promise.resolve()
    button('Выпустить новый')?.click()
  })
  expect(page.sent.filter(({ channel }) => channel === 'ingress:issue-token')).toHaveLength(1)
})

it('takes a port that was being typed when the dialog closed', async () => {
  const port = await freePort()
  const field = document.querySelector<HTMLInputElement>('input[type=number]')
  await act(async () => {
    // React listens to the value's own setter.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field, port)
    field?.dispatchEvent(new Event('input', { bubbles: true }))
  })
  // The field goes without a blur, so its removal has to send the port.
  await act(async () => root.render(null))
  // Nothing awaits that request, hence the polling.
  await expect.poll(() => app.invoke('ingress:status').port).toBe(port)
})
