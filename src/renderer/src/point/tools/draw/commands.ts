// The commands of the Draw tab.

import type { Controller } from '../../commands'
import {
  type EraserMode,
  type InkPen,
  PEN_KINDS,
  type PenKind,
  penKindOf,
  savePens,
  shownInk,
  strokeTime,
} from '../../ink'
import { type Deck, newId, type SlideData, type SlideElement } from '../../model'
import { currentPen, drawState, endReplay, type InkTool, setDraw } from './state'

export interface DrawCommands {
  readonly ink: InkTool | null
  readonly pens: readonly InkPen[]
  /** Only while a pen or a highlighter is in hand. */
  readonly penId: string | null
  readonly eraserMode: EraserMode
  readonly ruler: boolean
  readonly inkShape: boolean
  readonly replaying: boolean
  /** On the stage and in the show; the deck keeps it. */
  readonly inkHidden: boolean
  /** On any slide. */
  readonly hasInk: boolean
  setInk(tool: InkTool | null): void
  selectPen(id: string): void
  updatePen(id: string, patch: Partial<Pick<InkPen, 'color' | 'width'>>): void
  addPen(kind: PenKind): void
  removePen(id: string): void
  setEraserMode(mode: EraserMode): void
  toggleRuler(): void
  toggleInkShape(): void
  replayInk(): void
  /** Of the current slide. */
  clearInk(): void
  clearAllInk(): void
  toggleHideInk(): void
}

/**
 * Merges these members into PointCommands, so the ribbon reaches them through the same `cmd` as
 * the other commands.
 */
declare module '../../commands/contract' {
  interface PointCommands extends DrawCommands {}
}

const AFTER_REPLAY = 0.4 // seconds

/**
 * A pencil counts as the 'pen' tool. Which of the two is in hand is told by the chosen pen, not by
 * the tool.
 */
const toolOf = ({ kind }: InkPen): InkTool => (kind === 'highlighter' ? kind : 'pen')

const isInk = ({ kind }: SlideElement) => kind === 'ink'

/**
 * All the slides are cleared within one transaction, so clearing the whole deck is a single change
 * to it.
 */
function removeInk(deck: Deck, slides: readonly SlideData[]): void {
  deck.transact(() => {
    for (const { id, els } of slides)
      deck.removeEls(
        id,
        els.filter(isInk).map(el => el.id),
      )
  })
}

/**
 * Taking up a tool empties the selection; putting it down with null keeps the selection as it is.
 * `disarm` comes first, so that whatever was armed is dropped before the ink tool takes over.
 */
function setInk(controller: Controller, tool: InkTool | null): void {
  controller.disarm()
  controller.select(tool ? [] : controller.state.selected)
  setDraw(controller, { tool })
}

function takePen(controller: Controller, pen: InkPen): void {
  setDraw(controller, { chosenId: pen.id })
  setInk(controller, toolOf(pen))
}

/**
 * Stored pens and pens in the state are written together. Changes to the list go through here, or
 * they would be missing from one of the two.
 */
function setPens(controller: Controller, pens: readonly InkPen[]): void {
  savePens(pens)
  setDraw(controller, { pens })
}

/**
 * Does nothing when the slide shows no ink. The timer runs for the sum of the stroke times plus
 * the pause: strokes of 0.5 and 1 second end the replay after 1.9 seconds.
 */
function startReplay(controller: Controller): void {
  const strokes = shownInk(controller.slide)
  if (!strokes.length) return
  const seconds = strokes.reduce((sum, el) => sum + strokeTime(el), AFTER_REPLAY)
  setDraw(controller, { replay: { strokes, timer: setTimeout(() => endReplay(controller), seconds * 1000) } })
}

/**
 * The getters read the `state` taken here once, so they stay current only because `setDraw`
 * changes that same object. Replacing it with a copy would freeze everything this returns.
 */
export function drawCommands(controller: Controller): DrawCommands {
  const state = drawState(controller)
  return {
    get ink() {
      return state.tool
    },
    get pens() {
      return state.pens
    },
    // The pen stays chosen while the lasso or eraser is in hand, but is reported as null then, so
    // that the gallery lights none.
    get penId() {
      return state.tool === 'pen' || state.tool === 'highlighter' ? currentPen(controller).id : null
    },
    get eraserMode() {
      return state.eraserMode
    },
    get ruler() {
      return !!state.ruler
    },
    get inkShape() {
      return state.toShape
    },
    get replaying() {
      return !!state.replay
    },
    get inkHidden() {
      return controller.state.inkHidden
    },
    // Looks through every slide, whether or not the ink is hidden.
    get hasInk() {
      return controller.slides.some(({ els }) => els.some(isInk))
    },
    setInk: tool => setInk(controller, tool ?? null),
    // An id that is no longer in the list is ignored and leaves the present tool in hand.
    selectPen(id) {
      const pen = state.pens.find(pen => pen.id === id)
      if (pen) takePen(controller, pen)
    },
    updatePen(id, patch) {
      const pens = state.pens.map(pen => (pen.id === id ? { ...pen, ...patch } : pen))
      setPens(controller, pens)
    },
    // The new pen starts with the first settings of its kind, goes to the end of the list and is
    // taken in hand at once. It must be in the list before it is chosen.
    addPen(wanted) {
      const kind = penKindOf(wanted)
      const pen = { id: newId(), kind, ...PEN_KINDS[kind].first }
      setPens(controller, [...state.pens, pen])
      setDraw(controller, { chosenId: pen.id, tool: toolOf(pen) })
    },
    // Removing the chosen pen falls back to the first one left, or to no id when the list is
    // empty, and puts the tool down. Removing another pen changes only the list.
    removePen(id) {
      const pens = state.pens.filter(pen => pen.id !== id)
      setPens(controller, pens)
      if (id === state.chosenId) setDraw(controller, { chosenId: pens[0]?.id, tool: null })
    },
    setEraserMode: eraserMode => setDraw(controller, { eraserMode }),
    // Putting the ruler away forgets its place. It returns level in the middle of the stage: at
    // 640, 360 on a stage of 1280 × 720.
    toggleRuler() {
      const { w, h } = controller.stage
      setDraw(controller, { ruler: state.ruler ? null : { x: w / 2, y: h / 2, angle: 0 } })
    },
    toggleInkShape() {
      setDraw(controller, { toShape: !state.toShape })
      // `toShape` has already been flipped by the line above. When it was just turned on without a
      // pen in hand, the first pen that is no highlighter is taken up, or the current one if there
      // are only highlighters.
      if (!state.toShape || state.tool === 'pen') return
      takePen(controller, state.pens.find(({ kind }) => kind !== 'highlighter') ?? currentPen(controller))
    },
    replayInk: () => (state.replay ? endReplay(controller) : startReplay(controller)),
    clearInk: () => removeInk(controller.deck, controller.slide ? [controller.slide] : []),
    clearAllInk: () => removeInk(controller.deck, controller.slides),
    // Hiding the ink also drops it from the selection, or commands could act on elements that
    // cannot be seen. Showing it again leaves the selection alone. Both go into one `set`, so no
    // state between the two is seen.
    toggleHideInk() {
      const inkHidden = !controller.state.inkHidden
      const seen = controller.selection.filter(el => !(inkHidden && isInk(el)))
      controller.set({ inkHidden, selected: seen.map(({ id }) => id) })
    },
  }
}
