// As shells and the desktops' lists of shortcuts read it.
export function commandLine(
  command: readonly string[],
  isWindows = process.platform === 'win32',
): string {
  return command.map(isWindows ? quotedOnWindows : quoted).join(' ')
}

function quoted(argument: string): string {
  return /^[\w./:=@%+,-]+$/.test(argument) ? argument : `'${argument.replaceAll("'", `'\\''`)}'`
}

function quotedOnWindows(argument: string): string {
  return /^[\w.:\\/=@+-]+$/.test(argument) ? argument : `"${argument}"`
}

// Whether a name that somebody else may have chosen is nothing but a name wherever the line is pasted.
// Terminals obey control characters, and both shells of Windows look for variables inside quotes.
export function canBePasted(name: string, isWindows = process.platform === 'win32'): boolean {
  return !(isWindows ? /[\p{C}$%!`"“”„]/u : /\p{C}/u).test(name)
}
