// Longer ones are cut off by some mail programs.
export const REPORT_LINK_MAX_CHARS = 2000

const SUBJECT = 'zelkora — отчёт о проблеме'

// Opens a message with the report in the system's mail program. Null: no link can carry it.
export function buildFeedbackMailto(report: string, email: string): string | null {
  if (report.length > REPORT_LINK_MAX_CHARS) return null
  try {
    const [subject, body] = [SUBJECT, report].map(encodeURIComponent)
    const link = `mailto:${email}?subject=${subject}&body=${body}`
    return link.length > REPORT_LINK_MAX_CHARS ? null : link
  } catch {
    // Half a character can't be encoded.
    return null
  }
}
