// The window list, arrangement over the screen, and the side-by-side view.
import type { WindowEntry, WindowsState } from '../bridge'
import type { Rect } from '../shell/types'
import { type AppWindow, cleanDocId } from './appWindows'
import type { Guest } from './door'
import { type Host, ownerOf } from './host'
import { otherScreen } from './show'

/** The bounds of window i of n. */
type Layout = (i: number, n: number, area: Rect) => Rect

/**
 * Full-width rows, with the rounding remainder in the last one: 1040 pixels for three windows give
 * rows of 346, and the last starts at 692 with 348.
 */
const stacked: Layout = (i, n, area) => {
  const height = Math.floor(area.height / n)
  return {
    ...area,
    y: area.y + i * height,
    height: i === n - 1 ? area.height - i * height : height,
  }
}

const STEP = 32

const LAYOUTS: Record<string, Layout> = {
  vertical(i, n, area) {
    const width = Math.floor(area.width / n)
    return { ...area, x: area.x + i * width, width: i === n - 1 ? area.width - i * width : width }
  },
  // The size depends on n and not on i, so all windows are equally large. Four windows on 1920 by
  // 1040 get 1920 - 96 - 120 = 1704 by 1040 - 96 - 80 = 864. On small screens the minimum of 600
  // by 400 wins, even if windows then reach past the area.
  cascade: (i, n, area) => ({
    x: area.x + STEP * i,
    y: area.y + STEP * i,
    width: Math.max(600, area.width - (n - 1) * STEP - 120),
    height: Math.max(400, area.height - (n - 1) * STEP - 80),
  }),
  // Fills a grid row by row. Five windows need 3 columns and 2 rows; on 1920 by 1040 the last, i =
  // 4, stands in column 1 of row 1, at 640, 520. Rounding remainders stay uncovered here.
  tiled(i, n, area) {
    const columns = Math.ceil(Math.sqrt(n))
    const width = Math.floor(area.width / columns)
    const height = Math.floor(area.height / Math.ceil(n / columns))
    return {
      x: area.x + (i % columns) * width,
      y: area.y + Math.floor(i / columns) * height,
      width,
      height,
    }
  },
}

/**
 * The mode comes from a page. Looking at own keys alone keeps inherited names such as toString
 * from being taken for a layout; whatever is unknown is stacked.
 */
export const boundsFor = (mode: unknown, i: number, n: number, area: Rect): Rect =>
  (typeof mode === 'string' && Object.hasOwn(LAYOUTS, mode) ? LAYOUTS[mode]! : stacked)(i, n, area)

/** The asking window takes the right half, the other one the left and the odd pixel. */
export function pairBounds(area: Rect): { a: Rect; b: Rect } {
  // For a width of 1921 half is 960: a starts at 961 and is 960 wide, b starts at the left edge
  // and is 961 wide.
  const half = Math.floor(area.width / 2)
  return {
    a: { ...area, x: area.x + area.width - half, width: half },
    b: { ...area, width: area.width - half },
  }
}

/** Windows that share a title get a running number. */
export function nameWindows(
  windows: readonly { id: number; title: string }[],
  asking: number,
): WindowEntry[] {
  const seen = new Map<string, number>()
  return windows.map(({ id, title }) => {
    const number = (seen.get(title) ?? 0) + 1
    seen.set(title, number)
    // Numbers are counted in list order for unique titles too, but shown only where another window
    // has the same title.
    const shared = windows.filter(other => other.title === title).length > 1
    return { id, title: shared ? `${title}:${number}` : title, focused: id === asking }
  })
}

interface Pair {
  a: AppWindow
  b: AppWindow
  sync: boolean
}

const RETURN_MS = 50

/**
 * Keeps two pieces of state over the host's windows: the pair shown side by side, and the windows
 * that pages have hidden. The constructor connects the page requests to them; windowsChanged
 * passes the pair's state on to the visible windows, and forgetWindow must be called for a closed
 * window so that neither piece keeps it.
 */
export class WindowGroup {
  private pair: Pair | null = null
  private readonly hidden = new Set<AppWindow>()

  constructor(private readonly host: Host) {
    const { door, windows } = host
    const owner = (guest: Guest) => ownerOf(host, guest)

    door.handle('windows:open', async (guest, docId) => {
      await windows.createWindow({ docId: cleanDocId(docId), neighbour: owner(guest) }).desk.ready
    })
    door.handle('windows:list', guest =>
      nameWindows(
        this.listed().map(({ id, desk }) => ({ id, title: desk.title })),
        owner(guest).id,
      ),
    )
    door.handle('windows:focus', async (_guest, id) => {
      await this.listed()
        .find(window => window.id === id)
        ?.desk.focus()
    })
    // The windows are spread over the screen of the asking one, wherever they stood before, and
    // are moved one after another in list order.
    door.handle('windows:arrange', async (guest, mode) => {
      const all = this.listed()
      if (!all.length) return
      const area = await this.areaOf(owner(guest))
      for (const [i, { desk }] of all.entries()) await desk.setBounds(boundsFor(mode, i, all.length, area))
    })
    door.handle('windows:hide', guest => this.hide(owner(guest)))
    // A window can be shown again by another way than windows:unhide and still be in the set, so
    // visibility is checked as well.
    door.handle('windows:hidden', () =>
      [...this.hidden].filter(({ desk }) => !desk.visible).map(({ id, desk }) => ({ id, title: desk.title })),
    )
    door.handle('windows:unhide', async (_guest, id) => {
      const window = [...this.hidden].find(other => other.id === id)
      if (!window) return
      this.hidden.delete(window)
      await window.desk.focus()
      this.windowsChanged()
    })
    door.handle('windows:side-by-side', async (guest, other) => {
      const a = owner(guest)
      const b = this.listed().find(window => window.id === other)
      // An unknown id, a window that is not visible, or the asking window itself dissolves the
      // present pair. A new pair starts with scrolling in step.
      this.pair = b && b !== a ? { a, b, sync: true } : null
      await this.placePair()
      this.windowsChanged()
    })
    door.handle('windows:reset', () => this.placePair())
    door.handle('windows:sync', (_guest, on) => {
      if (this.pair) this.pair.sync = Boolean(on)
      this.windowsChanged()
    })
    door.handle('windows:state', () => this.state())
    door.handle('windows:fullscreen', async (guest, on, display) => {
      const { desk } = owner(guest)
      if (on !== true) return host.fullscreen.release(desk)
      const isPlaced = typeof display === 'number'
      // Without a display number no bounds are passed; otherScreen also gives undefined when the
      // window is on that screen already.
      await host.fullscreen.hold(
        desk,
        guest,
        isPlaced ? await otherScreen(host.desktop, desk, display) : undefined,
      )
    })
    door.handle('windows:key-fullscreen', guest => host.fullscreen.isByKey(owner(guest).desk))
    door.handle('windows:leave-fullscreen', guest => host.fullscreen.leaveByKey(owner(guest).desk))
    // Passes a scroll position to the other window of the pair. The ratio is held between 0 and 1,
    // so 1.2 arrives as 1, and a value that is no finite number is dropped. Pages outside the pair
    // have no partner.
    door.hear('windows:scrolled', (guest, ratio) => {
      if (!this.pair?.sync || !Number.isFinite(ratio)) return
      const { a, b } = this.pair
      const partner = guest === a.guest ? b : guest === b.guest ? a : null
      if (partner?.desk.visible) partner.guest.tell('windows:scroll', Math.min(1, Math.max(0, ratio)))
    })
  }

  /** Tells every window that windows opened, closed or changed their titles. */
  windowsChanged(): void {
    const state = this.state()
    for (const { guest } of this.listed()) guest.tell('windows:state', state)
  }

  /** A window has closed. When no visible one is left, the hidden ones come back. */
  forgetWindow(window: AppWindow): void {
    if (this.pair?.a === window || this.pair?.b === window) this.pair = null
    this.hidden.delete(window)
    // The list is looked at after a short wait, so a window that opens in the meantime keeps the
    // hidden ones hidden.
    setTimeout(() => {
      if (!this.listed().length) {
        // Copied first, because clearing the set would leave nothing to show.
        const back = [...this.hidden]
        this.hidden.clear()
        for (const { desk } of back) desk.setVisible(true).catch(error => console.error('[window]', error))
      }
      this.windowsChanged()
    }, RETURN_MS)
  }

  /**
   * The windows that count for lists, arrangement and messages; hidden and closed ones are left
   * out.
   */
  private listed = () => this.host.windows.all().filter(({ desk }) => desk.visible && !desk.closed)

  private state = (): WindowsState => ({
    sideBySide: this.pair !== null,
    sync: this.pair?.sync ?? false,
  })

  /** The screen that holds most of the window, less its panels. */
  private async areaOf(window: AppWindow): Promise<Rect> {
    return (await this.host.desktop.displayOf(window.desk)).workArea
  }

  private async hide(window: AppWindow): Promise<boolean> {
    // The last visible window stays, or the user would have none from which to bring others back.
    if (this.listed().length <= 1) return false
    await window.desk.setVisible(false)
    // Added after the window is really out of sight; if hiding fails, the set stays as it was.
    this.hidden.add(window)
    this.windowsChanged()
    return true
  }

  private async placePair() {
    if (!this.pair) return
    const { a, b } = this.pair
    // A pair needs both windows visible. If one was hidden or closed, the pair is given up and the
    // remaining windows are told, instead of half the screen being left empty.
    if (!this.listed().includes(a) || !this.listed().includes(b)) {
      this.pair = null
      this.windowsChanged()
      return
    }
    const bounds = pairBounds(await this.areaOf(a))
    await Promise.all([a.desk.setBounds(bounds.a), b.desk.setBounds(bounds.b)])
  }
}
