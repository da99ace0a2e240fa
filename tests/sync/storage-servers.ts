/*
 * Starts a WebDAV or an S3 server on a free local port and wraps either in the same shape. A test
 * hands descriptor the address by which it reaches the server, and gets back the settings to log
 * in with. For S3, refusal can judge a request's signature and word the error answer. Whoever
 * starts a server has to close it.
 */
import type { IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import S3rver from 's3rver'
import { v2 as webdav } from 'webdav-server'
import type { SyncBackendDescriptor } from '../../shared/channels/sync'
import { signatureError } from './s3-signature'

// Real servers on this machine, empty at first.

export interface StorageServer {
  port: number
  // As a user would fill it in, with the address of whatever stands before the server.
  descriptor(address: string, prefix?: string): SyncBackendDescriptor
  // What a real server checks, and this one doesn't.
  refusal?(asked: IncomingMessage, body: Buffer): { status: number; body: string } | null
  close(): Promise<unknown>
}

// The test server takes only logins whose Base64 has no "+" and no "/".
export const PASSWORD = 'Секрет 2026'

export async function startWebdavServer(): Promise<
  StorageServer & { changePassword(password: string): void }
> {
  const users = new webdav.SimpleUserManager()
  const rights = new webdav.SimplePathPrivilegeManager()
  rights.setRights(users.addUser('anna', PASSWORD, false), '/', ['all'])
  const server = new webdav.WebDAVServer({
    port: 0,
    hostname: '127.0.0.1',
    requireAuthentification: true,
    httpAuthentication: new webdav.HTTPBasicAuthentication(users),
    privilegeManager: rights,
  })
  // Port 0 lets the system choose, so the real port is known only from the address after the
  // start.
  const http = await server.startAsync(0)
  return {
    port: (http.address() as AddressInfo).port,
    descriptor: (url, prefix) => ({
      ...{ type: 'webdav', url, username: 'anna', password: PASSWORD },
      ...(prefix && { prefix }),
    }),
    // The descriptor goes on giving the first password, so a login with its settings no longer
    // fits after this.
    changePassword: password => void users.addUser('anna', password, false),
    close: () => server.stopAsync(),
  }
}

const REGION = 'eu-north-1'

export async function startS3Server(directory: string): Promise<StorageServer> {
  const server = new S3rver({
    ...{ address: '127.0.0.1', port: 0, silent: true, directory },
    configureBuckets: [{ name: 'notes' }],
  })
  const { port } = await server.run()
  return {
    port,
    // Path style keeps the bucket out of the host name, since a numeric address can't have a
    // subdomain.
    descriptor: (endpoint, prefix) => ({
      ...{ type: 's3', endpoint, bucket: 'notes', forcePathStyle: true },
      ...{ accessKeyId: 'S3RVER', secretAccessKey: 'S3RVER' },
      ...(prefix && { prefix }),
    }),
    refusal({ method = '', url = '', headers }, body) {
      // The key here must equal the secret in the descriptor, and null means that the signature
      // holds.
      const code = signatureError({ method, url, headers, body }, 'S3RVER', REGION)
      const error = `<Error><Code>${code}</Code><Region>${REGION}</Region></Error>`
      return code === null
        ? null
        : { status: code === 'AuthorizationHeaderMalformed' ? 400 : 403, body: error }
    },
    close: () => server.close(),
  }
}
