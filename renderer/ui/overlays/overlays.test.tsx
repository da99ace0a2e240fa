// @vitest-environment jsdom
import { act, type ReactNode, useState } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { Input } from '../controls'
import { followFocus, giveFocusBack, rememberHeir } from '../focus'
import { MENU_ITEM_CLASS, MENU_SELECTED_CLASS } from '../recipes'
import { Select } from '../select'
import { ConfirmDialog } from './confirm-dialog'
import { ESC_OWNER_ATTR, isAnyModalOpen, MENU_EXIT_MS } from './escape-stack'
import { ModalShell } from './modal-shell'
import { PointMenu } from './point-menu'
import { Popover } from './popover'

// React looks for this flag when act() is used and warns that the environment is not set up for it
// when it is missing.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
// jsdom has no scrollIntoView, so code that brings a row into view would throw here.
Element.prototype.scrollIntoView = () => {}
// Without layout no element has a box, and none could take the focus.
Element.prototype.getClientRects = () => [new DOMRect()] as unknown as DOMRectList

let root: Root
// The fake clock has to be in place before anything is drawn: a timer that a component starts
// earlier would run on real time, and press() could not move it on.
beforeEach(() => {
  vi.useFakeTimers()
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterEach(() => {
  // Unmounting comes first, while React still owns the nodes. Its effect cleanups take the open
  // layers out of the list in escape-stack, which lives as long as the module; a layer left there
  // would stay on top in the next test and swallow its Escape.
  act(() => root.unmount())
  document.body.replaceChildren()
  vi.useRealTimers()
})

/**
 * Sends only a keydown, to whatever has the focus, and no keyup. The guard that a closed dialog
 * leaves on the window therefore stays until the next press that is not a repeat. The event is
 * returned so that a test can read defaultPrevented.
 */
function press(key: string, repeat = false): KeyboardEvent {
  const event = new KeyboardEvent('keydown', { key, repeat, bubbles: true, cancelable: true })
  act(() => void (document.activeElement ?? document.body).dispatchEvent(event))
  // A second act(), because the fade timer is started by an effect that the first one flushes.
  // After these 80 ms a closed menu is really out of the document and not just fading.
  act(() => void vi.advanceTimersByTime(MENU_EXIT_MS))
  return event
}

/**
 * An aria-label goes before the text, as it does for a screen reader, and the whole name must
 * match. With several matches the first in document order wins. A missing button throws at once,
 * so the test fails where the name is wrong.
 */
function button(name: string): HTMLButtonElement {
  const found = [...document.querySelectorAll('button')].find(
    element => (element.getAttribute('aria-label') ?? element.textContent) === name,
  )
  if (!found) throw new Error(`No button "${name}"`)
  return found
}

function click(name: string) {
  const target = button(name)
  act(() => {
    // Unlike a real press, click() does not move the focus. Without this line a dialog would find
    // the focus elsewhere when it opens and have the wrong element to give it back to.
    target.focus()
    target.click()
  })
  act(() => void vi.advanceTimersByTime(MENU_EXIT_MS))
}

/**
 * In document order, which is also the order of opening, since each ModalShell is appended to the
 * body when it opens.
 */
const titles = () => [...document.querySelectorAll('[role=dialog] h2')].map(h2 => h2.textContent)

/**
 * Nested inside another Dialog it is a child of that one for React but its neighbour in the DOM.
 * It exists only while the outer one is open, so closing the outer one drops its state too.
 */
function Dialog({ name, children }: { name: string; children?: ReactNode }) {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <button type="button" onClick={() => setIsOpen(true)}>
        Open {name}
      </button>
      <ModalShell open={isOpen} title={name} titleBar onClose={() => setIsOpen(false)}>
        {children}
      </ModalShell>
    </>
  )
}

/**
 * Closing the inner dialog leads to 'done', which removes the Protect button in the same update.
 * The inner one thus has no opener left to return to, while the outer one stays open throughout.
 */
function Protection() {
  const [shown, setShown] = useState<'offer' | 'question' | 'done'>('offer')
  return (
    <ModalShell open onClose={() => {}}>
      {shown !== 'done' && (
        <button type="button" onClick={() => setShown('question')}>
          Protect
        </button>
      )}
      <ModalShell open={shown === 'question'} onClose={() => setShown('done')}>
        <Input />
      </ModalShell>
    </ModalShell>
  )
}

/**
 * The opener leaves in the very commit that brings the dialog, so the focus it had is lost just as
 * the dialog wants to take it.
 */
function Replacing() {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      {!isOpen && (
        <button type="button" onClick={() => setIsOpen(true)}>
          Replace
        </button>
      )}
      <ModalShell open={isOpen} onClose={() => setIsOpen(false)}>
        <button type="button">Inside</button>
      </ModalShell>
    </>
  )
}

/**
 * One state holds both surfaces, so the menu with its pressed row goes in the same update that
 * opens the dialog. What should get the focus back is Card, two steps earlier, and not the Delete
 * row.
 */
function DeleteMenu() {
  const [shown, setShown] = useState<'menu' | 'dialog' | null>(null)
  return (
    <>
      <button type="button" onClick={() => setShown('menu')}>
        Card
      </button>
      {shown === 'menu' && (
        <PointMenu anchor={{ x: 0, y: 0 }} layers={[1, 2]} onClose={() => setShown(null)}>
          <button type="button" onClick={() => setShown('dialog')}>
            Delete
          </button>
        </PointMenu>
      )}
      <ModalShell open={shown === 'dialog'} onClose={() => setShown(null)}>
        <Input />
      </ModalShell>
    </>
  )
}

/**
 * The same path as in DeleteMenu, but through a Popover, and with a field that React focuses by
 * itself while it commits the dialog.
 */
function RenameMenu() {
  const [shown, setShown] = useState<'menu' | 'dialog' | null>(null)
  return (
    <>
      <Popover
        label="Menu"
        open={shown === 'menu'}
        onOpenChange={open => setShown(open ? 'menu' : null)}
        trigger={<button type="button">Menu</button>}
      >
        <button type="button" onClick={() => setShown('dialog')}>
          Rename
        </button>
      </Popover>
      <ModalShell open={shown === 'dialog'} onClose={() => setShown(null)}>
        <Input autoFocus />
      </ModalShell>
    </>
  )
}

it('keeps the key that has closed a dialog from what lies below, until it is released', () => {
  const below = vi.fn()
  act(() =>
    root.render(
      // biome-ignore lint/a11y/noStaticElementInteractions: it only listens
      <div onKeyDown={below}>
        <Dialog name="a" />
      </div>,
    ),
  )
  click('Open a')
  press('Escape')
  // The repeat is stopped at the window, before it gets to the page. The next press is a new one:
  // the guard removes itself and lets it through.
  expect(press('Escape', true).defaultPrevented).toBe(true)
  expect(below).not.toHaveBeenCalled()
  press('Escape')
  // Once over all three presses. It also needs the focus to be back on "Open a", which lies inside
  // the listening element; a key sent to the body would never reach it.
  expect(below).toHaveBeenCalledOnce()
})

it('a dialog has the keyboard also when it takes the place of what opened it', () => {
  act(() => root.render(<Replacing />))
  click('Replace')
  expect(document.activeElement).toBe(button('Inside'))
})

describe('Escape', () => {
  // Both dialogs listen on the document, and the outer one, added first, hears the key first. It
  // passes because it is not the last layer; the inner one then closes and stops the event.
  it('closes one dialog at a time and gives the focus back each time', () => {
    act(() =>
      root.render(
        <Dialog name="outer">
          <Dialog name="inner" />
        </Dialog>,
      ),
    )
    click('Open outer')
    click('Open inner')
    expect(titles()).toEqual(['outer', 'inner'])

    press('Escape')
    expect(titles()).toEqual(['outer'])
    expect(document.activeElement).toBe(button('Open inner'))
    expect(isAnyModalOpen()).toBe(true)

    press('Escape')
    expect(titles()).toEqual([])
    expect(document.activeElement).toBe(button('Open outer'))
    expect(isAnyModalOpen()).toBe(false)
  })

  it('closes a popover before the dialog around it, wherever the focus is', () => {
    act(() =>
      root.render(
        <Dialog name="outer">
          <Popover label="Menu" trigger={<button type="button">Menu</button>}>
            Rows
          </Popover>
        </Dialog>,
      ),
    )
    click('Open outer')
    // The focus stays on the trigger, which is inside the dialog but outside the popover's panel.
    // The dialog's check for a target in a popover does not help here; only the order of the
    // layers keeps it open.
    click('Menu')
    expect(document.querySelector('[data-floating-popover]')).not.toBeNull()

    press('Escape')
    expect(document.querySelector('[data-floating-popover]')).toBeNull()
    expect(titles()).toEqual(['outer'])
  })

  it('is left to an element that handles it itself', () => {
    act(() =>
      root.render(
        <Dialog name="outer">
          <input {...{ [ESC_OWNER_ATTR]: '' }} />
        </Dialog>,
      ),
    )
    click('Open outer')
    document.querySelector('input')?.focus()
    // Not prevented means that the dialog returned before it touched the event, so the field's own
    // handler still gets an untouched key.
    expect(press('Escape').defaultPrevented).toBe(false)
    expect(titles()).toEqual(['outer'])
  })

  it('is left to such an element in a popover as well', () => {
    act(() =>
      root.render(
        <Popover label="Menu" trigger={<button type="button">Menu</button>}>
          <input {...{ [ESC_OWNER_ATTR]: '' }} />
        </Popover>,
      ),
    )
    click('Menu')
    document.querySelector('input')?.focus()
    expect(press('Escape').defaultPrevented).toBe(false)
  })

  // The mark counts only for what lies on top: here the focused field is outside the open popover,
  // so the popover goes first. In the test before, the field was inside it.
  it('closes a popover before such an element behind it', () => {
    act(() =>
      root.render(
        <>
          <Popover label="Menu" trigger={<button type="button">Menu</button>}>
            Rows
          </Popover>
          <input {...{ [ESC_OWNER_ATTR]: '' }} />
        </>,
      ),
    )
    click('Menu')
    document.querySelector('input')?.focus()
    press('Escape')
    expect(document.querySelector('[data-floating-popover]')).toBeNull()
  })

  it('is kept from everyone while a dialog must not be closed', () => {
    const onClose = vi.fn()
    const onPage = vi.fn()
    // The body comes after the document's capture phase, so this listener hears the key only if
    // the dialog lets it go on. With closeDisabled it must stop the event although it does nothing
    // with it.
    document.body.addEventListener('keydown', onPage, { once: true })
    act(() =>
      root.render(
        <ModalShell open closeDisabled onClose={onClose}>
          Busy
        </ModalShell>,
      ),
    )
    press('Escape')
    expect(onClose).not.toHaveBeenCalled()
    expect(onPage).not.toHaveBeenCalled()
  })
})

it.each([
  [RenameMenu, 'Menu', 'Rename'],
  [DeleteMenu, 'Card', 'Delete'],
])('returns from a dialog to what opened the menu of its row: %o', (Menu, opener, row) => {
  // By the time the dialog closes, the pressed row is gone together with its menu. The check for
  // INPUT comes first to show that the dialog had really taken the focus.
  act(() => root.render(<Menu />))
  click(opener)
  click(row)
  expect(document.activeElement?.tagName).toBe('INPUT')
  press('Escape')
  expect(document.activeElement).toBe(button(opener))
})

it('stays in the dialog below when what opened the one above is gone', () => {
  act(() => root.render(<Protection />))
  click('Protect')
  press('Escape')
  // Without a title the outer dialog has no close button, and Protect is gone. The panel itself,
  // focusable through its tabIndex of -1, is the only place left inside.
  expect(document.activeElement).toBe(document.querySelector('[role=dialog]'))
})

// Asks before it works.
function Removal({ onBegin }: { onBegin(finish: () => void): void }) {
  // The button is disabled from the question until the work is done, so it cannot take the focus
  // when the confirmation closes. onBegin is handed finish, which lets the test decide when the
  // work ends.
  const [step, setStep] = useState<'asked' | 'working' | null>(null)
  const finish = () => setStep(null)
  return (
    <ModalShell open title="Data" onClose={() => {}}>
      <button type="button" disabled={step !== null} onClick={() => setStep('asked')}>
        Remove
      </button>
      <ConfirmDialog
        open={step === 'asked'}
        title="Sure?"
        message=""
        onConfirm={() => {
          setStep('working')
          onBegin(finish)
        }}
        onCancel={finish}
      />
    </ModalShell>
  )
}

it('comes back to a button that works on what was asked as soon as that is done', async () => {
  const stopFollowing = followFocus()
  const begin = vi.fn()
  act(() => root.render(<Removal onBegin={begin} />))
  click('Remove')
  click('Подтвердить')
  // Remove is still disabled and the dialog has no other button, so the focus waits on the panel.
  expect(document.activeElement?.role).toBe('dialog')
  // The first argument of the last call is finish. The async act() lets pending promises settle
  // and the timers are run out after it, so the check does not depend on how the return is
  // scheduled.
  await act(async () => begin.mock.lastCall?.[0]())
  act(() => void vi.runAllTimers())
  expect(document.activeElement).toBe(button('Remove'))
  stopFollowing()
})

it('ends the search for the next one where all that could have the focus is gone', () => {
  const board = document.createElement('div')
  const card = board.appendChild(document.createElement('button'))
  let asked = 0
  // The card names itself as its heir and is not in the document, so it can never take the focus.
  // A second question throws, which turns an endless search into a failed test.
  rememberHeir(card, () => {
    if (++asked > 1) throw new Error('asked for ever')
    return card
  })
  giveFocusBack(card)
  expect(document.activeElement).toBe(document.body)
})

it('asks over the popover that it was opened from, which stays', () => {
  act(() =>
    root.render(
      <Popover label="Due" trigger={<button type="button">Due</button>}>
        <Dialog name="question">{<button type="button">Yes</button>}</Dialog>
      </Popover>,
    ),
  )
  click('Due')
  click('Open question')
  // The question is drawn into the body, so this press lands outside the popover's element. It
  // must not count as a press beside the popover.
  act(() => void button('Yes').dispatchEvent(new MouseEvent('pointerdown', { bubbles: true })))
  press('Escape')
  expect(titles()).toEqual([])
  // The empty list of titles alone would prove little: the question is a child of the popover and
  // would have gone with it.
  expect(document.querySelector('[data-floating-popover]')).not.toBeNull()
})

it('leads by an arrow from a text into the menu that was pressed, and back into it', () => {
  act(() =>
    root.render(
      <>
        <textarea />
        <Popover label="Menu" trigger={<button type="button">Menu</button>}>
          <button type="button" className={MENU_ITEM_CLASS}>
            First
          </button>
        </Popover>
      </>,
    ),
  )
  const text = document.querySelector('textarea')
  // Does not use click(), which would focus the button. Here the caret has to stay in the text
  // while the menu opens.
  const pressMenu = () =>
    act(() => void button('Menu').dispatchEvent(new MouseEvent('click', { bubbles: true })))
  text?.focus()
  pressMenu()
  press('ArrowDown')
  expect(document.activeElement?.textContent).toBe('First')
  press('Escape')
  expect(document.activeElement).toBe(text)
  // Whoever has typed on moves his caret.
  pressMenu()
  // A key typed after the menu was opened gives the arrows back to the text, so the next one does
  // not enter the menu.
  press('x')
  press('ArrowDown')
  expect(document.activeElement).toBe(text)
})

it('leads by arrow keys from a button into its menu and along the rows', () => {
  act(() =>
    root.render(
      <Popover label="Menu" trigger={<button type="button">Menu</button>}>
        {['First', 'Second', 'Third'].map(name => (
          <button key={name} type="button" className={MENU_ITEM_CLASS} disabled={name === 'Second'}>
            {name}
          </button>
        ))}
      </Popover>,
    ),
  )
  click('Menu')
  // Each key starts from where the one before left the focus. The second arrow skips the disabled
  // row, from First to Third; the next stays on Third and does not wrap around; Escape returns to
  // the trigger.
  const focused = ['ArrowDown', 'ArrowDown', 'ArrowDown', 'Home', 'Escape'].map(key => {
    press(key)
    return document.activeElement?.textContent
  })
  expect(focused).toEqual(['First', 'Third', 'Third', 'First', 'Menu'])
})

it('leads from a button to the chosen row of its menu', () => {
  act(() =>
    root.render(
      <Popover label="Menu" trigger={<button type="button">Menu</button>}>
        <button type="button">First</button>
        <button type="button" className={MENU_SELECTED_CLASS}>
          Chosen
        </button>
      </Popover>,
    ),
  )
  click('Menu')
  // The chosen row is entered directly, although First stands before it.
  press('ArrowDown')
  expect(document.activeElement?.textContent).toBe('Chosen')
})

it('keeps Tab inside a dialog', () => {
  act(() => root.render(<Dialog name="outer">{<button type="button">Last</button>}</Dialog>))
  click('Open outer')
  button('Last').focus()
  // jsdom does not move the focus on Tab, so the dialog has to do it. From the last button it
  // wraps to the first in the document, the close button of the title bar.
  press('Tab')
  expect(document.activeElement).toBe(button('Закрыть'))
})

it('asks for the exact word anew at each opening', () => {
  const onConfirm = vi.fn()
  // Draws into the same root each time, so the component is kept between openings and the typed
  // word has to be dropped by the dialog itself.
  const draw = (open: boolean) =>
    act(() =>
      root.render(
        <ConfirmDialog
          open={open}
          title="Erase?"
          message="All of it"
          confirmWord="ERASE"
          onConfirm={onConfirm}
          onCancel={() => {}}
        />,
      ),
    )
  const type = (text: string) => {
    const field = document.querySelector('input')!
    // React listens to the browser's own setter.
    const { set } = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!
    act(() => {
      set?.call(field, text)
      field.dispatchEvent(new Event('input', { bubbles: true }))
    })
  }
  draw(true)
  expect(document.activeElement).toBe(document.querySelector('input'))
  type('erase')
  expect(button('Подтвердить').disabled).toBe(true)
  // Spaces around the word are forgiven, a different case is not: "erase" left the button disabled
  // just before.
  type(' ERASE ')
  click('Подтвердить')
  expect(onConfirm).toHaveBeenCalledOnce()

  draw(false)
  draw(true)
  expect(button('Подтвердить').disabled).toBe(true)
})

describe('Select', () => {
  // All three begin with the same letter, so one letter decides nothing: "ср" is needed for the
  // second and "су" for the third.
  const options = ['Сегодня', 'Среда', 'Суббота'].map(label => ({ value: label, label }))

  function open(value = '') {
    const onChange = vi.fn()
    act(() =>
      root.render(<Select ariaLabel="День" value={value} options={options} onChange={onChange} />),
    )
    button('День').focus()
    // Whoever hears it is told what is chosen.
    const told = button('День').getAttribute('aria-describedby') ?? ''
    expect(document.getElementById(told)?.textContent).toBe(value)
    press('ArrowDown')
    return onChange
  }

  it.each([
    ['the chosen one at first', 'Среда', ['Enter'], 'Среда'],
    ['the first when none is chosen', '', [' '], 'Сегодня'],
    ['none past the last', '', ['End', 'ArrowDown', 'Enter'], 'Суббота'],
    ['what two letters begin', '', ['с', 'У', 'Enter'], 'Суббота'],
  ])('picks by key %s', (_name, value, keys, picked) => {
    const onChange = open(value)
    // Each press moves the clock on by 80 ms, which is short enough for two letters to count as
    // one search. They match in either case: "с" and "У" find "Суббота".
    for (const key of keys) press(key)
    expect(onChange.mock.calls).toEqual([[picked]])
    expect(document.querySelector('[role=listbox]')).toBeNull()
    expect(document.activeElement).toBe(button('День'))
  })

  it('begins a new search after a pause', () => {
    const onChange = open()
    press('с')
    // With the 80 ms of the press, 580 ms have passed and the first letter is forgotten. Were it
    // kept, the search would be for "сср", which begins none of the labels.
    act(() => void vi.advanceTimersByTime(500))
    press('с')
    press('р')
    press('Enter')
    expect(onChange.mock.calls).toEqual([['Среда']])
  })
})
