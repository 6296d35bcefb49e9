// Subtitle Settings: the language that is spoken, and where its words stand.

import { useState } from 'react'
import { lang as interfaceLanguage, tr } from '../../../i18n'
import { ChoiceBox, Modal } from '../../../ui'
import type { DialogEntry } from '../../commands'
import { showSlice } from './presenting'

/**
 * `as const` keeps the values as the literals 'bottom' and 'top'. Widened to `string`, they would
 * no longer fit the type of the stored position.
 */
const POSITIONS = [
  { value: 'bottom', label: 'أسفل الشريحة' },
  { value: 'top', label: 'أعلى الشريحة' },
] as const

/**
 * Names a culture in the language of the interface: with an English interface, 'en-US' becomes
 * "American English". The code itself is shown when there is no name for it. A malformed tag makes
 * `of` throw, so the list must hold valid language tags.
 */
const nameOf = (culture: string) =>
  new Intl.DisplayNames(interfaceLanguage, { type: 'language' }).of(culture) ?? culture

/** It is given the cultures that the host can recognise. */
export const SUBTITLES_DIALOG: DialogEntry<string[]> = {
  family: 'show',
  // The language and position are drafts held in local state. Closing the dialog drops them; only
  // `submit` writes them to the preferences, both in one patch.
  Dialog: function SubtitleSettingsDialog({ controller, data: langs, onClose }) {
    const shows = controller.slice(showSlice)
    // The remembered language may not be one that this host offers, in which case the first
    // offered one is chosen. With an empty list this is `undefined`, and the dialog is then
    // disabled and shows an explanation instead of the choices.
    const [lang, setLang] = useState(langs.includes(shows.prefs.lang) ? shows.prefs.lang : langs[0])
    const [pos, setPos] = useState(shows.prefs.pos)
    const submit = () => {
      onClose()
      shows.setPrefs({ lang, pos })
    }
    return (
      <Modal
        title="إعدادات الترجمة"
        submit="موافق"
        disabled={!langs.length}
        onSubmit={submit}
        onClose={onClose}
      >
        {langs.length ? (
          <>
            <ChoiceBox
              label="لغة الكلام"
              value={lang}
              options={langs.map(value => ({ value, label: nameOf(value), own: true }))}
              onChange={setLang}
            />
            <p className="hint field">
              {tr(
                'يحوّل النظام ما يسمعه الميكروفون إلى نص على هذا الجهاز. اللغات المتاحة هي التي ثُبّتت لها ميزة التعرف على الكلام في النظام.',
              )}
            </p>
            <ChoiceBox label="الموضع" value={pos} options={POSITIONS} onChange={setPos} />
          </>
        ) : (
          <p>{tr('لا توجد على هذا الجهاز لغة يحوّل النظام منها الكلام إلى نص.')}</p>
        )}
      </Modal>
    )
  },
}
