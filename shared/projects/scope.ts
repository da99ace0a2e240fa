// What board and tree are narrowed to.
export type Scope =
  { kind: 'all' } | { kind: 'folder'; folderId: string } | { kind: 'project'; projectId: string }

export const SCOPE_ALL: Scope = { kind: 'all' }

/**
 * Here null stands for no narrowing, where Scope has the kind 'all'.
 */
export type LegacySelection =
  { kind: 'workspace-folder'; folderId: string } | { kind: 'project'; projectId: string } | null

/**
 * Only the folder kind is renamed; the ids pass through unchanged.
 */
export function legacySelectionFromScope(scope: Scope): LegacySelection {
  switch (scope.kind) {
    case 'folder':
      return { kind: 'workspace-folder', folderId: scope.folderId }
    case 'project':
      return { kind: 'project', projectId: scope.projectId }
    case 'all':
      return null
    default:
      // A kind added to Scope without a case here fails to compile.
      return scope satisfies never
  }
}
