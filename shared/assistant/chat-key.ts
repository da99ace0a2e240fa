// Names one conversation with the assistant. Page and backend both work it out, the page
// from what the user looks at, the backend from the request.
export function chatContextKey(
  projectId: string | null | undefined,
  workspaceFolderId: string | null | undefined,
  spaceId: string | null | undefined,
): string {
  if (workspaceFolderId) return `folder:${workspaceFolderId}`
  if (projectId) return projectId
  return spaceId ? `space:${spaceId}` : '__all__'
}
