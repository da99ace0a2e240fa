import { win32 } from 'node:path'

// The paths that a "file://" address can mean, likeliest first. Addresses typed
// by hand hold "#" and "?" as they stand in a file's name, others end the path
// with them: the caller takes the first path that exists. Empty when it is no
// address of a file.
export function pathsOfFileLink(href: string, platform: NodeJS.Platform): string[] {
  const [, address] = /^file:\/\/(.*)$/is.exec(href.trim()) ?? []
  if (!address) return []
  const ends = [...address.matchAll(/[#?]/g)].map(mark => mark.index)
  // A text full of marks is no file's name: the first ones are enough.
  const addresses = [
    address,
    ...ends
      .slice(0, 8)
      .reverse()
      .map(end => address.slice(0, end)),
  ]
  return addresses.map(text => pathOf(decode(text), platform)).filter(path => path !== null)
}

function decode(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text // a "%" typed by hand
  }
}

function pathOf(address: string, platform: NodeJS.Platform): string | null {
  if (address.includes('\0')) return null
  const [, host = '', path = ''] = /^([^/\\]*)(.*)$/s.exec(address) ?? []
  const isLocal = host === '' || host.toLowerCase() === 'localhost'
  if (platform !== 'win32') {
    // Elsewhere no path leads to a server: it is most likely a slash too few.
    if (!isLocal) return `/${host}${path}`
    return path.startsWith('/') ? path : null
  }
  if (!isLocal) {
    // "\\.\" and "\\?\" lead to devices, not to files.
    return /^[.?]+$/.test(host) ? null : win32.normalize(`\\\\${host}${path}`)
  }
  return /^[/\\][a-z]:[/\\]/i.test(path) ? win32.normalize(path.slice(1)) : null
}

// What the system would run, install or follow instead of showing it.
const runnable = new Set(
  `action app appimage application appref-ms appx appxbundle bat bin bundle chm cmd com command cpl
  csh deb desktop dll dmg exe fileloc fish flatpakref gadget hta inetloc inf ins iso jar jnlp js jse
  ksh library-ms lnk mpkg msc msh msi msix msixbundle msp mst pif pkg pl prefpane ps1 psm1 py pyc pyw
  pyz rb reg rpm run scf scpt scptd scr sct search-ms service settingcontent-ms sh snap terminal tool
  url vb vbe vbs vhd vhdx webloc website workflow ws wsc wsf wsh xbap xll zsh`.split(/\s+/),
)

export function hasRunnableName(path: string): boolean {
  const name = path.replace(/^.*[/\\]/s, '')
  // Windows opens "a.exe::$DATA" as a.exe, and ignores blanks and dots at the end.
  return [name, name.replace(/:.*$/s, '')].some(text => {
    const [, extension = ''] = /\.([^.]*)$/s.exec(text.replace(/[. ]+$/, '')) ?? []
    return runnable.has(extension.toLowerCase())
  })
}

// Programs, scripts and starters need no telling name: their first bytes give
// them away.
const runnableStarts = [
  '#!',
  'MZ',
  '\x7fELF',
  '\xfe\xed\xfa',
  '\xce\xfa\xed\xfe',
  '\xcf\xfa\xed\xfe',
  '\xca\xfe\xba\xbe',
  '[Desktop Entry]',
]
export const RUNNABLE_START_BYTES = 15

export function hasRunnableStart(bytes: Buffer): boolean {
  const start = bytes.toString('latin1')
  return runnableStarts.some(mark => start.startsWith(mark))
}
