import { create } from 'zustand'
import { SCOPE_ALL, type Scope } from '../../shared/projects/scope'

// What board, sidebar and create menus are narrowed to.
export const useScopeStore = create<{ scope: Scope; setScope(scope: Scope): void }>(set => ({
  scope: SCOPE_ALL,
  setScope: scope => set({ scope }),
}))
