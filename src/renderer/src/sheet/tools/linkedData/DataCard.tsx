// The data card: every field of one linked record.

import { tr, whenOf } from '../../../i18n'
import { Frame } from '../../../ui'
import type { Hosted, HostedProps } from '../../commands'
import { FIELD_FORMATS, fieldsOf } from '../../linkedData'
import type { LinkedRecord } from '../../model/records'
import { formattedText } from '../../model/text/formats'

/**
 * Lists a linked record as a table of labels and texts, with the time of its last update as the
 * closing row. It only reads the record, so submitting the frame and closing it do the same thing.
 */
function DataCard({ args: record, onClose }: HostedProps<LinkedRecord>) {
  const lines = fieldsOf(record).map(({ key, label }) => {
    // Numbers are written in the format registered for their key; any other value is turned into
    // plain text.
    const value = record.fields[key]
    return {
      key,
      label,
      text: typeof value === 'number' ? formattedText(value, FIELD_FORMATS.get(key)) : String(value),
    }
  })
  // Added after the record's own fields because the time is kept on the record itself, not among
  // them.
  lines.push({ key: 'at', label: 'آخر تحديث', text: whenOf(record.at) })
  return (
    <Frame label={record.name} onClose={onClose} onSubmit={onClose}>
      <h2>
        <span dir="auto">{record.name}</span>
      </h2>
      <table className="data-card">
        <tbody>
          {lines.map(({ key, label, text }) => (
            <tr key={key}>
              <th scope="row">{tr(label)}</th>
              <td>
                <span dir="auto">{text}</span>
              </td>
            </tr>
          ))}
        </tbody>
      </table>
      <div className="modal-actions">
        <button type="submit" className="btn primary" autoFocus>
          {tr('حسنًا')}
        </button>
      </div>
    </Frame>
  )
}

/**
 * Whoever shows the card has to pass the record as its argument.
 */
export const DATA_CARD: Hosted<LinkedRecord> = { slot: 'dataDialog', View: DataCard }
