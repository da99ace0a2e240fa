import { PREVIEW_BRIDGE_DIGEST } from '../../shared/pages/preview-bridge'
import { WINDOW_HOST } from './access'

// Goes with every answer: workers obey the policy of their own file.
//
// Frames whose document is given as text inherit it. Inline scripts run only when the
// hash of their text stands in `script-src`.
export function commonHeaders(host: string | undefined): Record<string, string> {
  return {
    'Content-Security-Policy': [
      `default-src 'none'`,
      `script-src 'self' '${PREVIEW_BRIDGE_DIGEST}'`,
      `worker-src 'self'`,
      // The editors, the calendar and the diagrams place things by inline styles.
      `style-src 'self' 'unsafe-inline'`,
      `img-src 'self' data: blob: zelkora-attachment:`,
      `font-src 'self' data:`,
      `media-src 'self' data: blob:`,
      `connect-src 'self' ws://${host} data: blob:`,
      `manifest-src 'self'`,
      `frame-src 'none'`,
      `frame-ancestors 'none'`,
      `base-uri 'none'`,
      `form-action 'none'`,
    ].join('; '),
    'X-Content-Type-Options': 'nosniff',
    // The host of a link is looked up when it is opened, not when the pointer passes.
    'X-DNS-Prefetch-Control': 'off',
    'X-Frame-Options': 'DENY',
    'Referrer-Policy': 'no-referrer',
    // Keeps out pages that have opened ours. The application window shows no others, and would
    // begin a second process for its first page.
    ...(host !== WINDOW_HOST && { 'Cross-Origin-Opener-Policy': 'same-origin' }),
    'Cross-Origin-Resource-Policy': 'same-origin',
  }
}
