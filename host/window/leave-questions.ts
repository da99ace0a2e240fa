import type { CDPSession } from 'puppeteer-core'

// The page always asks before it goes (`beforeunload`), and the browser puts the question
// to us: we say no, have everything saved, and then do what the user wanted.
//
// The question doesn't say what is about to happen. A reload and a way to another address
// are announced right before it, closing the window is not.
export class LeaveQuestions {
  private announced: { isReload: boolean; at: number } | null = null
  private isSettled = false

  constructor(
    private readonly page: CDPSession,
    private readonly mayLeave: () => Promise<boolean>,
    private readonly close: () => Promise<void>,
  ) {
    // From the page's own program, and from the browser's keys and menus.
    page.on('Page.frameRequestedNavigation', ({ reason }) => this.announce(reason === 'reload'))
    page.on('Page.frameStartedNavigating', ({ navigationType }) =>
      this.announce(navigationType.startsWith('reload')),
    )
    page.on('Page.javascriptDialogOpening', ({ type }) => {
      // The user answers all others.
      if (type === 'beforeunload') this.answer().catch(() => {})
    })
    // The browser keeps the question back, and just goes, until the user has touched the
    // page. This counts as a touch.
    page.on('Page.domContentEventFired', () => {
      page.send('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => {})
    })
  }

  async closeWindow(): Promise<void> {
    if (await this.mayLeave()) await this.close()
  }

  async reload(): Promise<void> {
    if (!(await this.mayLeave())) return
    this.isSettled = true
    await this.page.send('Page.reload')
  }

  private announce(isReload: boolean): void {
    this.announced = { isReload, at: performance.now() }
  }

  private async answer(): Promise<void> {
    const { announced, isSettled } = this
    this.announced = null
    this.isSettled = false
    await this.page.send('Page.handleJavaScriptDialog', { accept: isSettled })
    if (isSettled) return
    // An older one belongs to something that raised no question.
    const isClosing = !announced || performance.now() - announced.at > ANNOUNCED_MS
    if (isClosing) await this.closeWindow()
    else if (announced.isReload) await this.reload()
  }
}

const ANNOUNCED_MS = 1000
