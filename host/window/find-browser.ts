/*
 * Looks for an installed browser by building a list of possible paths and taking the first that
 * passes as a program. The list goes from the user's own choice through the folders of PATH to the
 * usual places of the platform. Platform, environment and the check itself come in as one value,
 * so a caller can replace the real system.
 */
import { accessSync, constants } from 'node:fs'
import { posix, win32 } from 'node:path'

export interface System {
  platform: string
  env: Record<string, string | undefined>
  isProgram(path: string): boolean
}

// Only browsers of this family can be steered: Chromium, Chrome or Edge.
export function findBrowser(system: System = thisSystem): string | null {
  const { env, isProgram } = system
  const candidates = [env.ZELKORA_BROWSER, ...onPath(system), ...usualPlaces(system)]
  // An unset or empty ZELKORA_BROWSER is skipped before the check, and null is the answer when no
  // candidate passes.
  return candidates.find(path => path && isProgram(path)) ?? null
}

const thisSystem: System = { platform: process.platform, env: process.env, isProgram }

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}

function onPath({ platform, env }: System): string[] {
  const { delimiter, join } = platform === 'win32' ? win32 : posix
  // An empty entry would join to a bare name, which is looked up in the current directory.
  const folders = (env.PATH ?? '').split(delimiter).filter(Boolean)
  return (programs[platform] ?? linuxPrograms).flatMap(name =>
    folders.map(folder => join(folder, name)),
  )
}

// On Ubuntu "chromium-browser" can be a mere hint to install the real one, so it comes last.
const linuxPrograms = [
  'chromium',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
  'chromium-browser',
]

/**
 * A platform without an entry here, such as linux, takes linuxPrograms.
 */
const programs: Record<string, string[]> = {
  darwin: ['chromium'],
  win32: ['chrome.exe', 'msedge.exe'],
}

function usualPlaces({ platform, env }: System): string[] {
  if (platform === 'darwin') {
    return ['/Applications', posix.join(env.HOME ?? '', 'Applications')].flatMap(folder =>
      ['Google Chrome', 'Chromium', 'Microsoft Edge'].map(
        name => `${folder}/${name}.app/Contents/MacOS/${name}`,
      ),
    )
  }
  if (platform === 'win32') {
    // Some of these can be unset, and win32.join throws on undefined, so those are dropped before
    // joining.
    const folders = [env.PROGRAMFILES, env['PROGRAMFILES(X86)'], env.LOCALAPPDATA]
    return ['Google\\Chrome', 'Chromium', 'Microsoft\\Edge'].flatMap(name =>
      folders
        .filter(folder => folder !== undefined)
        .map(folder =>
          win32.join(
            folder,
            name,
            'Application',
            name.endsWith('Edge') ? 'msedge.exe' : 'chrome.exe',
          ),
        ),
    )
  }
  return ['/usr/bin/chromium', '/snap/bin/chromium', '/opt/google/chrome/chrome']
}
