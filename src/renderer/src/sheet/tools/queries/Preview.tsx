// The query editor's preview: the size of the result and its first rows.

import { trWith } from '../../../i18n'
import type { TextRows } from '../../queries'

/**
 * Shows a result whose first row holds the titles: the size line counts the whole result, while
 * the table stops after 59 data rows.
 */
const SHOWN_ROWS = 59

export function Preview({ result }: { result: TextRows }) {
  const [titles] = result
  // Cells follow the titles' positions, so a shorter row gets empty cells at its end.
  const cells = (row: readonly string[], Cell: 'th' | 'td') =>
    [...titles.keys()].map(c => (
      <Cell key={c}>
        <div dir="auto">{row[c]}</div>
      </Cell>
    ))
  // Row 0 is the titles, so this takes rows 1 to 59.
  const rows = result.slice(1, SHOWN_ROWS + 1)
  return (
    <>
      <p className="hint">{trWith('{0} صفًا، {1} عمودًا', result.length - 1, titles.length)}</p>
      <div className="query-table" translate="no">
        <table>
          <thead>
            <tr>{cells(titles, 'th')}</tr>
          </thead>
          <tbody>
            {[...rows.keys()].map(r => (
              <tr key={r}>{cells(rows[r], 'td')}</tr>
            ))}
          </tbody>
        </table>
      </div>
    </>
  )
}
