// The keys of the slide list.

import type { KeyEntry, KeyPress } from '../../commands'
import { moveSlide } from '../../structure'
import { followingLayout } from '../slides'

/** Tiles stand in rows, which run in the direction of the screen. */
const inSorter = ({ controller }: KeyPress) => controller.state.view === 'sorter'

/**
 * 1 goes on in the deck, -1 goes back. From left to right, ArrowRight gives true === true, so 1;
 * from right to left it gives true === false, so -1, and ArrowLeft there gives false === false, so
 * 1.
 */
const ahead = ({ controller, chord }: KeyPress) =>
  (chord === 'ArrowRight') === (controller.state.viewDir === 'ltr') ? 1 : -1

/**
 * Rows are read from the tiles as they are laid out now, so the event's target must be the list
 * itself, with one child for each slide in the deck's order.
 */
function toRow({ controller, event }: KeyPress, by: 1 | -1, isPage = false): void {
  const list = event.target as HTMLElement
  const tiles = [...list.children] as HTMLElement[]
  // The first tile that stands lower than tile 0 has as its index the number of tiles in a row.
  // With a single row there is none, and -1 ends the move below.
  const second = tiles.findIndex(({ offsetTop }) => offsetTop > tiles[0].offsetTop)
  const isLastRow = tiles[controller.index].offsetTop === tiles.at(-1)?.offsetTop
  if (second < 0 || (by > 0 && isLastRow)) return
  const ids = controller.deck.ids()
  const inSight = Math.floor(list.clientHeight / (tiles[second].offsetTop - tiles[0].offsetTop))
  // A page is as many rows as fit in the list's height, but at least one.
  const to = controller.index + by * second * (isPage ? Math.max(1, inSight) : 1)
  // Going up stops in the top row of the same column, going down at the last slide. With 4 in a
  // row and 10 slides, one row down from 6 gives 10, held to 9; three rows up gives -6, held to 6
  // % 4 = 2.
  controller.setCurrent(ids[Math.min(Math.max(to, controller.index % second), ids.length - 1)])
}

/** Also where a text of the slide was left open: it goes among the slides, not among the letters. */
function pasteSlide({ controller, cmd }: KeyPress): void {
  controller.select([])
  void cmd.paste()
}

/**
 * At either end `slides[index + by]` is undefined, so the first slide does not go up nor the last
 * one down.
 */
const moves = Object.entries({ 'Ctrl+ArrowUp': -1, 'Ctrl+ArrowDown': 1 }).map(
  ([chord, by]): KeyEntry => ({
    chords: [chord],
    run: ({ controller: { deck, slide, slides, index } }) => {
      if (slide && slides[index + by]) moveSlide(deck, slide.id, index + by)
    },
  }),
)

/**
 * Some chords stand here twice: the sorter's entries, with their `when`, come before those without
 * a condition. Enter thus opens the normal view from the sorter, and elsewhere adds a slide.
 */
export const SLIDE_LIST_KEYS: readonly KeyEntry[] = [
  {
    chords: ['ArrowLeft', 'ArrowRight'],
    when: inSorter,
    run: press => press.controller.step(ahead(press)),
  },
  { chords: ['ArrowDown'], when: inSorter, run: press => toRow(press, 1) },
  { chords: ['ArrowUp'], when: inSorter, run: press => toRow(press, -1) },
  { chords: ['PageDown'], when: inSorter, run: press => toRow(press, 1, true) },
  { chords: ['PageUp'], when: inSorter, run: press => toRow(press, -1, true) },
  { chords: ['Enter'], when: inSorter, run: ({ cmd }) => cmd.setView('normal') },
  { chords: ['ArrowDown', 'ArrowRight', 'PageDown'], run: ({ controller }) => controller.step(1) },
  { chords: ['ArrowUp', 'ArrowLeft', 'PageUp'], run: ({ controller }) => controller.step(-1) },
  { chords: ['Home'], run: ({ controller }) => controller.setCurrent(controller.deck.ids()[0]) },
  { chords: ['End'], run: ({ controller }) => controller.setCurrent(controller.deck.ids().at(-1)!) },
  ...moves,
  { chords: ['Delete', 'Backspace'], run: ({ cmd }) => cmd.deleteSlide() },
  { chords: ['Ctrl+D'], run: ({ cmd }) => cmd.duplicateSlide() },
  { chords: ['Ctrl+C'], run: ({ cmd }) => cmd.copySlide() },
  { chords: ['Ctrl+X'], run: ({ cmd }) => cmd.cutSlide() },
  { chords: ['Ctrl+V'], run: pasteSlide },
  { chords: ['Enter'], run: ({ cmd }) => cmd.newSlide(followingLayout(cmd.slide)) },
]
