/*
 * Builds a drop-down from plain DOM: a button and a hidden panel whose options are made anew at
 * each opening. Mouse and keys all go through setOpen, activate and choose, which share the
 * panel's hidden flag, the active index and the element that had the focus. While it is open the
 * list itself has the focus, and aria-activedescendant names the active option. The panel is
 * measured and placed only once it is visible and filled.
 */
import { box } from '../../../text-editor'
import {
  focusedText,
  giveFocusBack,
  isTypeAheadKey,
  moveActiveIndex,
  typeAheadMatch,
} from '../../../ui'

// The two small menus of a code block. They stand in the block itself and scroll with it, so
// nothing has to follow the page.

export interface MenuChoice {
  id: string
  label: string
}

export interface NoteCodeMenu {
  // The toolbar's cell with the button and the list.
  group: HTMLElement
  setCaption(text: string): void
  close(): void
}

interface MenuOptions {
  // "lang" or "kind": part of the names of its classes.
  name: string
  // A list box shows what is chosen; a menu only does something.
  role: 'listbox' | 'menu'
  label: string
  choices: readonly MenuChoice[]
  current?(): string
  onChoose(id: string): void
}

const TYPE_AHEAD_MS = 600
let menuCount = 0

export function createNoteCodeMenu(block: HTMLElement, options: MenuOptions): NoteCodeMenu {
  const { name, role, label, choices, current, onChoose } = options
  // The number keeps ids apart between blocks, as aria-activedescendant finds its option by id.
  // Choice "json" of a "lang" menu made second gets "note-code-lang-opt-json-2".
  menuCount += 1
  const idOf = (choice: MenuChoice) => `note-code-${name}-opt-${choice.id}-${menuNumber}`
  const menuNumber = menuCount
  const trigger = document.createElement('button')
  trigger.type = 'button'
  trigger.className = `btn-ghost-sm note-code-${name}-trigger`
  trigger.ariaHasPopup = role
  trigger.ariaExpanded = 'false'
  trigger.ariaLabel = label
  const list = box(`note-code-${name}-list note-code-menu-list`)
  list.role = role
  list.ariaLabel = label
  // Lets the script focus the list without making it a stop for Tab.
  list.tabIndex = -1
  const panel = box(`note-code-${name}-panel note-code-menu-panel`, list)
  panel.hidden = true
  const group = box(`note-code-toolbar-${name}`, trigger, panel)

  let active = -1
  // Whoever pressed the button goes on writing there.
  let opener: Element | null = null
  let sought = ''
  let soughtTimer: ReturnType<typeof setTimeout> | undefined

  // An index without an option, as in an empty list, clears the old mark and sets no new one.
  const activate = (index: number) => {
    list.children[active]?.classList.remove('is-active')
    active = index
    const option = list.children[index]
    if (!(option instanceof HTMLElement)) return
    option.classList.add('is-active')
    list.setAttribute('aria-activedescendant', option.id)
    scrollListToOption(list, option)
  }

  const closeOutside = ({ target }: Event) => {
    // The button is left out because its own click toggles the menu: closing here on the press
    // would let that click open it again.
    if (target instanceof Node && (panel.contains(target) || trigger.contains(target))) return
    setOpen(false)
  }

  function setOpen(isOpen: boolean): void {
    // A repeated call does nothing. Otherwise opening twice would take the list itself for the
    // opener.
    if (isOpen === !panel.hidden) return
    panel.hidden = !isOpen
    trigger.ariaExpanded = String(isOpen)
    block.toggleAttribute(`data-${name}-open`, isOpen)
    if (!isOpen) {
      document.removeEventListener('pointerdown', closeOutside, true)
      return
    }
    // Listens in the capture phase, so a press is seen even if something below stops it.
    document.addEventListener('pointerdown', closeOutside, true)
    // Has to be read before the list takes the focus further down.
    opener = focusedText()
    const chosen = current?.()
    list.replaceChildren(
      ...choices.map(choice => {
        const option = box('note-code-menu-option')
        option.id = idOf(choice)
        option.role = role === 'listbox' ? 'option' : 'menuitem'
        if (role === 'listbox') option.ariaSelected = String(choice.id === chosen)
        option.textContent = choice.label
        return option
      }),
    )
    placeNoteCodeMenuPanel(trigger, panel)
    // Without a current choice findIndex gives -1, and the first option becomes active. It comes
    // after placing, because scrolling to the option depends on the list's final height.
    activate(
      Math.max(
        0,
        choices.findIndex(({ id }) => id === chosen),
      ),
    )
    list.focus({ preventScroll: true })
  }

  // For ways out that return to the text. A press outside and Tab only close, since the focus is
  // going elsewhere.
  const leave = () => {
    setOpen(false)
    giveFocusBack(opener ?? trigger)
  }

  const choose = (index: number) => {
    const choice = choices[index]
    if (!choice) return
    // The focus is back before the action runs, so an action that moves it has the last word.
    leave()
    onChoose(choice.id)
  }

  const seek = (letter: string) => {
    clearTimeout(soughtTimer)
    soughtTimer = setTimeout(() => {
      sought = ''
    }, TYPE_AHEAD_MS)
    // Letters add up until 600 ms pass without one: "j" and then "s" look for "js". Without a
    // match the active option stays.
    sought += letter.toLowerCase()
    const labels = choices.map(choice => choice.label)
    const found = typeAheadMatch(labels, sought)
    if (found >= 0) activate(found)
  }

  trigger.addEventListener('click', event => {
    event.preventDefault()
    setOpen(Boolean(panel.hidden))
  })
  trigger.addEventListener('keydown', event => {
    if (event.key !== 'ArrowDown') return
    event.preventDefault()
    setOpen(true)
  })
  list.addEventListener('click', ({ target }) => {
    const option = target instanceof Element ? target.closest('.note-code-menu-option') : null
    if (option) choose([...list.children].indexOf(option))
  })
  list.addEventListener('keydown', event => {
    const moved = moveActiveIndex(active, event.key, choices.length)
    if (moved !== undefined) activate(moved)
    else if (event.key === 'Enter' || event.key === ' ') choose(active)
    else if (event.key === 'Escape') {
      // Stops listeners further up that wait for bubbling. A maximized sheet listens in the
      // capture phase instead and gives way because of the button's aria-expanded.
      event.stopPropagation()
      leave()
    } else if (event.key === 'Tab') {
      // The default isn't prevented, so the browser moves the focus on by itself.
      setOpen(false)
      return
    } else if (isTypeAheadKey(event)) seek(event.key)
    else return
    event.preventDefault()
  })

  return {
    group,
    setCaption(text) {
      trigger.textContent = text
    },
    close: () => setOpen(false),
  }
}

const GAP_PX = 4
const MIN_LIST_PX = 144

// Below its button, or above it where there is more room. The list gets no higher than that.
function placeNoteCodeMenuPanel(trigger: HTMLElement, panel: HTMLElement): void {
  // What the last opening set is removed first, so that the natural height is measured.
  panel.classList.remove('is-flipped')
  panel.style.removeProperty('--note-code-menu-max')
  const list = panel.firstElementChild
  if (!list) return
  const port = scrollPortRect(trigger)
  const button = trigger.getBoundingClientRect()
  const frame = panel.offsetHeight - list.getBoundingClientRect().height
  const below = port.bottom - button.bottom - GAP_PX
  const above = button.top - port.top - GAP_PX
  if (panel.offsetHeight <= below) return
  // Say the frame takes 10 px and the list is long. With 300 below, it stays there at 290. With
  // 100 below and 250 above, it flips and gets 240. With 100 below and 80 above, it stays and gets
  // the minimum of 144.
  const isFlipped = below < MIN_LIST_PX + frame && above > below
  panel.classList.toggle('is-flipped', isFlipped)
  const room = Math.max((isFlipped ? above : below) - frame, MIN_LIST_PX)
  panel.style.setProperty('--note-code-menu-max', `${room}px`)
}

function scrollPortRect(element: Element): { top: number; bottom: number } {
  for (let each = element.parentElement; each; each = each.parentElement) {
    // A parent that merely clips counts too, since the panel would be cut off there as well.
    if (getComputedStyle(each).overflowY !== 'visible') return each.getBoundingClientRect()
  }
  return { top: 0, bottom: window.innerHeight }
}

function scrollListToOption(list: Element, option: Element): void {
  const [frame, row] = [list.getBoundingClientRect(), option.getBoundingClientRect()]
  // Moves the list alone, and only as far as needed: a row ending 20 px below the frame scrolls it
  // by 20, and a row in full view by nothing.
  if (row.top < frame.top) list.scrollTop -= frame.top - row.top
  else if (row.bottom > frame.bottom) list.scrollTop += row.bottom - frame.bottom
}
