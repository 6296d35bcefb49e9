// A symbol goes into the box that is being typed in, or into a new one.

import { SymbolDialog } from '../../../insertDialogs'
import type { Controller, DialogEntry } from '../../commands'
import { textOf } from '../../model'

/** At the caret of the open box, with the formats there. */
export function typeText(controller: Controller, text: string): void {
  controller.textCommand(({ view }) => view.dispatch(view.state.tr.insertText(text)))
}

export const SYMBOL_DIALOG: DialogEntry = {
  family: 'insert',
  Dialog({ controller, onClose }) {
    const insert = (symbol: string) => {
      onClose()
      if (controller.typing) return typeText(controller, symbol)
      controller.insert({
        kind: 'text',
        y: 300,
        w: 120,
        h: 100,
        size: 54,
        align: 'center',
        text: textOf([symbol]),
      })
    }
    return <SymbolDialog onPick={insert} onClose={onClose} />
  },
}
