// @vitest-environment jsdom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { registerArea, useAppStore, useBuildInfoStore } from '../shell'
import { connectPage } from '../shell/testing'
import { ConfirmDialog, ESC_OWNER_ATTR, Popover, useToastStore } from '../ui'
import { OnboardingWelcome } from './onboarding-welcome'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
// Gives the card its import button, and the store flag shows that the command ran. No workspace
// area is registered here, so the primary button offers to close.
registerArea({
  id: 'transfer',
  commands: { importNotes: () => useAppStore.getState().setImportWizardOpen(true) },
})

const app = useAppStore.getState
let root: Root
let page: ReturnType<typeof connectPage>

beforeEach(() => {
  page = connectPage(() => undefined)
  root = createRoot(document.body.appendChild(document.createElement('div')))
  // The second argument replaces the state instead of merging, so no flag set by one test reaches
  // the next.
  useAppStore.setState(useAppStore.getInitialState(), true)
  useBuildInfoStore.setState({ appVersion: '1.4.0' })
})
afterEach(() => {
  // React takes down its own tree and portals first. Clearing the body then removes the container
  // and any field a test has added.
  act(() => root.unmount())
  document.body.replaceChildren()
})

/**
 * Shows the card by the same store stage as the real wrapper, but lets a test choose how the
 * seeding ends.
 */
function Welcome({ onSeedDemo = async () => true }: { onSeedDemo?: () => Promise<boolean> }) {
  const isShown = useAppStore(state => state.onboardingStage === 'welcome')
  return isShown && <OnboardingWelcome onSeedDemo={onSeedDemo} demoPresent={false} />
}

async function greet(options: { onSeedDemo?: () => Promise<boolean>; again?: boolean } = {}) {
  // The stage is set before the render, so the card is there from the first draw and its focus
  // effect runs inside act.
  app().setOnboardingStage('welcome', options.again)
  await act(async () => root.render(<Welcome {...options} />))
}

async function pressEscape(target: Element = document.body) {
  const event = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true })
  await act(async () => void target.dispatchEvent(event))
}

/**
 * Looks for the exact text. A button that isn't found is passed over silently, so the expectations
 * that follow have to notice it.
 */
const click = (text: string) =>
  act(async () =>
    [...document.querySelectorAll('button')].find(each => each.textContent === text)?.click(),
  )

const saved = () =>
  page.sent.filter(({ channel }) => channel === 'settings:save').map(({ payload }) => payload)

it('takes the keyboard from nobody who is writing already', async () => {
  const page = document.body.appendChild(document.createElement('textarea'))
  page.focus()
  await greet()
  expect(document.activeElement).toBe(page)
  await pressEscape()
  // Whoever asks for it again gets there by a key.
  await greet({ again: true })
  // The textarea still had the focus, yet on a re-entry the card takes it.
  expect(document.activeElement?.textContent).toBe('Закрыть')
  await pressEscape()
  page.remove()
  await greet()
  // Removing the focused textarea puts the focus back on the body, which isn't editable, so the
  // button may have it.
  expect(document.activeElement?.tagName).toBe('BUTTON')
})

describe('Escape', () => {
  it('ends the welcome and reaches nothing else', async () => {
    const other = vi.fn()
    // Listens on the window in the bubble phase, which comes after the card's capturing listener
    // on the document. A key stopped there never arrives here.
    window.addEventListener('keydown', other)
    await greet()
    await pressEscape()
    window.removeEventListener('keydown', other)
    expect(app().onboardingStage).toBeNull()
    expect(other).not.toHaveBeenCalled()
  })

  it.each(['searchOpen', 'cheatSheetOpen', 'settingsOpen', 'importWizardOpen'] as const)(
    'belongs to what is open above the card: %s',
    async flag => {
      await greet()
      // No new render is needed: the key handler reads these flags from the store at the moment of
      // the key.
      useAppStore.setState({ [flag]: true })
      await pressEscape()
      expect(app().onboardingStage).toBe('welcome')
      useAppStore.setState({ [flag]: false })
      await pressEscape()
      expect(app().onboardingStage).toBeNull()
    },
  )

  it('closes a dialog first', async () => {
    const cancel = vi.fn()
    await greet()
    await act(async () =>
      root.render(
        <>
          <Welcome />
          <ConfirmDialog
            open
            title="?"
            message=""
            confirmLabel="Да"
            onConfirm={vi.fn()}
            onCancel={cancel}
          />
        </>,
      ),
    )
    await pressEscape()
    expect(cancel).toHaveBeenCalledOnce()
    expect(app().onboardingStage).toBe('welcome')
  })

  it('closes an open menu first', async () => {
    const change = vi.fn()
    await greet()
    await act(async () =>
      root.render(
        <>
          <Welcome />
          <Popover open onOpenChange={change} label="Меню" trigger={<button type="button" />}>
            …
          </Popover>
        </>,
      ),
    )
    await pressEscape()
    expect(change).toHaveBeenCalledWith(false)
    expect(app().onboardingStage).toBe('welcome')
  })

  it('stays with a name that is being typed', async () => {
    await greet()
    const field = document.body.appendChild(document.createElement('input'))
    // The key is sent from the field itself, because the mark is looked up from the event's
    // target.
    field.setAttribute(ESC_OWNER_ATTR, '')
    await pressEscape(field)
    expect(app().onboardingStage).toBe('welcome')
  })

  it('waits for the demo like the button, and all is written once', async () => {
    // Takes over the promise's resolver, so the seeding stays pending until the test ends it.
    let finish = (_isSeeded: boolean) => {}
    await greet({
      onSeedDemo: () =>
        new Promise(resolve => {
          finish = resolve
        }),
    })
    await click('Посмотреть на примере')
    await pressEscape()
    expect(app().onboardingStage).toBe('welcome')
    // Import ends the welcome while the demo is still being made. When the seeding then succeeds,
    // completing a second time finds the stage already null and returns, hence a single save.
    await click('Импортировать заметки…')
    expect(app()).toMatchObject({ onboardingStage: null, importWizardOpen: true })
    await act(async () => finish(true))
    expect(saved()).toHaveLength(1)
  })
})

describe('what is remembered', () => {
  it('the first time: this version needs no news', async () => {
    await greet()
    await pressEscape()
    // The version goes out in the same save as the flag, so no stamp is left pending.
    expect(saved()).toEqual([{ onboardingComplete: true, changelogSeenVersion: '1.4.0' }])
    expect(app()).toMatchObject({ onboardedThisSession: true, changelogStampPending: false })
  })

  it('the version follows when it is not known yet', async () => {
    // With no version to write, the save carries the flag alone and the store notes that the stamp
    // is still owed.
    useBuildInfoStore.setState({ appVersion: null })
    await greet()
    await pressEscape()
    expect(saved()).toEqual([{ onboardingComplete: true }])
    expect(app().changelogStampPending).toBe(true)
  })

  it('later on: nothing about versions', async () => {
    // The version is known here, but a re-entry leaves it out and doesn't mark the session either.
    await greet({ again: true })
    await pressEscape()
    expect(saved()).toEqual([{ onboardingComplete: true }])
    expect(app().onboardedThisSession).toBe(false)
  })

  it('a failure is told, and the card stays closed', async () => {
    // The stage is cleared before the save is sent, so the failure can only add a toast.
    page.failing.add('settings:save')
    await greet()
    await pressEscape()
    expect(app().onboardingStage).toBeNull()
    expect(useToastStore.getState().toasts.at(-1)?.message).toBe(
      'Не удалось сохранить настройку онбординга',
    )
  })
})

it('stays when the demo could not be made', async () => {
  // A false result never reaches the completing step: the stage stays and nothing is saved.
  await greet({ onSeedDemo: async () => false })
  await click('Посмотреть на примере')
  expect(app().onboardingStage).toBe('welcome')
  expect(saved()).toEqual([])
})
