/*
 * Turns a build's package.json into the facts the program tells about itself and the address for
 * its reports. The file is parsed anew at each call, and a missing or malformed one throws to the
 * caller.
 */
import { readFileSync } from 'node:fs'
import { release } from 'node:os'
import type { ReportAddress } from '../backend/ports'
import type { BuildInfo } from '../shared/app/build-info'

// What the makers of a build write into its package.json.
interface PackageFile {
  version: string
  reports?: ReportAddress
}

function read(packageFile: string): PackageFile {
  return JSON.parse(readFileSync(packageFile, 'utf8'))
}

export function readReportAddress(packageFile: string): ReportAddress | null {
  return read(packageFile).reports ?? null
}

export function readBuild(packageFile: string, browserVersion: () => string): BuildInfo {
  const { version } = read(packageFile)
  return {
    appVersion: version,
    packaged: process.env.ZELKORA_DEV !== '1',
    shellVersion: version,
    // Known when the first page has loaded.
    get engineVersion() {
      // Asked at each read of the property; a copy made by spreading the object would keep the
      // answer of that moment.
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
