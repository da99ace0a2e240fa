import type { CDPSession, Page } from '@playwright/test'

// The driver's own keyboard is an English one: of a Russian letter it tells the text and no key, and of
// Ctrl+Y a Latin one.

// As the browser's protocol adds them up.
const MODIFIERS: Record<string, number> = { Alt: 1, Control: 2, Meta: 4, Shift: 8 }

// The codes are those of Windows, which browsers tell everywhere.
const keys = [
  ...Array.from('йцукенгшщзфывапролдячсмить', (letter, at) => {
    const latin = 'QWERTYUIOPASDFGHJKLZXCVBNM'.charAt(at)
    return { letter, place: `Key${latin}`, code: latin.charCodeAt(0) }
  }),
  { letter: 'ё', place: 'Backquote', code: 192 },
  { letter: 'х', place: 'BracketLeft', code: 219 },
  { letter: 'ъ', place: 'BracketRight', code: 221 },
  { letter: 'ж', place: 'Semicolon', code: 186 },
  { letter: 'э', place: 'Quote', code: 222 },
  { letter: 'б', place: 'Comma', code: 188 },
  { letter: 'ю', place: 'Period', code: 190 },
]

type Key = (typeof keys)[number]

// Russian letters and keys such as `Control+KeyY` come as the system sends them. `Control+y` is still a key of
// an English keyboard.
export function layRussianKeys(page: Page): Page {
  const { keyboard } = page
  const type = keyboard.type.bind(keyboard)
  const press = keyboard.press.bind(keyboard)
  let opened: Promise<CDPSession> | undefined

  async function pressKey({ letter, place, code }: Key, held: string[], delay = 0) {
    opened ??= page.context().newCDPSession(page)
    const session = await opened
    const key = held.includes('Shift') ? letter.toUpperCase() : letter
    const text = held.every(name => name === 'Shift') ? key : undefined
    const modifiers = held.reduce((sum, name) => sum + (MODIFIERS[name] ?? 0), 0)
    const event = { key, code: place, windowsVirtualKeyCode: code, modifiers }
    for (const name of held) await keyboard.down(name)
    const down = text ? 'keyDown' : 'rawKeyDown'
    await session.send('Input.dispatchKeyEvent', { ...event, type: down, text })
    if (delay) await page.waitForTimeout(delay)
    await session.send('Input.dispatchKeyEvent', { ...event, type: 'keyUp' })
    for (const name of held.toReversed()) await keyboard.up(name)
  }

  keyboard.type = async (text, options) => {
    for (const part of text.match(/[а-яё]|[^а-яё]+/gi) ?? []) {
      const letter = part.toLowerCase()
      const key = keys.find(key => key.letter === letter)
      if (key) await pressKey(key, part === letter ? [] : ['Shift'], options?.delay)
      else await type(part, options)
    }
  }
  keyboard.press = async (name, options) => {
    const held = name.split('+')
    const place = held.pop()
    const key = held.length > 0 && keys.find(key => key.place === place)
    await (key ? pressKey(key, held, options?.delay) : press(name, options))
  }
  return page
}
