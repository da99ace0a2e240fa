import { answersSoon } from '../disk/answers'
import { UserError } from '../errors'
import type { DialogPort } from '../ports'

// The system's dialogs, and how many of them wait for the user now.
export class OpenDialogs {
  count = 0

  // `explain`: why there is none to choose with. Whoever asked takes that for a cancel.
  watch(dialogs: DialogPort, explain: (refusal: UserError) => void): DialogPort {
    const choice = (answer: Promise<string | null>) =>
      this.during(answer.then(requireAnswer)).catch(error => {
        if (!(error instanceof UserError)) throw error
        explain(error)
        return null
      })
    return {
      asksToReplace: dialogs.asksToReplace,
      saveFile: name => choice(dialogs.saveFile(name)),
      openFile: extensions => choice(dialogs.openFile(extensions)),
      openFolder: () => choice(dialogs.openFolder()),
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

// All of the program would wait for a disk that hangs.
async function requireAnswer(path: string | null): Promise<string | null> {
  if (path && !(await answersSoon(path))) throw new UserError('refusal.silentDisk', { path })
  return path
}
