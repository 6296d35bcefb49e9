// One window: a page in the visible browser, and the frame that the window manager gives it.
import type { Commands, Params } from './devtools'
import { LEAVING } from './guardNews'
import { readPdf } from './pdf'
import type { Frame, System } from './system'
import type { Rect, Size, WindowShape } from './types'

/** What a window asks of the desktop that holds it. */
export interface WindowHome {
  /** What the window manager draws around every window. */
  frame: Frame
  /**
   * In its own full screen the browser shows everyone how to leave it. The window manager's does as well where the
   * frame is the window manager's; null elsewhere.
   */
  screenFiller: Pick<System, 'fillScreen' | 'fillsScreen'> | null
  show: (window: DesktopWindow, visible: boolean) => Promise<void>
}

export interface WindowPlan {
  url: string
  /** Until the page sets one. */
  title: string
  /** None: the system places the window, in this size. */
  bounds?: Promise<Rect | null>
  size: Size
  /** Runs ahead of the page's own scripts, at every load. */
  script: string
}

interface PictureWish {
  format: 'png' | 'jpeg'
  quality?: number
  /** Larger pictures are made smaller; in pixels. */
  width: number
  height?: number
}

/** A large PDF is written to the disk in this time. */
const PREPARED_MS = 10_000
const HANGING_MS = 1000

export class DesktopWindow {
  title: string
  visible = true
  crashed = false
  closed = false
  /** The host has decided that it closes. */
  closing = false
  /** What the page keeps for this window; given back to it when the browser had to start again. */
  readonly storage = new Map<string, string>()
  /** Settled when the window has closed. */
  readonly gone: Promise<void>
  /** To be called when the window has closed. */
  end: () => void = () => undefined
  /** Settled when the window stands and its page begins to load. */
  ready: Promise<void> = Promise.resolve()
  /** The window manager's id; null until it is known. */
  nativeId: string | null = null
  target = ''
  private page: Commands | null = null
  private windowId = 0
  /** The window manager was asked for its full screen. */
  private isFilled = false
  private prints = 0

  constructor(
    readonly id: number,
    readonly plan: WindowPlan,
    private readonly home: WindowHome,
  ) {
    this.title = plan.title
    this.gone = new Promise(resolve => {
      this.end = resolve
    })
  }

  get url(): string {
    return this.plan.url
  }

  /** A new page has taken this window's place, which is to be at `inside` the frame. */
  async attach(page: Commands, target: string, inside: Rect | null): Promise<void> {
    this.page = page
    this.target = target
    this.crashed = false
    this.isFilled = false
    const { windowId, bounds } = await page.send('Browser.getWindowForTarget')
    this.windowId = windowId
    // The browser does not keep to the size that a script asked for.
    if (!inside || (inside.width === bounds.width && inside.height === bounds.height)) return
    const { x: left, y: top, width, height } = inside
    await page.send('Browser.setWindowBounds', { windowId, bounds: { left, top, width, height } })
  }

  /** A command to the window's page. */
  async send(method: string, params?: Params): Promise<any> {
    await this.ready
    if (!this.page) throw new Error('the window has no page')
    return this.page.send(method, params)
  }

  async bounds(): Promise<Rect> {
    const { bounds } = await this.send('Browser.getWindowBounds', { windowId: this.windowId })
    const { frame } = this.home
    return {
      x: bounds.left - frame.left,
      y: bounds.top - frame.top,
      width: bounds.width + frame.left + frame.right,
      height: bounds.height + frame.top + frame.bottom,
    }
  }

  async setBounds(bounds: Rect): Promise<void> {
    await this.setShape('normal')
    const { frame } = this.home
    await this.place({
      left: Math.round(bounds.x + frame.left),
      top: Math.round(bounds.y + frame.top),
      width: Math.round(bounds.width - frame.left - frame.right),
      height: Math.round(bounds.height - frame.top - frame.bottom),
    })
  }

  async shape(): Promise<WindowShape> {
    const { windowState } = (await this.send('Browser.getWindowBounds', { windowId: this.windowId })).bounds
    if (!this.isFilled || !this.nativeId || windowState === 'minimized') return windowState
    return (await this.home.screenFiller?.fillsScreen(this.nativeId)) ? 'fullscreen' : windowState
  }

  async setShape(shape: WindowShape): Promise<void> {
    const filler = this.home.screenFiller
    if (filler && this.nativeId && (shape === 'fullscreen' || this.isFilled)) {
      this.isFilled = shape === 'fullscreen'
      await filler.fillScreen(this.nativeId, this.isFilled)
    }
    const now = await this.shape()
    if (now === shape) return
    // The browser refuses to go from one special shape straight to another.
    if (now !== 'normal' && shape !== 'normal') await this.place({ windowState: 'normal' })
    await this.place({ windowState: shape })
  }

  private place(bounds: Record<string, unknown>): Promise<void> {
    return this.send('Browser.setWindowBounds', { windowId: this.windowId, bounds })
  }

  /** Brings the window to the front, also from the taskbar or when it was hidden. */
  async focus(): Promise<void> {
    await this.setVisible(true)
    if ((await this.shape()) === 'minimized') await this.place({ windowState: 'normal' })
    await this.send('Target.activateTarget', { targetId: this.target })
  }

  async setVisible(visible: boolean): Promise<void> {
    if (visible === this.visible) return
    await this.home.show(this, visible)
    this.visible = visible
  }

  /** Closes without asking anyone. */
  async close(): Promise<void> {
    this.closing = true
    if (!this.closed) await this.send('Target.closeTarget', { targetId: this.target })
  }

  async evaluate(expression: string): Promise<any> {
    const { result, exceptionDetails } = await this.send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }

  /** The page keeps what it will show again. */
  async prepareReload(): Promise<void> {
    await Promise.race([
      this.evaluate(`{
        const works = []
        dispatchEvent(new CustomEvent('quorvel:reload', { detail: works }))
        Promise.allSettled(works).then(() => undefined)
      }`),
      new Promise(resolve => setTimeout(resolve, PREPARED_MS)),
    ])
  }

  /** Loads the page anew. The browser's question before that would bring the window to the front. */
  async reload(): Promise<void> {
    const noAnswer = new Promise(resolve => setTimeout(resolve, HANGING_MS))
    const leaveUnasked = `dispatchEvent(new Event('${LEAVING}'))`
    if (!this.crashed) await Promise.race([this.evaluate(leaveUnasked).catch(() => undefined), noAnswer])
    await this.send('Page.reload')
  }

  /** Whether the page itself asks to stay: its own answer to the browser's question before leaving. */
  wantsToStay(): Promise<boolean> {
    return this.evaluate(`{
      const question = document.createEvent('BeforeUnloadEvent')
      question.initEvent('beforeunload', false, true)
      dispatchEvent(question)
      question.defaultPrevented || Boolean(question.returnValue)
    }`)
  }

  /** Meanwhile the page answers nothing: the browser lays out its pages, or its user reads the print dialog. */
  get isPrinting(): boolean {
    return this.prints > 0
  }

  async whilePrinting<Result>(work: () => Promise<Result>): Promise<Result> {
    this.prints++
    try {
      return await work()
    } finally {
      this.prints--
    }
  }

  /** The page as PDF, in the paper size that its print styles set, with its headings as bookmarks. */
  pdf(): Promise<Buffer> {
    const options = {
      preferCSSPageSize: true,
      printBackground: true,
      generateTaggedPDF: true,
      generateDocumentOutline: true,
    }
    return this.whilePrinting(() => readPdf(this, options))
  }

  /** The visible part of the page in Base64, at most as large as asked. */
  async picture({ width, height, ...look }: PictureWish): Promise<string> {
    const { cssVisualViewport: view } = await this.send('Page.getLayoutMetrics')
    const density = await this.evaluate('devicePixelRatio')
    const fit = Math.min(width / view.clientWidth, (height ?? Number.POSITIVE_INFINITY) / view.clientHeight)
    const clip = { x: 0, y: 0, width: view.clientWidth, height: view.clientHeight }
    const scale = Math.min(1, fit / density)
    return (await this.send('Page.captureScreenshot', { ...look, clip: { ...clip, scale } })).data
  }

  /** An editing command of the browser's own, on whatever has the focus in the page. */
  async edit(command: 'paste' | 'pasteAndMatchStyle'): Promise<void> {
    // Where the page itself takes the text, the key's own command would paste once more, with all looks.
    const key = command === 'paste' ? { key: 'v', code: 'KeyV', windowsVirtualKeyCode: 86, modifiers: 2 } : {}
    await this.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key, commands: [command] })
    await this.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key })
  }
}
