// Lets `data-force` show a state that otherwise only pointer and keyboard bring: every rule
// for it also holds for the marked element.
export function installForcedStates(): void {
  for (const sheet of document.styleSheets) extend(sheet.cssRules)
}

const STATES = [
  [':hover', '[data-force="hover"]'],
  [':active', '[data-force="active"]'],
  [':focus-visible', '[data-force="focus"]'],
] as const

function extend(rules: CSSRuleList): void {
  for (const rule of rules) {
    if (rule instanceof CSSStyleRule) {
      // A selector that may not stand there, behind a pseudo-element, is ignored.
      for (const [state, mark] of STATES) {
        rule.selectorText = rule.selectorText.replaceAll(state, `:is(${state}, ${mark})`)
      }
    }
    if ('cssRules' in rule) extend(rule.cssRules as CSSRuleList)
  }
}
