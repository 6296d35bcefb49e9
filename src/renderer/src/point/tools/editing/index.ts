// The commands on the deck and the selection as wholes: undo, the label, selecting, copying in place and removing.

import { bridge } from '../../../../../bridge'
import type { SensitivityValue } from '../../../lib/sensitivity'
import type { Controller, KeyEntry, KeyPress } from '../../commands'
import {
  ASIDE,
  animsOf,
  animsOfCopies,
  asideOf,
  type DeckTheme,
  MASTER_ID,
  type SlideAnimation,
  type SlideElement,
  THEMES,
  textKind,
} from '../../model'
import { isSharedField } from '../../stage/sharedField'

export interface EditingCommands {
  readonly theme: DeckTheme
  readonly themes: readonly DeckTheme[]
  readonly sensitivity: SensitivityValue | undefined
  readonly hasSelection: boolean
  readonly hasText: boolean
  /** A box is open for typing. */
  readonly editing: boolean
  /** The lowest of the selected elements. */
  readonly selectedEl: SlideElement | undefined
  readonly selectedCount: number
  readonly canUndo: boolean
  readonly canRedo: boolean
  /** How many slides another device has changed. */
  readonly unread: number
  setSensitivity(value?: SensitivityValue | null): void
  undo(): void
  redo(): void
  selectAll(): void
  duplicate(): void
  remove(): void
  dictate(): void
  markAllRead(): void
}

declare module '../../commands/contract' {
  interface PointCommands extends EditingCommands {}
}

/** Until a box that was just opened has its editor. */
const DICTATE_MS = 250

const undoesHere = ({ inText, event }: KeyPress) => !inText || isSharedField(event.target)

export const EDITING_KEYS: readonly KeyEntry[] = [
  {
    chords: ['Escape'],
    when: ({ controller, inText }) => !inText && !!controller.armedTool,
    run: ({ controller }) => controller.disarm(),
  },
  { chords: ['Ctrl+Z'], when: undoesHere, run: ({ cmd }) => cmd.undo() },
  { chords: ['Ctrl+Y', 'Ctrl+Shift+Z'], when: undoesHere, run: ({ cmd }) => cmd.redo() },
]

/** Some elements of a slide, with the effects that they have in the show. */
export interface Objects {
  els: readonly SlideElement[]
  anims: readonly SlideAnimation[]
}

export function selectedObjects({ slide, selection }: Controller): Objects {
  const ids = new Set(selection.map(({ id }) => id))
  return { els: selection, anims: slide ? animsOf(slide).filter(({ el }) => ids.has(el)) : [] }
}

/** On top of the current slide and a little aside, as one step. They become the selection. */
function addAside(
  controller: Controller,
  { els, anims }: Objects,
  add: (slideId: string, el: SlideElement) => string,
): void {
  const { slide, deck } = controller
  if (!slide || !els.length) return
  const aside = asideOf(els, slide.els, ASIDE)
  const ids = deck.transact(() => {
    const added = els.map(el => add(slide.id, { ...el, x: el.x + aside, y: el.y + aside }))
    const renamed = new Map(els.map(({ id }, i) => [id, added[i]]))
    const there = animsOf(deck.slide(slide.id)!)
    // What was cut here has its own again.
    const coming = animsOfCopies(anims, renamed).filter(({ el }) => !there.some(anim => anim.el === el))
    if (coming.length && slide.id !== MASTER_ID) deck.setSlide(slide.id, { anims: [...there, ...coming] })
    return added
  })
  controller.select(ids)
}

const addCopy = ({ deck }: Controller, slideId: string, { id, ...el }: SlideElement) =>
  deck.addEl(slideId, { ...el, from: el.from ?? id })

export const addCopies = (controller: Controller, copied: Objects): void =>
  addAside(controller, copied, (slideId, el) => addCopy(controller, slideId, el))

/** Elements that were cut from this deck: they stay the same ones. */
export const moveHere = (controller: Controller, cut: Objects): void =>
  addAside(controller, cut, (slideId, el) => {
    const { z: _place, ...patch } = el
    return controller.deck.pasteEl(slideId, el.id, patch) ? el.id : addCopy(controller, slideId, el)
  })

function dictate(controller: Controller): void {
  const [el] = controller.selection
  if (!controller.state.editingId) {
    if (el && textKind(el)) controller.edit(el.id)
    else controller.cmd.insertText()
  }
  setTimeout(() => {
    controller.typing?.view.focus()
    bridge?.dictate?.().catch(error => console.error('[dictate]', error))
  }, DICTATE_MS)
}

export function editingCommands(controller: Controller): EditingCommands {
  const { deck } = controller
  /**
   * What it changes is shown: that may be on another slide. Where it takes away the current one, as after a new one, the
   * slide before that is shown again.
   */
  const retrace = (step: () => unknown) => () => {
    const { index, state, slides, theme } = controller
    step()
    const ids = deck.ids()
    if (!ids.includes(state.currentId)) return controller.setCurrent(ids[Math.max(0, index - 1)] ?? '')
    const changed = controller.slides.filter(slide => !slides.includes(slide)).map(({ id }) => id)
    const isSeen = theme !== controller.theme || changed.includes(state.currentId)
    if (changed.length && !isSeen) controller.setCurrent(changed[0])
  }
  return {
    get theme() {
      return controller.theme
    },
    themes: THEMES,
    get sensitivity() {
      return deck.sensitivity
    },
    get hasSelection() {
      return controller.selection.length > 0
    },
    get hasText() {
      return controller.selection.some(textKind)
    },
    get editing() {
      return !!controller.typing
    },
    get selectedEl() {
      return controller.selection.at(0)
    },
    get selectedCount() {
      return controller.selection.length
    },
    get canUndo() {
      return deck.undo.canUndo()
    },
    get canRedo() {
      return deck.undo.canRedo()
    },
    get unread() {
      return deck.ids().filter(id => id in controller.state.changed).length
    },
    setSensitivity: value => deck.setSensitivity(value),
    undo: retrace(() => deck.undo.undo()),
    redo: retrace(() => deck.undo.redo()),
    selectAll: () => controller.select(controller.slide?.els.filter(el => !el.hide).map(el => el.id) ?? []),
    duplicate: () => addCopies(controller, selectedObjects(controller)),
    remove() {
      const { slide, selection } = controller
      if (!slide || !selection.length) return
      controller.select([])
      deck.removeEls(
        slide.id,
        selection.map(el => el.id),
      )
    },
    dictate: () => dictate(controller),
    markAllRead: () => controller.setMarks({}),
  }
}
