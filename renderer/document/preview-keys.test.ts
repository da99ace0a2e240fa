// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { passFramePresses } from './preview-keys'

it('presses in the page what was pressed in the frame, and hears no other one', () => {
  const frame = document.createElement('iframe')
  document.body.append(frame)
  const pressed: string[] = []
  // Listens on the window, so a press counts once it has bubbled up from the frame element.
  window.addEventListener('keydown', ({ code, ctrlKey }) => pressed.push(`${ctrlKey} ${code}`))
  const leave = passFramePresses(frame)
  const say = (message: object, source: unknown = frame.contentWindow) => {
    const event = new MessageEvent('message', { data: { gen: '', ...message } })
    // Sets the sender by hand, because presses are accepted by comparing `source` with the frame's
    // window.
    Object.defineProperty(event, 'source', { value: source })
    window.dispatchEvent(event)
  }
  const closing = { type: 'zelkora:preview-hotkey', key: 'w', code: 'KeyW', ctrlKey: true }
  say(closing)
  say({ type: 'zelkora:preview-search-key', key: 'escape' })
  expect(pressed).toEqual(['true KeyW', 'false Escape'])
  // Neither another sender nor a message after `leave()` adds a press, so the count stays at two.
  say(closing, window)
  leave()
  say(closing)
  expect(pressed).toHaveLength(2)
})
