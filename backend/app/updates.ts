import type { UpdateStatus } from '../../shared/channels/app'
import type { Emit } from '../context'

// The state of the program's own updates. No build has an update source yet:
// whatever is asked for, the answer is how to update by hand.
export class Updates {
  private status: UpdateStatus | null = null

  constructor(private readonly emit: Emit) {}

  // The last status that was pushed.
  current(): UpdateStatus | null {
    return this.status
  }

  check(): void {
    this.push({ phase: 'checking' })
    this.refuse()
  }

  refuse(): void {
    this.push({
      phase: 'error',
      message:
        'Эта сборка обновляется вручную: скачайте новую версию с сайта или обновите через менеджер пакетов.',
    })
  }

  private push(status: UpdateStatus): void {
    this.status = status
    this.emit('app:update-status', status)
  }
}
