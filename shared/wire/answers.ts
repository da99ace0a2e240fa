import { putBackEcho } from './echo'
import type { Frame } from './frames'
import { ReceivedAnswers } from './recurring'
import { ReceivedRows, type RowEntry } from './rows'

export interface AskedFor {
  channel: string
  payload: unknown
  // What has arrived of a long list.
  parts: RowEntry[][]
}

// Makes answers whole again from what the sender has left out. One for each connection.
export class Answers {
  private readonly rows = new ReceivedRows()
  private readonly recurring = new ReceivedAnswers()

  whole(frame: Extract<Frame, { kind: 'answer' }>, request: AskedFor): unknown {
    if (frame.list) return this.rows.next([...request.parts, frame.list].flat())
    if (frame.lists) return this.recurring.next(request.channel, frame.answer, frame.lists)
    return putBackEcho(frame.answer, request.payload, frame.echo)
  }
}
