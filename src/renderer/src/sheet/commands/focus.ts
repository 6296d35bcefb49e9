// The keyboard focus: it belongs to the grid's text input, or to the formula bar while an edit stands there.

import type { SheetController } from './controller'

/** A tab's name that is being typed says so itself. It is left when its user presses elsewhere. */
const NEVER_LEFT = '[data-keeps-focus]'
const NOT_LEFT_UNASKED = `${NEVER_LEFT}, [role="dialog"], .popover, .side-pane`

export class Focus {
  /** The grid's input, which is also the editor over the cell, and the formula bar's editor. */
  cell: HTMLTextAreaElement | null = null
  bar: HTMLTextAreaElement | null = null

  constructor(private readonly ctl: SheetController) {}

  get editor(): HTMLTextAreaElement | null {
    return (this.ctl.state.edit?.source === 'bar' && this.bar) || this.cell
  }

  take(): void {
    this.#move(NEVER_LEFT)
    this.#later()
  }

  /** Before a press on `target`: what has the keyboard keeps it from the program, not from its user. */
  leave(target: Element): void {
    const { activeElement } = document
    const keeper = activeElement?.closest(NEVER_LEFT)
    if (keeper && !keeper.contains(target)) (activeElement as HTMLElement).blur()
  }

  takeBack(): void {
    this.#move(NOT_LEFT_UNASKED)
    this.#later()
  }

  /** When `work` has ended, unless the user has gone on to a field by then: what he types there is meant for it. */
  takeBackAfter<Result>(work: Promise<Result>): Promise<Result> {
    const focused = () => this.editor?.ownerDocument.activeElement
    const before = focused()
    const isElsewhere = (now = focused()) =>
      now !== before && now?.matches('input, textarea, select') && !now.closest(NOT_LEFT_UNASKED)
    return work.finally(() => {
      if (!isElsewhere()) this.takeBack()
    })
  }

  /** The dialog or menu that has the focus may be about to go. */
  #later(): void {
    const before = this.editor?.ownerDocument.activeElement
    if (!before || before === this.editor) return
    requestAnimationFrame(() => {
      const now = document.activeElement
      if (now === before || !now?.matches('input, textarea')) this.#move(NOT_LEFT_UNASKED)
    })
  }

  #move(keeping: string): void {
    const { editor } = this
    if (!editor || this.ctl.closed || document.querySelector('.modal-backdrop')) return
    if (!document.activeElement?.closest(keeping)) editor.focus({ preventScroll: true })
  }
}
