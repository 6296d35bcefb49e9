// The dialog that marks text with its language, or leaves it out of proofing.

import { useState } from 'react'
import { guessLanguage, languageChoices } from '../../../proofing'
import { CheckBox, ChoiceBox, Modal } from '../../../ui'
import type { PaneProps } from '../../actions'
import { edit } from '../../actions/edit'
import { selectedRanges, wordAtCursor } from '../../review/words'

const ARABIC = ['ar-SA', 'ar-JO', 'ar-EG', 'ar-AE'] as const

export function LanguageDialog({ editor, onClose }: PaneProps) {
  // Worked out once, when the dialog opens. A language already marked wins; otherwise the word at
  // the cursor decides, Arabic giving ar-SA and anything else en-US.
  const [marked, setMarked] = useState<{ lang: string; noProof: boolean }>(() => {
    const { lang, noProof } = editor.getAttributes('proofLanguage')
    const guessed = guessLanguage(wordAtCursor(editor)?.text ?? '') === 'ar' ? 'ar-SA' : 'en-US'
    return { lang: lang || guessed, noProof: !!noProof }
  })
  // Built from the language at opening and then kept, so the list does not change as another
  // language is picked.
  const [languages] = useState(() => languageChoices(ARABIC, marked.lang))
  const submit = () => {
    // `state.tr` starts a new transaction each time it is read. Taking it once gathers all the
    // marks into one; here it also hides no import, as this file translates nothing itself.
    const { selection, schema, tr } = editor.state
    const mark = schema.marks.proofLanguage.create(marked)
    // Without a selection the word at the cursor is marked. If there is no word either, the empty
    // selection stands in, its range has no length, and nothing is marked.
    const ranges = selection.empty ? [wordAtCursor(editor) ?? selection] : selectedRanges(selection)
    for (const { from, to } of ranges) tr.addMark(from, to, mark)
    // Marking text that already carries this very mark adds no step, so nothing is dispatched.
    if (tr.docChanged) edit(editor, () => editor.view.dispatch(tr))
    // After the dispatch, so that proofing sees the new marks.
    editor.storage.proofing.refresh()
    onClose()
  }
  return (
    <Modal title="اللغة" submit="موافق" onSubmit={submit} onClose={onClose}>
      <ChoiceBox
        label="وسم النص المحدد بلغة"
        options={languages}
        value={marked.lang}
        onChange={lang => setMarked({ ...marked, lang })}
      />
      <CheckBox
        label="عدم التدقيق الإملائي أو النحوي"
        value={marked.noProof}
        onChange={noProof => setMarked({ ...marked, noProof })}
      />
    </Modal>
  )
}
