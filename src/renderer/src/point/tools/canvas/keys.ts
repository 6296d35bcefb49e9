// The keys of the canvas, and the opening of text for typing.

import { flushSync } from 'react-dom'
import type { Controller, ElementOpener, KeyEntry, KeyPress } from '../../commands'
import { plainText, type SlideElement, textKind } from '../../model'
import { LEAST_SIZE } from '../../stage/gestures'

export const TEXT_OPENER: ElementOpener = {
  opens: el => textKind(el) || el.kind === 'table',
  open: (controller, el) => controller.edit(el.id),
}

/** On screen, whatever the direction of the text. */
const ARROWS = { ArrowLeft: [-1, 0], ArrowRight: [1, 0], ArrowUp: [0, -1], ArrowDown: [0, 1] }

const hasSelection = ({ cmd }: KeyPress) => cmd.hasSelection

const nudges = (modifier: string, step: number): KeyEntry[] =>
  Object.entries(ARROWS).map(([key, [dx, dy]]) => ({
    chords: [modifier + key],
    when: hasSelection,
    run: ({ controller }) =>
      controller.updateSelected(({ x, y }) => ({ x: x + dx * step, y: y + dy * step })),
  }))

const SIZE_STEP = 10

/** Around its middle. What would look pulled out of shape keeps its proportions. */
function grown(el: SlideElement, across: number, up: number): Partial<SlideElement> | undefined {
  const { x, y, w, h } = el
  const inProportion = !textKind(el) && el.kind !== 'table' && w > 0 && h > 0
  const wider = inProportion && up ? (up * w) / h : across
  const higher = inProportion && across ? (across * h) / w : up
  const size = { w: Math.round(w + wider), h: Math.round(h + higher) }
  if ((wider < 0 && size.w < LEAST_SIZE) || (higher < 0 && size.h < LEAST_SIZE)) return undefined
  return { ...size, x: Math.round(x + (w - size.w) / 2), y: Math.round(y + (h - size.h) / 2) }
}

const sizes = Object.entries(ARROWS).map(
  ([key, [dx, dy]]): KeyEntry => ({
    chords: [`Ctrl+Shift+${key}`],
    when: hasSelection,
    run: ({ controller }) => controller.updateSelected(el => grown(el, dx * SIZE_STEP, -dy * SIZE_STEP)),
  }),
)

function opening({ controller }: KeyPress) {
  const [el, ...others] = controller.selection
  const opener = el && !others.length && controller.openerOf(el)
  return opener ? () => opener.open(controller, el) : undefined
}

const writes = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent) =>
  !ctrlKey && !metaKey && !altKey && !/^[A-Z]\w+$/.test(key)

/** What a first letter goes into: the selected text, or with nothing selected the first box that waits for one. */
function awaitsLetter({ controller, event }: KeyPress): SlideElement | undefined {
  const { slide, selection, state } = controller
  if (state.view === 'sorter') return undefined
  if (selection.length) return selection.find(el => selection.length === 1 && textKind(el))
  if (event.key === ' ') return undefined // alone, it would only hide what the box asks for
  return slide?.els.find(el => el.ph && !el.hide && textKind(el) && !plainText(el.text))
}

export const FIRST_LETTER: KeyEntry = {
  keepDefault: true,
  when: press => writes(press.event) && !!awaitsLetter(press),
  run: press => flushSync(() => press.controller.edit(awaitsLetter(press)!.id)),
}

/** Escape with nothing selected: a Tab right after it leaves the slide. Any other step begins with its first object again. */
const leaving = new WeakSet<Controller>()

function leave(controller: Controller): void {
  leaving.add(controller)
  const listening = new AbortController()
  const { signal } = listening
  const stay = () => {
    leaving.delete(controller)
    listening.abort()
  }
  addEventListener('focusin', stay, { signal })
  addEventListener('keydown', ({ key }) => /^(Tab|Shift)$/.test(key) || stay(), { signal, capture: true })
}

/** The next object on the slide. None after the last one: there Tab goes on to the notes. */
function objectBy({ controller }: KeyPress, by: 1 | -1): string | undefined {
  const { slide, selection } = controller
  if (!selection.length && leaving.delete(controller)) return
  const ids = slide?.els.filter(el => !el.hide).map(el => el.id) ?? []
  const at = ids.indexOf(selection.at(by > 0 ? -1 : 0)?.id ?? '')
  return at < 0 ? ids.at(by > 0 ? 0 : -1) : ids[at + by]
}

const objectKeys = Object.entries({ Tab: 1, 'Shift+Tab': -1 } as const).map(
  ([chord, by]): KeyEntry => ({
    chords: [chord],
    when: press => !!objectBy(press, by),
    run: press => press.controller.select([objectBy(press, by)!]),
  }),
)

const isTyping = ({ controller }: KeyPress) => !!controller.state.editingId

/** While an element is open, its editor has every key but Escape and those of undo. */
export const TYPING_KEYS: readonly KeyEntry[] = [
  {
    chords: ['Escape'],
    when: isTyping,
    run: ({ controller }) => controller.edit(null),
  },
  // Ahead of the browser's own, which knows only the field.
  { chords: ['Ctrl+Z'], when: isTyping, run: ({ cmd }) => cmd.undo() },
  { chords: ['Ctrl+Y', 'Ctrl+Shift+Z'], when: isTyping, run: ({ cmd }) => cmd.redo() },
  { when: ({ controller, inText }) => inText || !!controller.state.editingId || !controller.slide },
]

export const CANVAS_KEYS: readonly KeyEntry[] = [
  { chords: ['Delete', 'Backspace'], when: hasSelection, run: ({ cmd }) => cmd.remove() },
  ...nudges('', 1),
  ...nudges('Shift+', 10),
  ...sizes,
  { chords: ['F2', 'Enter'], when: press => !!opening(press), run: press => opening(press)?.() },
  {
    chords: ['Escape'],
    run: ({ controller }) => {
      if (controller.armedTool) return controller.disarm()
      if (!controller.selection.length) return leave(controller)
      controller.select([])
    },
  },
  ...objectKeys,
  { chords: ['Ctrl+A'], run: ({ cmd }) => cmd.selectAll() },
  { chords: ['Ctrl+D'], when: hasSelection, run: ({ cmd }) => cmd.duplicate() },
  { chords: ['Ctrl+C'], when: hasSelection, run: ({ cmd }) => cmd.copy() },
  { chords: ['Ctrl+X'], when: hasSelection, run: ({ cmd }) => cmd.cut() },
  { chords: ['Ctrl+V'], run: ({ cmd }) => void cmd.paste() },
  { chords: ['PageDown'], run: ({ controller }) => controller.step(1) },
  { chords: ['PageUp'], run: ({ controller }) => controller.step(-1) },
  FIRST_LETTER,
]
