// Date, slide number and footer, for the current slide or for all.

import { useState } from 'react'
import { dialogResult } from '../../../../../common/bothChanges'
import { tr } from '../../../i18n'
import { CheckBox, Modal } from '../../../ui'
import type { DialogEntry } from '../../commands'
import { formatDate } from '../../insert'
import { DATE_CHOICES, type DateFormat, type SlideHeaderFooter } from '../../model'
import { applyHeaderFooter, headerFooterOf } from '../../structure'

/**
 * Fields are changed by patch, so a setting can send just what it touches.
 */
interface SettingsProps {
  hf: SlideHeaderFooter
  change: (patch: SlideHeaderFooter) => void
}

/**
 * The shared name "date" makes the browser treat these buttons as one group. The label is taken
 * out to be translated, and the rest goes straight to the input.
 */
function Radio({ label, ...input }: { label: string; checked: boolean; onChange: () => void }) {
  return (
    <label className="check">
      <input type="radio" name="date" {...input} />
      {tr(label)}
    </label>
  )
}

/**
 * Both ways of dating keep their values while the other is chosen; their fields are merely
 * disabled. Choosing the fixed date for the first time fills it with today in the current format,
 * so the field does not start blank. Later the text already there is kept, even if it was emptied,
 * because ?? replaces null and undefined only.
 */
function DateSettings({ hf: { date, dateFormat, dateText }, change }: SettingsProps) {
  return (
    <div className="dialog-details">
      <Radio label="تحديث تلقائي" checked={date === 'auto'} onChange={() => change({ date: 'auto' })} />
      <select
        aria-label={tr('صيغة التاريخ')}
        disabled={date !== 'auto'}
        value={dateFormat}
        onChange={event => change({ dateFormat: event.target.value as DateFormat })}
      >
        {DATE_CHOICES.map(format => (
          <option key={format} value={format}>
            {formatDate(format)}
          </option>
        ))}
      </select>
      <Radio
        label="ثابت"
        checked={date === 'fixed'}
        onChange={() => change({ date: 'fixed', dateText: dateText ?? formatDate(dateFormat) })}
      />
      <input
        dir="auto"
        aria-label={tr('التاريخ الثابت')}
        disabled={date !== 'fixed'}
        value={dateText ?? ''}
        onChange={event => change({ dateText: event.target.value })}
      />
    </div>
  )
}

/** As they are set when the dialog is opened, and what is asked for beside them. */
interface HeaderFooterArgs {
  /**
   * Kept unchanged while the dialog is open, as the base against which the user's changes are told
   * when applying.
   */
  seen: SlideHeaderFooter
  /**
   * Laid over seen at the start but not part of it, so it counts as a change even if the user
   * touches nothing.
   */
  wanted?: SlideHeaderFooter
}

export const HEADER_FOOTER_DIALOG: DialogEntry<HeaderFooterArgs> = {
  family: 'insert',
  // Keeps a draft of the settings and writes it to one slide or to all. A setting that is off is
  // undefined and not false, and for the footer this matters: an empty string is a footer that is
  // on but has no text yet, so the tests compare with undefined. Switching the date off clears
  // date alone, and its format and text are still there when it is switched on again.
  Dialog: function HeaderFooterDialog({ controller, data: { seen, wanted }, onClose }) {
    // Later spreads win: 'medium' is the fallback, then come the settings seen, then those asked
    // for.
    const [hf, setHf] = useState<SlideHeaderFooter>({ dateFormat: 'medium', ...seen, ...wanted })
    // Merges into the hf of this render, so two calls in one event would lose the first. Settings
    // that change together belong in one patch, as the date and its text do for the fixed date.
    const change = (patch: SlideHeaderFooter) => setHf({ ...hf, ...patch })
    // Without an id it applies to all slides, with one to that slide. The submit button calls it
    // in the first way, the extra button in the second.
    const apply = (slideId?: string) => {
      onClose()
      const { deck } = controller
      // The settings are read from the deck again at this moment, since they may have changed
      // while the dialog was open. dialogResult gets the state at opening, the draft and the
      // present state.
      applyHeaderFooter(deck, dialogResult(seen, hf, headerFooterOf(deck, controller.slide)), slideId)
    }
    // In the master view there is no single slide to apply to, so the extra button is disabled and
    // applying to all remains.
    const slide = controller.state.view === 'master' ? null : controller.slide
    const toThisSlide = (
      <button type="button" className="btn" disabled={!slide} onClick={() => apply(slide?.id)}>
        {tr('تطبيق')}
      </button>
    )

    return (
      <Modal
        title="رأس وتذييل"
        submit="تطبيق على الكل"
        actions={toThisSlide}
        onSubmit={() => apply()}
        onClose={onClose}
      >
        <CheckBox
          label="التاريخ والوقت"
          value={!!hf.date}
          onChange={on => change({ date: on ? 'auto' : undefined })}
        />
        {hf.date && <DateSettings hf={hf} change={change} />}
        <CheckBox
          label="رقم الشريحة"
          value={!!hf.number}
          onChange={on => change({ number: on || undefined })}
        />
        <CheckBox
          label="تذييل"
          value={hf.footer !== undefined}
          onChange={on => change({ footer: on ? '' : undefined })}
        />
        {hf.footer !== undefined && (
          <div className="dialog-details">
            <input
              dir="auto"
              aria-label={tr('نص التذييل')}
              placeholder={tr('نص التذييل')}
              value={hf.footer}
              onChange={event => change({ footer: event.target.value })}
            />
          </div>
        )}
        <CheckBox
          label="عدم الإظهار في شريحة العنوان"
          value={!!hf.notOnTitle}
          onChange={on => change({ notOnTitle: on || undefined })}
        />
      </Modal>
    )
  },
}
