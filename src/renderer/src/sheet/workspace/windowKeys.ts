// Shortcuts while the focus is on a bar or a pane: they mean the sheet there too.

import { chordsOf } from '../../lib/chords'
import { type OpenListener, onGridKey } from '../commands'

const AWAY = 'body, .grid-scroll, .modal-backdrop *, .popover *'
const FIELD =
  'input:not([type="checkbox"], [type="radio"], [type="range"]), textarea, [contenteditable="true"]'
/** The other shortcuts belong to the text of a field: copying, undoing, a bold word. */
const ALSO_IN_FIELDS = /^(Ctrl\+(Shift\+)?[FHNOPS]|(Ctrl\+)?(Shift\+)?F\d+)$/
const SHORTCUT = /^(Ctrl|Alt)\+(?!.*(Arrow|Home|End|Page|Enter|Backspace|Delete))|^(Shift\+)?F\d+$/

export const followWindowKeys: OpenListener = ctl => {
  const onKeyDown = (event: KeyboardEvent) => {
    const target = event.target as Element
    const { cell, bar } = ctl.focus
    if (event.defaultPrevented || event.isComposing || target === cell || target === bar) return
    if (!target.matches || target.matches(AWAY) || document.querySelector('.modal-backdrop')) return
    const wanted = target.matches(FIELD) ? ALSO_IN_FIELDS : SHORTCUT
    if (chordsOf(event).some(chord => wanted.test(chord))) onGridKey(ctl, event)
  }
  window.addEventListener('keydown', onKeyDown)
  return () => window.removeEventListener('keydown', onKeyDown)
}
