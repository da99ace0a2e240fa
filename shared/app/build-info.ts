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

// What the program runs on, each by its own name.
export function componentsOf(build: BuildInfo): { name: string; version: string }[] {
  return [
    { name: 'Zelkora Host', version: build.shellVersion },
    { name: 'Chromium', version: build.engineVersion },
    { name: 'Node.js', version: build.runtimeVersion },
    { name: 'V8', version: build.scriptEngineVersion },
  ]
}

export function platformOf({ platform, osVersion, arch }: BuildInfo): string {
  return `${platform} ${osVersion} (${arch})`
}

// The three lines that every report carries. In Russian in every interface language: they are
// read by the makers of the program.
export function formatBuildDiagnostics(build: BuildInfo): string {
  const components = componentsOf(build).map(({ name, version }) => `${name} ${version}`)
  return [
    `Zelkora ${build.appVersion}${build.packaged ? '' : ' (dev)'}`,
    components.join(' · '),
    `Платформа: ${platformOf(build)}`,
  ].join('\n')
}
