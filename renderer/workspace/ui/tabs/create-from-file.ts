let createFromFile: (() => void) | null = null

// The create menu offers it once the part of the program that takes in files is here.
export function setCreateFromFile(create: (() => void) | null): void {
  createFromFile = create
}

export function fileCreator(): (() => void) | null {
  return createFromFile
}
