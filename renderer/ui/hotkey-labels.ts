export type Platform = 'darwin' | 'win32' | 'linux'

export function uiPlatform(): Platform {
  return platform
}

// "Mod+Shift+K" in the words of the platform. Only "Mod" and "Alt" differ:
// "Ctrl" means that very key on every system.
export function formatHotkey(spec: string, on: Platform): string {
  const { mod, alt } = hotkeyLabelParams(on)
  return spec.replace(/\b(Mod|Alt)\b/g, key => (key === 'Mod' ? mod : alt))
}

export function modLabel(on: Platform): string {
  return on === 'darwin' ? '⌘' : 'Ctrl'
}

// The key labels that message texts may name, as in "{mod}+K".
export function hotkeyLabelParams(on: Platform): { mod: string; alt: string } {
  return { mod: modLabel(on), alt: on === 'darwin' ? '⌥' : 'Alt' }
}

const platform = detectPlatform()

function detectPlatform(): Platform {
  const name = typeof navigator === 'undefined' ? '' : navigator.platform
  if (/^(Mac|iP)/.test(name)) return 'darwin'
  return name.startsWith('Win') ? 'win32' : 'linux'
}
