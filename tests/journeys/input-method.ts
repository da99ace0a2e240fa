/*
 * Imitates an input method through the DevTools protocol, wrapping each change of the composed
 * word in a key press.
 */
import type { Page } from '@playwright/test'

// As an input method writes: each key changes the word, the last one takes it.
export async function compose(page: Page, ...states: string[]): Promise<void> {
  const session = await page.context().newCDPSession(page)
  const press = async (write: () => Promise<unknown>) => {
    await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', windowsVirtualKeyCode: 229 })
    await write()
    await session.send('Input.dispatchKeyEvent', { type: 'keyUp', windowsVirtualKeyCode: 229 })
  }
  for (const text of states) {
    const caret = { selectionStart: text.length, selectionEnd: text.length }
    await press(() => session.send('Input.imeSetComposition', { text, ...caret }))
  }
  // The last state is inserted as final text. With no states at all, this inserts an empty string.
  await press(() => session.send('Input.insertText', { text: states.at(-1) ?? '' }))
  await session.detach()
}
