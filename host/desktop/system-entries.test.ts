/*
 * Tests the autostart entry and the file association against real files in a temporary folder,
 * made anew for each test. Both ports are switched by write and then asked by read, so the
 * reported state comes from what lies on the disk. The association tests bring their own Defaults,
 * which keeps xdg-mime and the real desktop out of it.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { createAutostart } from './autostart'
import { createOpenWith } from './open-with'

let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zelkora-desktop-'))
})

afterEach(() => rmSync(folder, { recursive: true }))

const read = (path: string) => readFileSync(join(folder, path), 'utf8')
function write(path: string, text: string): void {
  mkdirSync(dirname(join(folder, path)), { recursive: true })
  writeFileSync(join(folder, path), text)
}

describe('the start with the desktop', () => {
  const FILE = 'autostart/zelkora.desktop'

  it('runs the very command, whatever its path holds', async () => {
    await createAutostart(folder, ['/opt/a b', '/home/я/100% "$x" `y` \\z.js']).write(true)
    // Two layers of escaping meet here. Quoting puts a backslash before a quote, dollar, backtick
    // or backslash, and the entry's string format then doubles each backslash: one in the path
    // ends up as four. The percent sign is doubled because a single one would begin a field code.
    expect(read(FILE)).toContain(
      String.raw`Exec="/opt/a b" "/home/я/100%% \\"\\$x\\" \\` +
        String.raw`${'`'}y\\${'`'} \\\\z.js"` +
        '\n',
    )
  })

  it('says what the system will do', async () => {
    const autostart = createAutostart(folder, ['zelkora'])
    expect(await autostart.read()).toBe('off')
    await autostart.write(true)
    expect(await autostart.read()).toBe('on')
    // Another command reads the same file, so the entry is there but isn't the one it would write.
    expect(await createAutostart(folder, ['moved']).read()).toBe('drifted')
    // The entry still holds our command but is switched off by this line, which must read as
    // neither off nor drifted. Writing it anew clears the line.
    write(FILE, `${read(FILE)}X-GNOME-Autostart-enabled=false\n`)
    expect(await autostart.read()).toBe('blocked')
    await autostart.write(true)
    expect(await autostart.read()).toBe('on')
    await autostart.write(false)
    expect(await autostart.read()).toBe('off')
  })
})

describe('the list of programs for a file', () => {
  const LIST = 'mimeapps.list'

  it.each([
    ['no list', '', '[Added Associations]\ntext/plain=zelkora.desktop;\n'],
    [
      'the choices of the user',
      '# Мои\n[Default Applications]\ntext/plain=vim.desktop\n\n' +
        '[Added Associations]\ntext/plain=vim.desktop;\nimage/png=gimp.desktop;\n',
      '# Мои\n[Default Applications]\ntext/plain=vim.desktop\n\n' +
        '[Added Associations]\ntext/plain=vim.desktop;zelkora.desktop;\nimage/png=gimp.desktop;\n',
    ],
  ])('gains the program beside %s, and loses it again', async (_name, before, after) => {
    if (before) write(LIST, before)
    const openWith = createOpenWith({ config: folder, data: folder }, ['zelkora'], {
      // The answer is never our own entry, so write sees that the double click stayed as it was
      // and has nothing to choose back.
      read: async () => 'vim.desktop',
      choose: async () => {},
    })
    await openWith.write(true)
    expect(read(LIST)).toBe(after)
    expect(await openWith.read()).toBe('on')
    await openWith.write(false)
    expect(await openWith.read()).toBe('off')
    // A list that was there comes back to the letter, comment and blank line included; one that
    // held only our entry is removed.
    if (before) expect(read(LIST)).toBe(before)
    else expect(existsSync(join(folder, LIST))).toBe(false)
  })

  it('does not take the double click over', async () => {
    let chosen = ''
    const openWith = createOpenWith({ config: folder, data: folder }, ['zelkora'], {
      // The desktop takes what was added last, as long as nothing was chosen.
      read: async () => {
        // Before the list is written, reading it throws and the answer is gedit.desktop;
        // afterwards it is ours. Those are the two answers between which write notices the
        // takeover.
        try {
          return read(LIST) && 'zelkora.desktop'
        } catch {
          return 'gedit.desktop'
        }
      },
      choose: async (type, entry) => {
        chosen = entry
        // The choice lands in the same list as our association, so switching off has both to take
        // back.
        write(LIST, `[Default Applications]\n${type}=${entry}\n\n${read(LIST)}`)
      },
    })
    await openWith.write(true)
    expect(chosen).toBe('gedit.desktop')
    expect(await openWith.read()).toBe('on')
    await openWith.write(false)
    // The entry remembered gedit.desktop as the former program, so its forced choice goes along
    // with our association, and nothing is left to keep the file for.
    expect(existsSync(join(folder, LIST))).toBe(false)
  })
})
