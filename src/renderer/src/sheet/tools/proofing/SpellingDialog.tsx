// The spelling dialog: from the active cell round the sheet.

import { tr } from '../../../i18n'
import { wordsOf } from '../../../lib/words'
import { type Misspelt, Spelling, type SpellingRound } from '../../../proofing'
import { type Occurrence, SpellCheck, textCells } from '../../checks'
import { type Hosted, type HostedProps, type SheetController, useController, useWatch } from '../../commands'
import { cellName } from '../../model/address'

const NOTICES = {
  failed: 'تعذّر التدقيق الإملائي. لم يتغير شيء في الورقة.',
  complete: 'اكتمل التدقيق الإملائي للورقة كلها.',
}

async function startCheck(ctl: SheetController, misspelt: Misspelt): Promise<SpellingRound<Occurrence>> {
  const { book, sheet, sel } = ctl
  const cells = textCells(sheet, sel.active)
  const texts = [...new Set(cells.map(({ text }) => text))]
  const rejected = await misspelt(texts.flatMap(wordsOf).map(({ word }) => word))
  return new SpellCheck(book, sheet, cells, rejected, change => ctl.apply('cells', change))
}

function SpellingDialog({ onClose }: HostedProps<void>) {
  const ctl = useController()
  useWatch(({ version }) => version) // another device may correct the word that is shown
  return (
    <Spelling<Occurrence>
      start={misspelt => startCheck(ctl, misspelt)}
      notices={NOTICES}
      heading={({ r, c }) => `${tr('ليست في القاموس')} (${cellName(r, c)})`}
      onPlace={({ r, c }) => ctl.selectCell(r, c)}
      toast={text => ctl.toast(text)}
      onClose={onClose}
    />
  )
}

export const SPELLING_DIALOG: Hosted = { slot: 'reviewDialog', View: SpellingDialog }
