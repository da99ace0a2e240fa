import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { CDPSession } from 'puppeteer-core'

// The window is there before its page is. Until then it shows the ground that the page
// had last: white would flash in a dark theme. Set on the empty start page, the browser
// keeps the colour until the next page paints.
export async function showLastBackground(page: CDPSession, profile: string): Promise<void> {
  const color = readColor(fileIn(profile))
  const expression = `document.documentElement.style.background = '${color}'`
  if (color) await page.send('Runtime.evaluate', { expression })
}

export async function keepBackground(page: CDPSession, profile: string): Promise<void> {
  const { result } = await page.send('Runtime.evaluate', {
    expression: `(${backgroundOfPage})()`,
    returnByValue: true,
  })
  writeFileSync(fileIn(profile), JSON.stringify(result.value))
}

const fileIn = (profile: string) => join(profile, 'background.json')

function readColor(file: string): string | null {
  try {
    const [red, green, blue] = JSON.parse(readFileSync(file, 'utf8'))
    return `rgb(${Number(red)} ${Number(green)} ${Number(blue)})`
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
