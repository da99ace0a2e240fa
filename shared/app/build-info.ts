export interface BuildInfo {
  // Strictly X.Y.Z: it is compared with the release notes.
  appVersion: string
  packaged: boolean
  shellVersion: string
  engineVersion: string
  runtimeVersion: string
  scriptEngineVersion: string
  platform: string
  osVersion: string
  arch: string
  autoUpdateSupported: boolean
}
