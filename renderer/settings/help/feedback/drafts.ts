// By these names what was begun for a report outlives the form.
export const FEEDBACK_DRAFTS = {
  text: 'feedback:text',
  replyTo: 'feedback:reply-to',
  shot: 'feedback:shot',
}
