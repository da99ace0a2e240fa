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
  return /\s/.test(argument) ? `"${argument}"` : argument
}
