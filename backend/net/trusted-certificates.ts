import { existsSync, readFileSync } from 'node:fs'
import { rootCertificates } from 'node:tls'

// Some servers have certificates that the system knows, but not Node.
const SYSTEM_LISTS = [
  '/etc/ssl/certs/ca-certificates.crt',
  '/etc/pki/tls/certs/ca-bundle.crt',
  '/etc/ssl/cert.pem',
]
let certificates: string[] | undefined

// Undefined: those that Node brings along.
export function trustedCertificates(): string[] | undefined {
  const list = SYSTEM_LISTS.find(path => existsSync(path))
  if (list) certificates ??= [...rootCertificates, readFileSync(list, 'utf8')]
  return certificates
}
