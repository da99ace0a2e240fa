// Stands in for renderer/chrome until it is there.
import type { AppSettings } from '../../shared/settings-record'

export const matchesCheatSheetHotkey = (event: Pick<KeyboardEvent, 'key'>) => event.key === 'F1'
/**
 * Answers null whatever the settings say, so no caller gets the welcome stage from here.
 */
export const resolveFirstRunStage = (_: AppSettings): 'welcome' | null => null
/**
 * An invisible row with no height and nothing kept free at the left.
 */
export const useMacTitleRow = () => ({ visible: false, rowHeight: 0, reserveLeft: 0 })
export const MacTitleBand = (_: object) => null
export const ViewRail = () => <nav className="w-11" />
export const Topbar = (_: object) => <header className="h-9 shrink-0" />
export const HotkeyCheatSheet = () => null
export const OnboardingWelcome = (_: object) => null
