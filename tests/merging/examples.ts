/*
 * Plays numbered runs and sorts what comes of them: trouble is listed under its run, from whose
 * number exampleOf makes the meeting again.
 */
import { meetingOf, outcomeOf, smallest, telling } from './runs'

export { costsOfLongPages } from './long-pages'

export interface Wrong {
  run: number
  trouble: string
  page: string
}

export function troublesIn(first: number, last: number): { wrong: Wrong[]; conflicts: number } {
  const wrong: Wrong[] = []
  let conflicts = 0
  for (let run = first; run <= last; run++) {
    const meeting = meetingOf(run)
    const { merged, trouble } = outcomeOf(meeting)
    // Trouble goes first, so a run that has both trouble and no merge isn't counted as a conflict.
    if (trouble) wrong.push({ run, trouble: trouble.kind, page: meeting.kind })
    else if (!merged) conflicts += 1
  }
  return { wrong, conflicts }
}

// With as little of it as fails in the same way.
export function exampleOf(run: number): string {
  const meeting = meetingOf(run)
  const { trouble } = outcomeOf(meeting)
  return telling(trouble ? smallest(meeting, trouble.kind) : meeting)
}
