// The keys of the canvas, and the opening of text for typing.

import { flushSync } from 'react-dom'
import type { ElementOpener, KeyEntry, KeyPress } from '../../commands'
import { isEmptyText, textKind } from '../../model'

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

function opening({ controller }: KeyPress) {
  const [el, ...others] = controller.selection
  const opener = el && !others.length && controller.openerOf(el)
  return opener ? () => opener.open(controller, el) : undefined
}

const writes = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent) =>
  !ctrlKey && !metaKey && !altKey && !/^[A-Z]\w+$/.test(key)

/** Its prompt says "Click to add text": after the click, the first letter opens it and lands in it. */
const FIRST_LETTER: KeyEntry = {
  keepDefault: true,
  when: ({ cmd: { selectedCount, selectedEl: el }, event }) =>
    selectedCount === 1 && !!el?.ph && isEmptyText(el.text) && writes(event),
  run: press => flushSync(() => opening(press)?.()),
}

/** While an element is open, its editor has every key but Escape. */
export const TYPING_KEYS: readonly KeyEntry[] = [
  {
    chords: ['Escape'],
    when: ({ controller }) => !!controller.state.editingId,
    run: ({ controller }) => controller.edit(null),
  },
  { when: ({ controller, inText }) => inText || !!controller.state.editingId || !controller.slide },
]

export const CANVAS_KEYS: readonly KeyEntry[] = [
  { chords: ['Delete', 'Backspace'], when: hasSelection, run: ({ cmd }) => cmd.remove() },
  ...nudges('', 1),
  ...nudges('Shift+', 10),
  { chords: ['F2', 'Enter'], when: press => !!opening(press), run: press => opening(press)?.() },
  {
    chords: ['Escape'],
    run: ({ controller }) => (controller.armedTool ? controller.disarm() : controller.select([])),
  },
  {
    chords: ['Ctrl+A'],
    run: ({ controller }) => controller.select(controller.slide?.els.map(el => el.id) ?? []),
  },
  { chords: ['Ctrl+D'], when: hasSelection, run: ({ cmd }) => cmd.duplicate() },
  { chords: ['Ctrl+C'], when: hasSelection, run: ({ cmd }) => cmd.copy() },
  { chords: ['Ctrl+X'], when: hasSelection, run: ({ cmd }) => cmd.cut() },
  { chords: ['Ctrl+V'], run: ({ cmd }) => void cmd.paste() },
  { chords: ['PageDown'], run: ({ controller }) => controller.step(1) },
  { chords: ['PageUp'], run: ({ controller }) => controller.step(-1) },
  FIRST_LETTER,
]
