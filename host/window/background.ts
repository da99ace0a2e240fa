import type { CDPSession, Protocol } from 'puppeteer-core'
import { readFileSync } from '../../backend/disk/own-files'
import { replaceFile } from '../../backend/disk/replace-file'

// The window is there before its page is. Until then it shows the ground that the page
// had last: white would flash in a dark theme.
export async function showLastBackground(page: CDPSession, file: string): Promise<void> {
  const color = readColor(file)
  if (!color) return
  const { r, g, b } = color
  await Promise.all([
    // For the time in which the next page has painted nothing yet.
    page.send('Emulation.setDefaultBackgroundColorOverride', { color }),
    // For the empty start page, if it has come so far. Its last frame stays until the next
    // page paints, so one is waited for; a window out of sight has none.
    page
      .send('Runtime.evaluate', {
        expression: `document.documentElement.style.background = 'rgb(${r} ${g} ${b})'
          new Promise(done => {
            requestAnimationFrame(done)
            setTimeout(done, 50)
          })`,
        awaitPromise: true,
      })
      .catch(() => {}),
  ])
}

// The page has a ground of its own by now, and this one would be printed.
export async function forgetLastBackground(page: CDPSession): Promise<void> {
  await page.send('Emulation.setDefaultBackgroundColorOverride')
}

export async function keepBackground(page: CDPSession, file: string): Promise<void> {
  const { result } = await page.send('Runtime.evaluate', {
    expression: `(${backgroundOfPage})()`,
    returnByValue: true,
  })
  replaceFile(file, JSON.stringify(result.value))
}

function readColor(file: string): Protocol.DOM.RGBA | null {
  try {
    const [r, g, b] = JSON.parse(readFileSync(file, 'utf8')).map(Number)
    return { r, g, b }
  } catch {
    return null
  }
}

// Painted, for a style can name its colour in many ways.
function backgroundOfPage(): number[] {
  const canvas = new OffscreenCanvas(1, 1).getContext('2d')
  if (!canvas) return []
  for (const element of [document.documentElement, document.body]) {
    canvas.fillStyle = getComputedStyle(element).backgroundColor
    canvas.fillRect(0, 0, 1, 1)
  }
  return [...canvas.getImageData(0, 0, 1, 1).data]
}
