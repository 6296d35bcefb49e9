// The options of an address block or a greeting line, tried on the recipients.

import { useState } from 'react'
import { tr } from '../../../i18n'
import { Btn, CheckBox, ChoiceBox, Icon, Modal, TextBox } from '../../../ui'
import {
  type BlockAttrs,
  blockText,
  DEFAULT_ADDRESS,
  DEFAULT_GREETING,
  effectiveMatch,
  type FieldMatch,
  NAME_FORMATS,
  type RecipientRecord,
} from '../../mailings'
import { MatchFieldsDialog } from './MatchFieldsDialog'

/**
 * Builds the options as one attrs object of strings and shows blockText's result for one recipient
 * at a time, using the same attrs that onInsert gets on submit. The text and flag helpers turn a
 * key of attrs into the value and onChange of a control. While fields are being matched, the
 * matching dialog is returned in place of this one; the state stays here, so the options chosen
 * before are still set when the user comes back.
 */
const asWritten = (texts: string[]) => [
  ...texts.map(value => ({ value, label: value, own: true })),
  { value: '', label: '(بلا)' },
]

// Arabic data: a letter is greeted in its own language, whatever the interface's.
const GREETINGS = asWritten(['عزيزي', 'عزيزتي', 'حضرة', 'السادة', 'إلى', 'Dear', 'To'])
const ENDINGS = asWritten(['،', ':', '!', ','])
const NAMES = NAME_FORMATS.map(({ id, label }) => ({ value: id, label, own: true }))
const COUNTRIES = [
  { value: 'except', label: 'إدراجها إلا إذا كانت' },
  { value: 'always', label: 'إدراجها دائمًا' },
  { value: 'never', label: 'عدم إدراجها أبدًا' },
]

interface BlockProps {
  kind: 'address' | 'greeting'
  columns: readonly string[]
  records: readonly RecipientRecord[]
  match: FieldMatch
  onInsert: (attrs: BlockAttrs) => void
  onMatch: (match: FieldMatch, seen: FieldMatch) => void
  onClose: () => void
}

export function BlockDialog({ kind, columns, records, match, onInsert, onMatch, onClose }: BlockProps) {
  const isAddress = kind === 'address'
  const [attrs, setAttrs] = useState(isAddress ? DEFAULT_ADDRESS : DEFAULT_GREETING)
  const [position, setPosition] = useState(0)
  const [isMatching, setMatching] = useState(false)
  // This return stands below the hooks on purpose: React needs the same hooks in the same order
  // whichever of the two dialogs is shown.
  if (isMatching) {
    const save: typeof onMatch = (...matched) => {
      onMatch(...matched)
      setMatching(false)
    }
    return (
      <MatchFieldsDialog columns={columns} match={match} onSave={save} onClose={() => setMatching(false)} />
    )
  }

  const text = (name: keyof BlockAttrs) => ({
    value: attrs[name],
    // Spreads the attrs of the current render, so two changes made within one event would keep
    // just the second.
    onChange: (value: string) => setAttrs({ ...attrs, [name]: value }),
  })
  // Ticks are stored as strings like the other options: '1' for on and '' for off. Reading goes by
  // truthiness, so even a stored '0' would count as ticked.
  const flag = (name: keyof BlockAttrs) => ({
    value: !!attrs[name],
    onChange: (on: boolean) => text(name).onChange(on ? '1' : ''),
  })
  // Keeps the preview inside a list that has become shorter: position 4 with 3 records gives 2.
  // With no records it gives -1, so the counter reads "0 / 0", both arrows are disabled and the
  // sample stays empty.
  const at = Math.min(position, records.length - 1)
  return (
    <Modal
      wide
      title={isAddress ? 'إدراج كتلة عنوان' : 'إدراج سطر تحية'}
      onSubmit={() => onInsert(attrs)}
      onClose={onClose}
    >
      <div className="merge-halves">
        {isAddress ? (
          <div>
            <ChoiceBox label="صيغة اسم المستلم" options={NAMES} {...text('nameFormat')} />
            <CheckBox label="إدراج اسم الشركة" {...flag('company')} />
            <CheckBox label="إدراج العنوان البريدي" {...flag('postal')} />
            <ChoiceBox label="الدولة" options={COUNTRIES} disabled={!attrs.postal} {...text('country')} />
            {attrs.postal && attrs.country === 'except' && (
              <TextBox label="الدولة التي لا تُكتب" {...text('except')} />
            )}
          </div>
        ) : (
          <div>
            <ChoiceBox label="التحية" options={GREETINGS} {...text('greeting')} />
            <ChoiceBox label="صيغة الاسم" options={NAMES} {...text('nameFormat')} />
            <ChoiceBox label="علامة بعد الاسم" options={ENDINGS} {...text('ending')} />
            <TextBox label="تحية من لا اسم لهم" {...text('fallback')} />
          </div>
        )}
        <div>
          <div className="merge-line">
            <b className="merge-grow">{tr('معاينة')}</b>
            <Btn
              icon={<Icon name="chevron-start" />}
              label="معاينة المستلم السابق"
              disabled={at <= 0}
              onClick={() => setPosition(at - 1)}
            />
            <span>{`${at + 1} / ${records.length}`}</span>
            <Btn
              icon={<Icon name="chevron-end" />}
              label="معاينة المستلم التالي"
              disabled={at >= records.length - 1}
              onClick={() => setPosition(at + 1)}
            />
          </div>
          <p className="merge-sample" dir="auto">
            {records[at] && blockText(records[at], effectiveMatch(columns, match), attrs)}
          </p>
          <button type="button" className="btn" onClick={() => setMatching(true)}>
            {tr('مطابقة الحقول…')}
          </button>
        </div>
      </div>
    </Modal>
  )
}
