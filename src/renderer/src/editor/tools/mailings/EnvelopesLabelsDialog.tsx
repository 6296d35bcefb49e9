// Envelopes and labels for one typed address or for every recipient.

import { useState } from 'react'
import { tr, trWith } from '../../../i18n'
import { CheckBox, ChoiceBox, DialogTabs, FieldRow, Modal, NumberBox } from '../../../ui'
import { sizeOf } from '../../mailings/model/envelopes'
import { fitsSheet } from '../../mailings/model/labels'
import type { EnvelopeRequest, LabelRequest } from './creating'
import { useLabelChoice } from './LabelOptionsDialog'
import { ENVELOPE_CHOICES } from './starting'

/**
 * Collects what is needed to make envelopes or labels and hands it over as one request, either for
 * a new document or for printing. Both pages share the delivery address, the return address and
 * the scope, so switching between them loses nothing. From this state the component derives the
 * sender, the text for the labels and whether the request is ready; make then builds the request
 * for the page in view. The label sheet and its controls come from useLabelChoice.
 */
const PAGES = [
  { value: 'envelopes', label: 'المغلفات' },
  { value: 'labels', label: 'الملصقات' },
] as const
const AMOUNTS = [
  { value: 'page', label: 'صفحة كاملة من الملصق نفسه' },
  { value: 'single', label: 'ملصق واحد' },
]

interface LinesProps {
  label: string
  en?: string
  rows: number
  value: string
  disabled?: boolean
  onChange: (value: string) => void
}

const LinesBox = ({ label, en, onChange, ...box }: LinesProps) => (
  <FieldRow label={label} en={en}>
    <textarea dir="auto" {...box} onChange={({ target }) => onChange(target.value)} />
  </FieldRow>
)

function EnvelopePicture({ size, sender, address }: Pick<EnvelopeRequest, 'size' | 'sender' | 'address'>) {
  // CSS reads aspect-ratio as width over height, so passing h / w draws the envelope with h as its
  // horizontal side.
  const { w, h } = sizeOf(size)
  return (
    <div className="envelope-picture" style={{ aspectRatio: h / w }}>
      <p dir="auto">{sender}</p>
      <b dir="auto">{address}</b>
    </div>
  )
}

interface EnvelopesLabelsProps {
  tab: 'envelopes' | 'labels'
  /** The address to start from. */
  seed: string
  count: number // of recipients
  onEnvelope: (request: EnvelopeRequest) => void
  onLabels: (request: LabelRequest) => void
  onClose: () => void
}

/**
 * Turns a typed place, counted from 1, into an index counted from 0 and keeps it on the sheet.
 * With most = 8, a typed 0 gives 0, 3.7 gives 2 and 12 gives 7.
 */
const placeIn = (typed: number, most: number) => Math.min(most, Math.max(1, Math.trunc(typed))) - 1

export function EnvelopesLabelsDialog({
  tab,
  seed,
  count,
  onEnvelope,
  onLabels,
  onClose,
}: EnvelopesLabelsProps) {
  // The tab just sets the page to begin with; afterwards the user switches freely. The seed below
  // is likewise copied once, so a later change of it does not overwrite typed text.
  const [page, setPage] = useState(tab)
  const [chosen, setScope] = useState<EnvelopeRequest['scope']>('all')
  const [address, setAddress] = useState(seed)
  const [returnAddress, setReturnAddress] = useState('')
  const [omits, setOmits] = useState(false)
  const [size, setSize] = useState('DL')
  const [usesReturn, setUsesReturn] = useState(false)
  const [amount, setAmount] = useState('page')
  const [row, setRow] = useState(1)
  const [column, setColumn] = useState(1)
  // Called on the envelopes page too, since a hook may not be skipped between renders. The chosen
  // sheet thereby also survives a change of page.
  const [preset, labelControls] = useLabelChoice()

  // Without recipients the scope is 'one' whatever the state says, and the box for choosing it is
  // hidden. The choice itself is left alone, so it applies again once there are recipients.
  const scope = count ? chosen : 'one'
  const isLabels = page === 'labels'
  // Leaving out the sender does not clear the typed return address, which comes back when the tick
  // is removed.
  const sender = omits ? '' : returnAddress
  // The label page can borrow the return address. The address box then shows that text and is
  // disabled, while the typed address waits unchanged in its own state.
  const written = isLabels && usesReturn ? returnAddress : address
  // Merging for all recipients needs no typed address, but a single one must hold more than
  // blanks. Labels also need a sheet their measures fit on; a bad custom size does not block
  // envelopes.
  const isReady = (scope === 'all' || !!written.trim()) && (!isLabels || fitsSheet(preset))
  // Submitting and printing both end here and differ in the print flag alone. The row and column
  // are bounded at this point because the sheet may have changed since they were typed: row 10
  // becomes index 6 on a sheet of 7 rows.
  const make = (print: boolean) => {
    const place = { row: placeIn(row, preset.rows), column: placeIn(column, preset.columns) }
    if (isLabels)
      onLabels({ scope, address: written, preset, single: amount === 'single' ? place : null, print })
    else onEnvelope({ scope, address, sender, size, print })
  }
  const scopes = [
    { value: 'all', label: trWith('كل المستلمين في القائمة ({0})', count), own: true },
    { value: 'one', label: 'عنوان واحد أكتبه هنا' },
  ] as const
  // Both pages spread these props, so they edit the same return address.
  const senderBox = { label: 'عنوان المرسل', rows: 2, value: returnAddress, onChange: setReturnAddress }
  const print = (
    <button type="button" className="btn" disabled={!isReady} onClick={() => make(true)}>
      {tr('طباعة')}
    </button>
  )
  return (
    <Modal
      wide
      title="المغلفات والملصقات"
      submit="مستند جديد"
      disabled={!isReady}
      actions={print}
      onSubmit={() => make(false)}
      onClose={onClose}
    >
      <DialogTabs value={page} options={PAGES} onChange={setPage} />
      {count > 0 && <ChoiceBox label="لمن" value={scope} options={scopes} onChange={setScope} />}
      {isLabels ? (
        <div className="merge-halves">
          {scope === 'one' && (
            <div>
              <LinesBox
                label="العنوان"
                en="Address"
                rows={3}
                value={written}
                disabled={usesReturn}
                onChange={setAddress}
              />
              <CheckBox label="استخدام عنوان المرسل" value={usesReturn} onChange={setUsesReturn} />
              {usesReturn && <LinesBox {...senderBox} />}
              <ChoiceBox label="الطباعة" en="Print" value={amount} options={AMOUNTS} onChange={setAmount} />
              {amount === 'single' && (
                <div className="field-grid">
                  <NumberBox label="الصف" en="Row" min={1} max={preset.rows} value={row} onChange={setRow} />
                  <NumberBox
                    label="العمود"
                    en="Column"
                    min={1}
                    max={preset.columns}
                    value={column}
                    onChange={setColumn}
                  />
                </div>
              )}
            </div>
          )}
          <div>{labelControls}</div>
        </div>
      ) : (
        <div className="merge-halves">
          <div>
            {scope === 'one' && (
              <LinesBox label="عنوان التسليم" rows={3} value={address} onChange={setAddress} />
            )}
            <LinesBox {...senderBox} disabled={omits} />
            <CheckBox label="حذف عنوان المرسل" value={omits} onChange={setOmits} />
            <ChoiceBox label="حجم المغلف" value={size} options={ENVELOPE_CHOICES} onChange={setSize} />
          </div>
          <EnvelopePicture
            size={size}
            sender={sender}
            address={scope === 'all' ? tr('«كتلة العنوان»') : address}
          />
        </div>
      )}
    </Modal>
  )
}
