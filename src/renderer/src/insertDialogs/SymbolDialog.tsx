// Picking a symbol from a set, or by its Unicode code.

import { type FormEvent, useState } from 'react'
import { tr } from '../i18n'
import { Modal } from '../ui'
import { TextField } from './fields'
import { SYMBOL_SETS, symbolOf } from './symbols'

/**
 * Hands over a symbol, either clicked in the chosen set or given by its code. The sets are
 * switched by buttons, and the chosen one is recognised by identity. The code field is a form of
 * its own, so Enter in it inserts the symbol. Picking only calls onPick; closing is left to the
 * caller.
 */
export function SymbolDialog({ onPick, onClose }: { onPick: (symbol: string) => void; onClose: () => void }) {
  const [chosen, setChosen] = useState(SYMBOL_SETS[0])
  const [code, setCode] = useState('')
  // Worked out again at each render; while it is empty the insert button is disabled and shows no
  // symbol.
  const typed = symbolOf(code)
  const insertTyped = (event: FormEvent) => {
    // Keeps the browser from submitting the form, which would load the page anew.
    event.preventDefault()
    if (typed) onPick(typed)
  }
  return (
    <Modal title="رمز" onClose={onClose}>
      <div className="dialog-tools symbol-sets">
        {SYMBOL_SETS.map(set => (
          <button
            key={set.label}
            type="button"
            className={set === chosen ? 'btn primary' : 'btn'}
            aria-pressed={set === chosen}
            onClick={() => setChosen(set)}
          >
            {tr(set.label)}
          </button>
        ))}
      </div>
      <div className="pick-grid symbol-grid" translate="no">
        {[...chosen.symbols].map(symbol => (
          <button key={symbol} type="button" dir="ltr" aria-label={symbol} onClick={() => onPick(symbol)}>
            {symbol}
          </button>
        ))}
      </div>
      <form className="dialog-tools symbol-code" onSubmit={insertTyped}>
        <TextField
          dir="ltr"
          label="أو رمز Unicode (مثل 2605)"
          value={code}
          onChange={text => setCode(text.trim())}
        />
        <button type="submit" className="btn" disabled={!typed}>
          {tr('إدراج')} {typed && <bdi translate="no">{typed}</bdi>}
        </button>
      </form>
    </Modal>
  )
}
