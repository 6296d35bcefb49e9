// The thesaurus and the translator, beside the grid.

import { useState } from 'react'
import { Thesaurus, Translator } from '../../../proofing'
import { useController } from '../../commands'
import { reviewPane } from '../checks'
import { activeWord, insertSynonym, insertTranslation, selectedTexts } from './cellTexts'

const TRANSLATOR_WORDS = {
  insert: 'إدراج في الخلية',
  note: 'تعمل الترجمة عبر خدمة MyMemory المجانية على الإنترنت: يُرسل إليها النص فقط، عند ضغطك الزر.',
}

function CellThesaurus() {
  const ctl = useController()
  // The initializer runs once on mounting, so the word stays put while the pane is open, even when
  // another cell becomes active.
  const [word] = useState(() => activeWord(ctl))
  return <Thesaurus word={word} onInsert={synonym => insertSynonym(ctl, synonym)} />
}

function CellTranslator() {
  const ctl = useController()
  // Also read once. The texts are joined one per line, the form insertTranslation expects back:
  // for three selected texts, an answer of three lines is spread over their three cells.
  const [cells] = useState(() => selectedTexts(ctl))
  return (
    <Translator
      text={cells.map(({ text }) => text).join('\n')}
      words={TRANSLATOR_WORDS}
      onInsert={translation => {
        insertTranslation(ctl, translation)
        ctl.focusGrid()
      }}
    />
  )
}

export const THESAURUS_PANE = reviewPane('thesaurus', 'المرادفات', 'thesaurus', CellThesaurus)
export const TRANSLATE_PANE = reviewPane('translate', 'المترجم', 'translate', CellTranslator)
