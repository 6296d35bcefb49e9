// A second browser without windows: prints pages that nobody sees, and films them.
import { type Browser, type BrowserSetup, startBrowser } from './browser'
import type { Commands, Params } from './devtools'
import { cropPages, paperFor, readPdf } from './pdf'
import type { Size } from './types'

export interface Film {
  /** Ends the filming and its page. */
  stop: () => void
}

export interface FilmPlan extends Size {
  url: string
  /** Runs ahead of the page's own scripts. */
  script: string
  quality: number
  /** `at`: when it was painted, in ms since the epoch. */
  onFrame: (jpeg: Buffer, at: number) => void
  /** The page threw an error, or it or its browser is gone. The film is still to be stopped. */
  onFailure: (reason: string) => void
}

/** It costs memory, so it goes when nobody has used it for a while. */
const IDLE_MS = 30_000
const POINTS = 72

export class HiddenBrowser {
  private browser: Promise<Browser> | null = null
  private readonly films = new Map<string, FilmPlan>()
  private ended: Promise<unknown> = Promise.resolve()
  private users = 0
  private idle: NodeJS.Timeout | undefined

  constructor(private readonly setup: BrowserSetup) {}

  /** Prints pages of this size in points. It runs no scripts and reaches no network. */
  async print(html: string, widthPt: number, heightPt: number): Promise<Buffer> {
    const { page, close } = await this.open({ width: 800, height: 600 })
    try {
      await page.send('Emulation.setScriptExecutionDisabled', { value: true })
      await page.send('Fetch.enable') // and every request fails
      const { frameTree } = await page.send('Page.getFrameTree')
      await page.send('Page.setDocumentContent', { frameId: frameTree.frame.id, html })
      const pdf = await readPdf(page, {
        printBackground: true,
        paperWidth: paperFor(widthPt) / POINTS,
        paperHeight: paperFor(heightPt) / POINTS,
        marginTop: 0,
        marginBottom: 0,
        marginLeft: 0,
        marginRight: 0,
      })
      return cropPages(pdf, widthPt, heightPt)
    } finally {
      close()
    }
  }

  /** Opens a page and hands over every picture that it paints. */
  async film(plan: FilmPlan): Promise<Film> {
    const { page, session, close } = await this.open(plan)
    this.films.set(session, plan)
    const { width, height, quality } = plan
    const stop = () => {
      if (this.films.delete(session)) close()
    }
    try {
      await page.send('Runtime.enable')
      await page.send('Emulation.setDeviceMetricsOverride', {
        width,
        height,
        deviceScaleFactor: 1,
        mobile: false,
      })
      await page.send('Page.addScriptToEvaluateOnNewDocument', { source: plan.script })
      await page.send('Page.startScreencast', { format: 'jpeg', quality, maxWidth: width, maxHeight: height })
      const { errorText } = await page.send('Page.navigate', { url: plan.url })
      if (errorText) throw new Error(errorText)
    } catch (error) {
      stop()
      throw error
    }
    return { stop }
  }

  async quit(): Promise<void> {
    clearTimeout(this.idle)
    const { browser } = this
    this.browser = null
    // Asked again while it ends, this waits for the same end.
    if (browser)
      this.ended = browser.then(({ process, gone }) => {
        process.kill()
        return gone
      })
    await this.ended
  }

  private async open({ width, height }: Size) {
    clearTimeout(this.idle)
    this.users++
    this.browser ??= this.ended.then(() => this.start())
    const { tools } = await this.browser
    const { targetId } = await tools.send('Target.createTarget', {
      url: 'about:blank',
      newWindow: true,
      width,
      height,
    })
    const { sessionId } = await tools.send('Target.attachToTarget', { targetId, flatten: true })
    const page: Commands = tools.page(sessionId)
    await page.send('Page.enable')
    const close = () => {
      tools.send('Target.closeTarget', { targetId }).catch(() => undefined) // the browser is gone
      if (--this.users === 0) this.idle = setTimeout(() => void this.quit(), IDLE_MS)
    }
    return { page, session: sessionId as string, close }
  }

  private async start(): Promise<Browser> {
    const browser = startBrowser(this.setup, ['--headless', '--hide-scrollbars', '--mute-audio'])
    const { tools } = browser
    tools.on('Page.screencastFrame', ({ data, metadata, sessionId }: Params, session) => {
      // Unanswered, the browser sends no further frame.
      tools.send('Page.screencastFrameAck', { sessionId }, session).catch(() => undefined) // stopped meanwhile
      const plan = this.films.get(session!)
      const frame = Buffer.from(data, 'base64')
      if (plan && hasSize(frame, plan)) plan.onFrame(frame, metadata.timestamp * 1000 || Date.now())
    })
    tools.on('Fetch.requestPaused', ({ requestId }, session) => {
      tools.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }, session).catch(() => undefined) // the page is gone
    })
    const fail = (session: string | undefined, reason: string) => this.films.get(session!)?.onFailure(reason)
    tools.on('Inspector.targetCrashed', (_params, session) => fail(session, 'the page crashed'))
    tools.on('Runtime.exceptionThrown', ({ exceptionDetails: { exception, text } }, session) =>
      fail(session, exception?.description ?? text),
    )
    void browser.gone.then(exit => {
      if (!browser.process.killed) this.browser = null // after `quit`, the next one may be there already
      for (const session of [...this.films.keys()]) fail(session, `the browser ended (${exit})`)
    })
    return browser
  }
}

/** The first pictures of a film may still have the size that its page was opened with. */
function hasSize(jpeg: Buffer, { width, height }: Size): boolean {
  let at = 2
  // Segments, each with its length, up to the one that holds the size.
  while (at + 9 < jpeg.length && (jpeg[at + 1]! < 0xc0 || jpeg[at + 1]! > 0xc3))
    at += 2 + jpeg.readUInt16BE(at + 2)
  if (at + 9 >= jpeg.length) return false
  return Math.abs(jpeg.readUInt16BE(at + 7) - width) < 2 && Math.abs(jpeg.readUInt16BE(at + 5) - height) < 2
}
