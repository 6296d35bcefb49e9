// The corner of a summary, as the dialogs show it.

import { tr } from '../../../i18n'
import type { PivotDef } from '../../model/records'
import {
  briefText,
  inSourceFormat,
  type PivotChoice,
  PivotLayout,
  type PivotResult,
  type SourceReader,
} from '../../pivot'

const MOST_ROWS = 14
const MOST_COLUMNS = 40

/** By default one row more than is shown, so that a long summary's last row in view is not taken for its total. */
export function previewOf(reader: SourceReader, choice: PivotChoice, height = MOST_ROWS + 1): PivotResult {
  const values = choice.values.map(value => inSourceFormat(reader.source, value))
  const def: PivotDef = { ...choice, values, name: '', at: { r: 0, c: 0 } }
  return new PivotLayout(reader, def).cells(height, MOST_COLUMNS)
}

/** The indent of a compact line stays at the column's start, whichever way its label runs. */
function CellText({ text }: { text: string }) {
  const words = text.trimStart()
  return (
    <>
      {text.slice(0, text.length - words.length)}
      <bdi>{words}</bdi>
    </>
  )
}

export function PivotPreview({ result }: { result?: PivotResult }) {
  if (!result) return <p className="pivot-preview hint">{tr('اختر حقلًا للقيم لترى الملخص.')}</p>
  const { rows, styles } = result
  const kindOf = (r: number) => (r === 0 ? 'header' : r === rows.length - 1 ? 'total' : undefined)
  return (
    <div className="pivot-preview">
      <table translate="no">
        <tbody>
          {rows.slice(0, MOST_ROWS).map((row, r) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a cell is known by its place
            <tr key={r} data-kind={kindOf(r)}>
              {row.map((cell, c) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: a cell is known by its place
                <td key={c} className={typeof cell === 'number' ? 'figures' : undefined}>
                  <CellText text={briefText(cell, styles[r][c]?.fmt)} />
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}
