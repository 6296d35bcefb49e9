// The spelling dialog: from the active cell round the sheet.

import { useEffect, useRef, useState } from 'react'
import { tr } from '../../../i18n'
import { wordsOf } from '../../../lib/words'
import { type Misspelt, Spelling } from '../../../proofing'
import { type Occurrence, SpellCheck, textCells } from '../../checks'
import { type Hosted, type HostedProps, type SheetController, useController, useWatch } from '../../commands'
import { cellName } from '../../model/address'
import { type Move, onMove } from '../../model/together/moves'

const NOTICES = {
  failed: 'تعذّر التدقيق الإملائي. لم يتغير شيء في الورقة.',
  complete: 'اكتمل التدقيق الإملائي للورقة كلها.',
}

/** `moves` gathers those of the sheet since the dialog was opened. */
async function startCheck(
  ctl: SheetController,
  moves: readonly Move[],
  misspelt: Misspelt,
): Promise<SpellCheck> {
  // The sheet is taken before the wait, so the check stays with it whatever sheet is shown
  // afterwards.
  const { book, sheet, sel } = ctl
  const cells = textCells(sheet, sel.active)
  // `cells` has just been read, so it already reflects the moves gathered up to here. Those pushed
  // during the wait below are missing from it: with 2 known and a third arriving meanwhile, only
  // the third is replayed on the new check.
  const known = moves.length
  const texts = [...new Set(cells.map(({ text }) => text))]
  const rejected = await misspelt(texts.flatMap(wordsOf).map(({ word }) => word))
  const check = new SpellCheck(book, sheet, cells, rejected, change => ctl.apply('cells', change))
  for (const move of moves.slice(known)) check.follow(move)
  return check
}

function SpellingDialog({ onClose }: HostedProps<void>) {
  const ctl = useController()
  useWatch(({ version }) => version) // another device may correct the word that is shown
  // The array is state only to keep one identity. It is pushed to and never set, so startCheck,
  // holding the same array, sees the moves that arrive while it waits.
  const [moves] = useState<Move[]>([])
  // Null until the first check is ready; till then moves are only gathered, and afterwards the
  // check also follows them at once.
  const round = useRef<SpellCheck>(null)
  useEffect(() => {
    const { book, sheet } = ctl
    return onMove(book.ydoc, (sheetId, move) => {
      if (sheetId !== sheet.id) return
      moves.push(move)
      round.current?.follow(move)
    })
  }, [ctl, moves])
  const start = async (misspelt: Misspelt) => {
    round.current = await startCheck(ctl, moves, misspelt)
    return round.current
  }
  return (
    <Spelling<Occurrence>
      start={start}
      notices={NOTICES}
      heading={({ r, c }) => `${tr('ليست في القاموس')} (${cellName(r, c)})`}
      onPlace={({ r, c }) => ctl.selectCell(r, c)}
      toast={text => ctl.toast(text)}
      onClose={onClose}
    />
  )
}

export const SPELLING_DIALOG: Hosted = { slot: 'reviewDialog', View: SpellingDialog }
