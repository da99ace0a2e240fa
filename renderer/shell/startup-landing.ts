// What the user asked for meanwhile, in the window or from outside, by the tray or an address,
// goes before the page that a start would show by itself.
let isClaimed = false

export function claimStartupLanding(): void {
  isClaimed = true
}

export function isStartupLandingClaimed(): boolean {
  return isClaimed
}
