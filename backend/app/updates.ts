import type { UpdateStatus } from '../../shared/channels/app'
import { t } from '../../shared/translate'
import type { Basis } from '../basis'

// The state of the program's own updates. No build has an update source yet:
// whatever is asked for, the answer is how to update by hand.
export class Updates {
  private status: UpdateStatus | null = null

  constructor(private readonly context: Pick<Basis, 'emit' | 'settings'>) {}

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
      message: t(this.context.settings.onDevice().uiLocale, 'help.autoUpdateManualBuild'),
    })
  }

  private push(status: UpdateStatus): void {
    this.status = status
    this.context.emit('app:update-status', status)
  }
}
