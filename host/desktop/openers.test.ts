/*
 * Checks what each platform's desktop port would start and what it answers. createDesktop gets a
 * runner that records its program and arguments in place of spawning them, so no window opens. The
 * last test leaves that runner out and sees a real failed start.
 */
import { expect, it } from 'vitest'
import type { DesktopPort } from '../../backend/ports'
import { createDesktop } from './openers'

/**
 * Comma, space, brackets and dollar sign would each be changed or split on if a shell stood
 * between.
 */
const path = '/home/a/Мои, $(заметки).txt'
const url = 'https://example.com/?a=1&b="2"'

it.each<[string, keyof DesktopPort, string, string[]]>([
  ['linux', 'openUrl', url, ['xdg-open', url]],
  ['linux', 'openPath', path, ['xdg-open', path]],
  ['darwin', 'openUrl', url, ['open', url]],
  ['darwin', 'showInFolder', path, ['open', '-R', path]],
  ['win32', 'openUrl', url, ['rundll32.exe', 'url.dll,FileProtocolHandler', url]],
  ['win32', 'openPath', 'C:\\a, b.txt', ['explorer.exe', '"C:\\a, b.txt"']],
  ['win32', 'showInFolder', 'C:\\a, b.txt', ['explorer.exe', '/select,"C:\\a, b.txt"']],
])('%s: %s hands its argument over as it is', async (platform, method, argument, wanted) => {
  const runs: string[][] = []
  const desktop = createDesktop(platform, async (program, args) => {
    runs.push([program, ...args])
    return true
  })
  expect(await desktop[method](argument)).toBe(true)
  expect(runs).toEqual([wanted])
})

it('opens the folder itself where no file manager can select a file', async () => {
  const runs: string[][] = []
  const desktop = createDesktop('linux', async (program, args) => {
    runs.push([program, ...args])
    // Only the second program succeeds, so the false from dbus-send is what leads on to the
    // folder.
    return program === 'xdg-open'
  })
  expect(await desktop.showInFolder('/home/a, b/c.txt')).toBe(true)
  // dbus-send splits an array at commas, so the one in the folder's name must arrive as %2C.
  expect(runs[0]).toContain('array:string:file:///home/a%2C%20b/c.txt')
  expect(runs[1]).toEqual(['xdg-open', '/home/a, b'])
})

it('says so when there is no such program', async () => {
  const { PATH } = process.env
  process.env.PATH = ''
  try {
    expect(await createDesktop('linux').openUrl('https://example.com/')).toBe(false)
  } finally {
    // The variable belongs to the whole process, so it is put back even when the expectation
    // fails.
    process.env.PATH = PATH
  }
})
