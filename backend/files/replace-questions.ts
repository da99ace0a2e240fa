import type { ParsedPayloadOf } from '../../shared/channels/channel'
import type { fileChannels, ReplaceQuestion } from '../../shared/channels/files'
import type { Emit } from '../events'
import { randomId } from '../ids'
import type { StoreFollower } from '../store/follower'

type Choice = ParsedPayloadOf<(typeof fileChannels)['files:replace']>['choice']

// What lies where the user writes is replaced only when he says so, in the page from which he writes.
export class ReplaceQuestions implements StoreFollower {
  private readonly asked = new Map<string, { pageId: string; answer(choice: Choice): void }>()

  constructor(private readonly emit: Emit) {}

  // Whoever doesn't answer has gone: the store needn't stay open for him.
  get count(): number {
    return this.asked.size
  }

  ask(pageId: string, question: ReplaceQuestion): Promise<Choice> {
    const id = randomId(16)
    this.emit('files:replacing', { id, ...question }, pageId)
    return new Promise(answer => this.asked.set(id, { pageId, answer }))
  }

  answer(id: string, choice: Choice): void {
    const question = this.asked.get(id)
    this.asked.delete(id)
    question?.answer(choice)
  }

  pageGone(pageId: string): void {
    for (const [id, question] of this.asked) if (question.pageId === pageId) this.answer(id, null)
  }

  async cutOff(): Promise<void> {
    for (const id of this.asked.keys()) this.answer(id, null)
  }
}
