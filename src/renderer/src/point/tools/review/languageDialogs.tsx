// The language of text boxes, and that of the interface.

import { useState } from 'react'
import { tr } from '../../../i18n'
import { languageChoices } from '../../../proofing'
import { CheckBox, ChoiceBox, LanguageSwitch, Modal } from '../../../ui'
import type { DialogEntry } from '../../commands'
import { plainText, type SlideElement } from '../../model'
import { usualLanguage } from '../../text/language'

/**
 * Defines two dialogs: one sets the language and the no-proofing mark of the text boxes it is
 * given, the other shows the switch for the interface language. The first keeps its choices in
 * local state and touches the deck only on submit.
 */
const ARABIC = ['ar-JO', 'ar-SA', 'ar-EG'] as const

const languageOf = ({ lang, text }: SlideElement) => lang ?? usualLanguage(plainText(text))

export const LANGUAGE_DIALOG: DialogEntry<{ slideId: string; boxes: readonly SlideElement[] }> = {
  family: 'review',
  Dialog({ controller: { deck }, data: { slideId, boxes }, onClose }) {
    // Only the first box decides what is shown, even when the boxes differ: its own language, or
    // else the usual one for its text.
    const [lang, setLang] = useState(languageOf(boxes[0]))
    // Worked out once, on opening, so the list does not change when another language is picked.
    const [languages] = useState(() => languageChoices(ARABIC, lang))
    const [noProof, setNoProof] = useState(!!boxes[0].noProof)
    const submit = () => {
      onClose()
      // One transaction covers all the boxes. Each is compared by itself, so of two boxes, one
      // already in the picked language, only the other gets a `lang`. Proofing switched on again
      // is stored as undefined, not false.
      deck.transact(() => {
        // What a box had already is left to others.
        for (const box of boxes)
          deck.updateEl(slideId, box.id, {
            ...(lang !== box.lang && { lang }),
            ...(noProof !== !!box.noProof && { noProof: noProof || undefined }),
          })
      })
    }
    return (
      <Modal title="اللغة" submit="موافق" onSubmit={submit} onClose={onClose}>
        <ChoiceBox
          label="تعيين اللغة للنص المحدد"
          rows={5}
          options={languages}
          value={lang}
          onChange={setLang}
        />
        <CheckBox label="عدم التدقيق الإملائي أو النحوي" value={noProof} onChange={setNoProof} />
      </Modal>
    )
  },
}

const LanguagePrefsDialog = ({ onClose }: { onClose: () => void }) => (
  <Modal title="تفضيلات اللغة" onClose={onClose}>
    <div className="language-prefs">
      <p>{tr('لغة واجهة Tessaline:')}</p>
      <LanguageSwitch />
      <p className="hint">{tr('لغة التدقيق لكل مربع نص من المراجعة > اللغة > تعيين لغة التدقيق.')}</p>
    </div>
  </Modal>
)

export const LANGUAGE_PREFS_DIALOG: DialogEntry = { family: 'review', Dialog: LanguagePrefsDialog }
