// The message by which the page's script hands a file to the isolated one.
export interface GrantRequest {
  zelkoraGrantFile: File
}

export type GrantReply = { token: string | null } | { error: string }

export function isGrantRequest(message: unknown): message is GrantRequest {
  return (
    typeof message === 'object' &&
    message !== null &&
    'zelkoraGrantFile' in message &&
    message.zelkoraGrantFile instanceof File
  )
}
