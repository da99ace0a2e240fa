// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { useAppStore } from '../../shell'
import { connectPage } from '../../shell/testing'
import { TooltipProvider } from '../../ui'
import { ImportWizard } from './import-wizard'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
// Without layout no element has a box, and none could take the focus.
Element.prototype.getClientRects = () => [new DOMRect()] as unknown as DOMRectList

it('who presses Enter twice to import does not break it off', async () => {
  const counts = { pages: 1, textPages: 0, diagrams: 0, assets: 0, skipped: 0, alreadyImported: 0 }
  const project = { rootName: 'Заметки', resumeProjectId: null }
  const scan = { ...project, tree: [], counts, totalToImport: 1, runToken: 'run' }
  const answers: Record<string, unknown> = {
    'import:pick-folder': { token: 'folder' },
    'import:scan': scan,
    'import:run': new Promise(() => {}),
  }
  const page = connectPage(channel => answers[channel])
  useAppStore.getState().setImportWizardOpen(true)
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  const press = (name: string) =>
    act(async () => {
      const buttons = [...document.querySelectorAll('button')]
      const button = buttons.find(({ textContent }) => textContent?.startsWith(name))
      button?.focus()
      button?.click()
      await new Promise(resolve => setTimeout(resolve, 50))
    })
  await act(async () =>
    root.render(
      <TooltipProvider>
        <ImportWizard />
      </TooltipProvider>,
    ),
  )
  await press('Выбрать папку')
  await press('Импортировать')
  expect(page.sent.at(-1)?.channel).toBe('import:run')
  expect(document.querySelector('[role=progressbar]')).not.toBeNull()
  expect(document.activeElement?.tagName).not.toBe('BUTTON')
  await act(async () => root.unmount())
})
