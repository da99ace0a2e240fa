const BATCH_SIGNS = [
  /^[ \t]*@?echo[ \t]+(?:off|on)[ \t]*\r?$/im,
  /^[ \t]*rem[ \t]+\S/im,
  /%~[a-z]*\d/i,
  /^[ \t]*(?:setlocal\b|endlocal\b|if[ \t]+errorlevel\b|call[ \t]+:)/im,
]
// Each of these may stand in other texts too; two together hardly do.
const WEAK_BATCH_SIGNS = [
  /^[ \t]*::/m,
  /^[ \t]*(?:pushd[ \t]|popd\b)/im,
  /%[a-z_]\w*%/i,
  /^[ \t]*set[ \t]+(?:\/?[ap][ \t]*|\/[ \t]*)?"?\w+=/im,
  /!\w+!/,
]
const GOTO = /^[ \t]*goto[ \t]+:?([a-z_]\w*)/im
const LABEL = /^[ \t]*:([a-z_]\w*)[ \t]*\r?$/im

export function looksLikeBatch(text: string): boolean {
  if (BATCH_SIGNS.some(sign => sign.test(text))) return true
  const goto = GOTO.exec(text)?.[1]?.toLowerCase()
  const label = LABEL.exec(text)?.[1]?.toLowerCase()
  // A jump and its own target count once.
  const jumps = (goto ? 1 : 0) + (label && label !== goto ? 1 : 0)
  return jumps + WEAK_BATCH_SIGNS.filter(sign => sign.test(text)).length >= 2
}

const POWERSHELL_SIGNS = [
  /^[ \t]*param[ \t]*\(/im,
  /\[CmdletBinding\(/i,
  /^[ \t]*#requires[ \t]+-/im,
  /\$(?:PSVersionTable|PSScriptRoot|PSCommandPath|ErrorActionPreference|PSBoundParameters)\b/i,
  // The command may stand on the line after the pipe.
  /\|[ \t]*(?:(?:\r\n?|\n)[ \t]*)?(?:Where|ForEach|Select|Sort|Measure)-Object\b/i,
]
const CMDLET =
  /\b(?:Get|Set|New|Remove|Write|Read|Test|Start|Stop|Invoke|Import|Export|Add|Copy|Move|ConvertTo|ConvertFrom|Out|Join|Split|Select|Where)-[A-Za-z]+\b/

export function looksLikePowerShell(text: string): boolean {
  if (POWERSHELL_SIGNS.some(sign => sign.test(text))) return true
  return CMDLET.test(text) && (/\$[a-z_]/i.test(text) || /(?:^|\s)-[a-z]\w*\b/i.test(text))
}
