// The commands that find and replace words and fonts.

import { trWith } from '../../../i18n'
import type { Controller, KeyEntry } from '../../commands'
import { fontsInUse, replaceFont } from '../../find'
import { withBoxHeights } from '../../stage/boxHeight'
import { FONTS } from '../home'
import { finderOf } from './finder'

/**
 * The first two only open the bar and return at once; `replaceFonts` lasts until its form is
 * answered.
 */
export interface FindCommands {
  find(): void
  replace(): void
  replaceFonts(): Promise<void>
}

declare module '../../commands/contract' {
  interface PointCommands extends FindCommands {}
}

export const FIND_KEYS: readonly KeyEntry[] = [
  { chords: ['Ctrl+F'], run: ({ cmd }) => cmd.find() },
  { chords: ['Ctrl+H'], run: ({ cmd }) => cmd.replace() },
]

/** After a replacement the keyboard is on the slide. */
export const CLOSE_FIND_KEY: KeyEntry = {
  chords: ['Escape'],
  // An armed tool goes first: Escape disarms it through its entry in the editing keys, and the
  // next press closes the bar.
  when: ({ controller }) => !controller.armedTool && !!finderOf(controller).state,
  run: ({ controller }) => finderOf(controller).close(),
}

/**
 * Blank text does nothing. Otherwise the bar opens without its replacement row, and because a
 * query is given it goes straight to the first hit.
 */
export function searchDeck(controller: Controller, text: string): void {
  if (text.trim()) finderOf(controller).open(false, text.trim())
}

/**
 * The first font is preselected; an empty list gives no value.
 */
const choiceOf = (fonts: readonly string[]) => ({
  value: fonts[0],
  options: fonts.map(font => ({ value: font, label: font, own: true })),
})

async function replaceFonts({ deck, host }: Controller): Promise<void> {
  // The first list holds the fonts that the deck uses, the second those that the editor offers.
  const fields = [
    { name: 'from', label: 'استبدال', ...choiceOf(fontsInUse(deck)) },
    { name: 'to', label: 'بـ', en: 'With', ...choiceOf(FONTS) },
  ]
  const answer = await host.dialogs.form('استبدال الخطوط', fields, 'استبدال')
  // Ends here for a cancelled form, for a deck that had no font to choose, and for a font replaced
  // by itself, so no toast reports a change that was not made.
  if (!answer?.from || answer.from === answer.to) return
  const { from, to } = answer
  const count = withBoxHeights(deck, () => replaceFont(deck, from, to))
  host.toast(trWith('تم تغيير الخط في {0} عنصر', count))
}

/**
 * On an open bar both keep the typed words, start again before the first hit and show or hide the
 * replacement row.
 */
export const findCommands = (controller: Controller): FindCommands => ({
  find: () => finderOf(controller).open(false),
  replace: () => finderOf(controller).open(true),
  replaceFonts: () => replaceFonts(controller),
})
