// Names what the user has written of a problem, also before its form is there.
export const REPORT_DRAFT = 'feedback:text'
