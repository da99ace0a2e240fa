import { readFileSync } from 'node:fs'
import { release } from 'node:os'
import type { BuildInfo } from '../shared/app/build-info'

export function readBuild(packageFile: string, browserVersion: () => string): BuildInfo {
  const { version } = JSON.parse(readFileSync(packageFile, 'utf8')) as { version: string }
  return {
    appVersion: version,
    packaged: process.env.ZELKORA_DEV !== '1',
    shellVersion: version,
    // Known when the first page has loaded.
    get engineVersion() {
      return browserVersion()
    },
    runtimeVersion: process.versions.node,
    scriptEngineVersion: process.versions.v8,
    platform: process.platform,
    osVersion: release(),
    arch: process.arch,
    autoUpdateSupported: false,
  }
}
