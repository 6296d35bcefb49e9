// The paragraph or list that is being written in is laid out by itself. A letter would otherwise have the browser lay out
// and paint anew all that stands beside it, which is the whole text. It holds for as long as no line comes or goes.
import type { EditorState, PluginView } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { COLUMN_TURN, edgeMargin, TURN } from './measure/elements'
import { shownPages } from './shownPages'

/** Whatever else changes its height, such as a font that comes, finds the block as it was after this time. */
const RESTS = 2000 // ms without a letter

interface Held {
  element: HTMLElement
  looks: string
  lines: string
}

/** All but the letters. */
const looksOf = (element: HTMLElement): string =>
  [element.getElementsByTagName('*').length, ...Array.from(element.attributes, ({ value }) => value)].join(
    '\n',
  )

/** Where its first line begins, its last one ends, and the next block stands. */
function linesOf(element: HTMLElement): string {
  const range = element.ownerDocument.createRange()
  range.selectNodeContents(element)
  const own = element.getBoundingClientRect()
  const lines = range.getBoundingClientRect()
  const next = element.nextElementSibling?.getBoundingClientRect().top ?? own.bottom
  return [own.height, lines.top - own.top, lines.bottom - own.top, next - own.top]
    .map(each => each.toFixed(2))
    .join()
}

/** These may stand outside their block. */
const BEYOND = `.${TURN}, .${COLUMN_TURN}, .pw-narrowing, .pw-floats, .page-widget, [data-node="image"]`

/** To look through more elements at each key would take longer than it saves. */
const MOST_PARTS = 1000

/** The top-level block with the caret, where it keeps to its place. */
function blockAtCaret({ state, dom }: EditorView): HTMLElement | null {
  const { $head, empty } = state.selection
  if (!empty || !$head.parent.isTextblock) return null
  const element = elementAt(dom)
  if (!element || element.getElementsByTagName('*').length > MOST_PARTS) return null
  return element.querySelector(BEYOND) ? null : element
}

function elementAt(dom: HTMLElement): HTMLElement | null {
  let node = dom.ownerDocument.getSelection()?.focusNode ?? null
  while (node && node.parentNode !== dom) node = node.parentNode
  return node instanceof HTMLElement ? node : null
}

class OwnLayout implements PluginView {
  private held: Held | null = null
  /** It would stand elsewhere by itself, as text beside a picture does, or a table, whose margins reach through its frame. */
  private refused: HTMLElement | null = null
  private frame = 0
  private rest: ReturnType<typeof setTimeout> | undefined

  /** A new block moves all others anyway: better in the same layout than in one more. */
  private readonly onKey = ({ key }: KeyboardEvent) => {
    if (key === 'Enter') this.release()
  }

  constructor(private readonly view: EditorView) {
    view.dom.addEventListener('keydown', this.onKey, true)
  }

  update(view: EditorView, before: EditorState): void {
    const { state } = view
    const isTyped = isChangedAtCaret(state, before)
    const holds = isTyped ? this.stillHolds() : state.doc === before.doc && hasSamePages(state, before)
    if (!holds) this.release()
    if (!isTyped) return
    clearTimeout(this.rest)
    this.rest = setTimeout(() => this.release(), RESTS)
    if (this.held || this.frame) return
    // After the frame that shows the letter.
    this.frame = requestAnimationFrame(() =>
      setTimeout(() => {
        this.frame = 0
        if (!view.isDestroyed) this.hold()
      }),
    )
  }

  destroy(): void {
    this.view.dom.removeEventListener('keydown', this.onKey, true)
    clearTimeout(this.rest)
    cancelAnimationFrame(this.frame)
  }

  private stillHolds(): boolean {
    if (!this.held) return false
    const { element, looks, lines } = this.held
    return blockAtCaret(this.view) === element && looksOf(element) === looks && linesOf(element) === lines
  }

  private hold(): void {
    const element = blockAtCaret(this.view)
    if (!element || element === this.refused) return
    const lines = linesOf(element)
    // Told with four digits, and cut down to 64ths of a pixel when it comes back.
    const height = `${Number.parseFloat(getComputedStyle(element).height) + 0.005}px`
    // The last item of a list leaves room below it, which a block with a layout of its own would keep inside.
    const below = `${edgeMargin(element, 'Bottom')}px`
    this.change(() => {
      element.dataset.ownLayout = ''
      element.style.setProperty('--own-height', height)
      element.style.setProperty('--own-below', below)
    })
    this.held = { element, looks: looksOf(element), lines }
    if (linesOf(element) === lines) return
    this.refused = element
    this.release()
  }

  private release(): void {
    if (!this.held) return
    const { element } = this.held
    this.held = null
    this.change(() => {
      delete element.dataset.ownLayout
      element.style.removeProperty('--own-height')
      element.style.removeProperty('--own-below')
      if (!element.getAttribute('style')) element.removeAttribute('style')
    })
  }

  /** The editor would take it for a change by the user. */
  private change(act: () => void): void {
    const { domObserver } = this.view as unknown as { domObserver: { stopped: (act: () => void) => void } }
    domObserver.stopped(act)
  }
}

/** In the block with the caret, and nowhere else. */
function isChangedAtCaret({ doc, selection }: EditorState, { doc: old }: EditorState): boolean {
  if (doc === old || doc.childCount !== old.childCount) return false
  const own = selection.$head.index(0)
  return doc.children.every((block, i) => i === own || block === old.child(i))
}

const hasSamePages = (state: EditorState, before: EditorState) =>
  shownPages.getState(state)?.set === shownPages.getState(before)?.set

export const watchTyping = (view: EditorView): PluginView => new OwnLayout(view)
