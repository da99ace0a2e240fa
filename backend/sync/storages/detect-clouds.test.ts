/*
 * Builds a small home folder for each platform in the table, runs detectClouds on it and compares
 * vendor, confidence and path in the order found. The rows also hold traps: a configured folder
 * that doesn't exist, a commented-out setting, half-written JSON, and a folder that is both
 * configured and in its usual place.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { detectClouds } from './detect-clouds'

let home: string
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'zelkora-home-'))
})
afterEach(() => rmSync(home, { recursive: true, force: true }))

// `files`: content by path, "~" for the home folder; folders end with "/".
it.each<[NodeJS.Platform, Record<string, string>, Record<string, string>, string[]]>([
  [
    'linux',
    {
      'Cloud/Drop/': '',
      'Dropbox/': '',
      '.dropbox/info.json': '{"personal":{"path":"~/Cloud/Drop"},"business":{"path":"~/gone"}}',
      'Диск/': '',
      '.config/yandex-disk/config.cfg': 'auth="~/x"\ndir="~/Диск"\nproxy="no"\n',
      'OneDrive/': '',
      '.config/onedrive/config': '# sync_dir = "~/Other"\n',
    },
    {},
    ['yandex high Диск', 'dropbox high Cloud/Drop', 'dropbox low Dropbox', 'onedrive low OneDrive'],
  ],
  [
    'darwin',
    {
      'Library/CloudStorage/GoogleDrive-me@mail.example/My Drive/': '',
      'Library/CloudStorage/OneDrive-Personal/': '',
      'Library/Mobile Documents/com~apple~CloudDocs/': '',
      'Yandex.Disk.localized/': '',
      '.dropbox/info.json': 'half writ',
    },
    {},
    [
      'gdrive low Library/CloudStorage/GoogleDrive-me@mail.example/My Drive',
      'yandex low Yandex.Disk.localized',
      'onedrive low Library/CloudStorage/OneDrive-Personal',
      'icloud low Library/Mobile Documents/com~apple~CloudDocs',
    ],
  ],
  [
    'win32',
    {
      'Google Drive/My Drive/': '',
      'YandexDisk/': '',
      'Dropbox/': '',
      'Local/Dropbox/info.json': '{"personal":{"path":"~/Dropbox"}}',
      'OneDrive/': '',
      'OneDrive - Office/': '',
      'iCloudDrive/': '',
    },
    { APPDATA: '~/Roaming', LOCALAPPDATA: '~/Local', OneDriveConsumer: '~/OneDrive' },
    [
      'gdrive low Google Drive/My Drive',
      'yandex low YandexDisk',
      'dropbox high Dropbox',
      'onedrive high OneDrive',
      'onedrive low OneDrive - Office',
      'icloud low iCloudDrive',
    ],
  ],
  ['linux', {}, {}, []],
])('finds the folders of clouds: %s', async (platform, files, env, expected) => {
  // Configuration files and variables need absolute paths, which are known only once the temporary
  // home exists, so "~/" is filled in here.
  const inHome = (text: string) => text.replaceAll('~/', `${home}/`)
  for (const [path, content] of Object.entries(files)) {
    const isFolder = path.endsWith('/')
    // Parents are made for files too, so the order of entries in a row doesn't matter.
    mkdirSync(join(home, isFolder ? path : dirname(path)), { recursive: true })
    if (!isFolder) writeFileSync(join(home, path), inHome(content))
  }
  // The machine gets only the variables of its row, so an XDG_CONFIG_HOME set where the tests run
  // can't lead the search elsewhere.
  const set = Object.entries(env).map(([name, value]) => [name, inHome(value)])
  const found = await detectClouds({ platform, home, env: Object.fromEntries(set) })
  // Each result becomes one line such as "dropbox high Cloud/Drop". Cutting off the home path
  // works because rootPath stays as it was found, even if the temporary folder is reached through
  // a link.
  const told = found.map(({ vendor, confidence, rootPath, zelkoraPath }) => {
    expect(zelkoraPath).toBe(join(rootPath, 'Zelkora'))
    return `${vendor} ${confidence} ${rootPath.slice(home.length + 1)}`
  })
  // Order counts: vendors follow their order in the search, and within one vendor configured
  // folders precede usual ones.
  expect(told).toEqual(expected)
})
