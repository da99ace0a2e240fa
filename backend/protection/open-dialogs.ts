import { UserError } from '../errors'
import type { DialogPort } from '../ports'

// The system's dialogs, and how many of them wait for the user now.
export class OpenDialogs {
  count = 0

  // `explain`: why there is none to choose a folder with. Whoever asked takes that for a cancel.
  watch(dialogs: DialogPort, explain: (refusal: UserError) => void): DialogPort {
    return {
      saveFile: name => this.during(dialogs.saveFile(name)),
      openFile: extensions => this.during(dialogs.openFile(extensions)),
      openFolder: () =>
        this.during(dialogs.openFolder()).catch(error => {
          if (!(error instanceof UserError)) throw error
          explain(error)
          return null
        }),
      confirm: question => this.during(dialogs.confirm(question)),
    }
  }

  private async during<T>(answer: Promise<T>): Promise<T> {
    this.count += 1
    try {
      return await answer
    } finally {
      this.count -= 1
    }
  }
}
