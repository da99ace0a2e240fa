/*
 * Declares for TypeScript callers what the plain JavaScript module beside it exports.
 */
import type { Server, Socket } from 'node:net'

export const SOCKET_NAME: string
export function enter(folder: string, kind: string): Promise<() => void>
export function atSocket<T>(folder: string, use: (path: string) => Promise<T>): Promise<T>
export function opened(endpoint: Server | Socket, event: 'listening' | 'connect'): Promise<void>
