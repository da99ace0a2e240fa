import type { DialogPort } from '../ports'

// The system's dialogs, and how many of them wait for the user now.
export class OpenDialogs {
  count = 0

  watch(dialogs: DialogPort): DialogPort {
    return {
      saveFile: name => this.during(dialogs.saveFile(name)),
      openFile: extensions => this.during(dialogs.openFile(extensions)),
      openFolder: () => this.during(dialogs.openFolder()),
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
