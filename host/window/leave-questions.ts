import type { CDPSession } from 'puppeteer-core'

// The page always asks before it goes (`beforeunload`), and the browser puts the question
// to us: we say no, have everything saved, and then do what the user wanted.
//
// The question doesn't say what is about to happen. A reload and a way to another address
// are announced right before it, closing the window is not.
export class LeaveQuestions {
  private frameId = ''
  private announced: { isReload: boolean; at: number } | null = null
  // We have allowed a reload: the next question is about it.
  private isReloading = false
  private takers = 0

  constructor(
    private readonly page: CDPSession,
    private readonly mayLeave: () => Promise<boolean>,
    private readonly close: () => Promise<void>,
  ) {
    // From the page's own program, and from the browser's keys and menus.
    page.on('Page.frameRequestedNavigation', ({ frameId, reason }) =>
      this.announce(frameId, reason === 'reload'),
    )
    page.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
      // Anchors and the page's own history keep the document.
      if (/sameDocument/i.test(navigationType)) return
      this.announce(frameId, navigationType.startsWith('reload'))
    })
    page.on('Page.javascriptDialogOpening', ({ type }) => {
      // The user answers all others.
      if (type === 'beforeunload' && this.takers === 0) this.answer().catch(() => {})
    })
    // A page that had crashed goes without a question, and none is expected any more.
    page.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return
      this.announced = null
      this.isReloading = false
    })
    // The browser keeps the question back, and just goes, until the user has touched the
    // page. This counts as a touch.
    page.on('Page.domContentEventFired', () => {
      page.send('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => {})
    })
  }

  // Asked for, because a busy browser doesn't always tell which page has come.
  async start(): Promise<void> {
    const { frameTree } = await this.page.send('Page.getFrameTree')
    this.frameId = frameTree.frame.id
  }

  async closeWindow(): Promise<void> {
    if (await this.mayLeave()) await this.close()
  }

  async reload(): Promise<void> {
    if (!(await this.mayLeave())) return
    this.isReloading = true
    await this.page.send('Page.reload')
  }

  // Whoever takes the page away answers them, until another one is there.
  async leaveTo(takeAway: () => Promise<void>): Promise<void> {
    this.takers += 1
    try {
      await takeAway()
    } finally {
      this.takers -= 1
    }
  }

  private announce(frameId: string, isReload: boolean): void {
    // Frames inside the page come and go without a question.
    if (frameId === this.frameId) this.announced = { isReload, at: performance.now() }
  }

  private async answer(): Promise<void> {
    const { announced, isReloading } = this
    this.announced = null
    this.isReloading = false
    await this.page.send('Page.handleJavaScriptDialog', { accept: isReloading })
    if (isReloading) return
    const isClosing = !announced || performance.now() - announced.at > ANNOUNCED_MS
    if (isClosing) await this.closeWindow()
    else if (announced.isReload) await this.reload()
  }
}

// A busy page asks late.
const ANNOUNCED_MS = 5000
