// Testing: a workbook's controller with all its commands, and no page.

import type { ScreenServices, SheetLists } from '../commands'
import { SheetController } from '../commands'
import { parseRange, rangeName } from '../model/address'
import type { Workbook } from '../model/workbook'
import { followMoves } from '../tools/entry'
import { LISTS } from '../workspace/lists'
import './letters'

// Reading that outlasts its first slice, as on a busy computer, waits for a frame.
globalThis.requestAnimationFrame ??= callback => {
  setImmediate(callback, 0)
  return 0
}

/** `told` gathers the titles of notices and the toasts; forms take their answers from `answers`. */
export function screenOf(book: Workbook, lists: Partial<SheetLists> = {}) {
  const told: string[] = []
  const answers: Record<string, string>[] = []
  const services = {
    toast: text => void (text && told.push(text)),
    title: () => 'Book',
    onRestored: () => undefined,
    session: { user: { name: 'Huda' } } as ScreenServices['session'],
    drafts: { filled: () => [] } as unknown as ScreenServices['drafts'],
    dialogs: {
      info: async title => void told.push(title),
      confirm: async () => true,
      form: async () => answers.shift() ?? null,
      choose: async () => null,
      decide: async (_title, _message, [first]) => first.value,
    },
  } as Pick<ScreenServices, 'toast' | 'title' | 'onRestored' | 'session' | 'drafts' | 'dialogs'>
  const ctl = new SheetController(book, services as ScreenServices, {
    ...LISTS,
    onOpen: [followMoves],
    ...lists,
  })
  return {
    ctl,
    cmd: ctl.cmd,
    told,
    answers,
    select: (reference: string) => ctl.selectRange(parseRange(reference)!),
    active: () => {
      const { r, c } = ctl.sel.active
      return rangeName({ top: r, left: c, bottom: r, right: c })
    },
  }
}
