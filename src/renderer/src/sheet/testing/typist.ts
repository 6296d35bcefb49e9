// Testing: somebody who types from paper. What he presses goes into the cell that he is in, or into the card that has taken his
// keyboard from it.

import { type EntryKey, entryKeyOf, lettersFor } from '../../lib/entryKeys'
import { orphansOf } from '../../lib/orphans'
import { moveActive, type SheetController } from '../commands'
import { moveOf } from '../tools/entry/lineCards'

const KEYS = /^(?:Shift\+)?(?:Enter|Tab|Arrow\w+)$/

/** Takes a text, or the name of a key that ends an entry. */
export function typist(ctl: SheetController): (press: string) => void {
  const orphans = orphansOf(ctl.book.ydoc)
  const pressInCard = (press: string): boolean => {
    const card = orphans.get().findLast(({ caret }) => caret !== undefined)
    if (!card) return false
    const { id, words, isOpen, leadOn } = card
    const event = { key: press.replace('Shift+', ''), shiftKey: press.startsWith('Shift+') }
    const key = KEYS.test(press) ? entryKeyOf(event, words, isOpen) : undefined
    const go = key && leadOn?.(key, words)
    if (go) go()
    else orphans.change(id, { words: words + (KEYS.test(press) ? lettersFor(event, words, isOpen) : press) })
    return true
  }
  return press => {
    if (pressInCard(press)) return
    const { editing, sheet } = ctl
    if (!KEYS.test(press)) editing.edit ? editing.insertText(press) : editing.start(press, 'enter')
    else if (editing.edit) editing.commit(moveOf(sheet, press as EntryKey))
    else moveActive(ctl, moveOf(sheet, press as EntryKey))
  }
}
