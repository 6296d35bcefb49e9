// The Data from Picture dialog: what was read stands beside the picture, to be corrected before it is inserted.

import { useEffect, useState } from 'react'
import { isolate, tr } from '../../../i18n'
import { Modal } from '../../../ui'
import { type Hosted, type HostedProps, type SheetController, span, useController } from '../../commands'
import { cellName } from '../../model/address'
import { rowsInView } from '../../model/clipboard'
import { MAX_COLS } from '../../model/records'
import { typedAt } from '../../model/text/entry'
import { Waiting } from '../parts'

/**
 * Turns a picture into a grid of texts and writes the grid into the sheet from the active cell.
 * useReading holds the one state, which is progress, an error or rows. Review never alters the
 * rows it is given: each correction hands back a new grid, which the dialog stores as the next
 * reading. On submit insertRows checks the room and writes, and the dialog closes only if the data
 * fitted.
 */
type Rows = string[][]
type Reading = { progress: number } | { error: string } | { rows: Rows }

/**
 * Rows may differ in length and the longest counts: rows of 2, 4 and 3 texts give 4. The 1 keeps
 * the result positive when there are no rows.
 */
const widthOf = (rows: Rows) => Math.max(1, ...rows.map(row => row.length))

/** False when they would leave the sheet. */
function insertRows(ctl: SheetController, rows: Rows): boolean {
  const { book, sheet } = ctl
  const { r: top, c: left } = ctl.sel.active
  // Under a filter these need not be consecutive rows, so each row of texts is written to
  // places[r] and not to top + r. Getting fewer places than rows means the sheet has too little
  // room.
  const places = rowsInView(top, rows.length, ctl.filteredOf())
  const range = { top, left, bottom: places.at(-1) ?? top, right: left + widthOf(rows) - 1 }
  // Checked before the first write, so data that does not fit leaves the sheet untouched. From
  // column 2 a grid 3 wide ends at column 4, as right is inclusive.
  if (places.length < rows.length || range.right >= MAX_COLS) return false
  ctl.apply('cells', () =>
    book.transact(() => {
      for (const [r, row] of rows.entries()) {
        // Only the texts a row has are written: beside a short row, cells within the selected
        // range keep what they held.
        for (const [c, text] of row.entries()) {
          const record = typedAt(sheet, places[r], left + c, text, undefined, true)
          book.setCell(sheet, places[r], left + c, record)
        }
      }
    }),
  )
  ctl.selectRange(range)
  return true
}

function useReading(image: string) {
  const [reading, setReading] = useState<Reading>({ progress: 0 })
  useEffect(() => {
    // Reading cannot be stopped once begun. When the image changes or the dialog goes away, this
    // flag drops whatever the old reading still reports, which could otherwise replace the state
    // of the new one.
    let isWanted = true
    const tell = (next: Reading) => isWanted && setReading(next)
    // The recognition code is loaded when a picture is first read. If that load fails, the error
    // takes the same path as a failed reading.
    import('../../recognition')
      .then(({ pictureToRows }) => pictureToRows(image, progress => tell({ progress })))
      .then(
        rows => tell({ rows }),
        error => tell({ error: String(error?.message ?? error) }),
      )
    return () => {
      isWanted = false
    }
  }, [image])
  return [reading, setReading] as const
}

function Review({ rows, onChange }: { rows: Rows; onChange: (rows: Rows) => void }) {
  const columns = span(0, widthOf(rows) - 1)
  // Rebuilds the edited row at full width, so gaps become empty texts. With three columns, typing
  // x in the last cell of ['d'] gives ['d', '', 'x']; the other rows are passed on as they are.
  const edit = (r: number, c: number, text: string) =>
    onChange(
      rows.with(
        r,
        columns.map(col => (col === c ? text : (rows[r][col] ?? ''))),
      ),
    )
  if (!rows.length) return <p className="hint">{tr('لم نجد نصًا في هذه الصورة.')}</p>
  return (
    <>
      <p className="hint">{tr('راجع ما قُرئ وصحّحه قبل الإدراج:')}</p>
      <div
        className="picture-cells"
        style={{ gridTemplateColumns: `repeat(${columns.length}, minmax(90px, 1fr))` }}
      >
        {[...rows.keys()].flatMap(r =>
          columns.map(c => (
            <input
              key={cellName(r, c)}
              dir="auto"
              aria-label={cellName(r, c)}
              spellCheck={false}
              value={rows[r][c] ?? ''}
              onChange={({ target }) => edit(r, c, target.value)}
            />
          )),
        )}
      </div>
    </>
  )
}

function PictureDataDialog({ args: { image }, onClose }: HostedProps<{ image: string }>) {
  const ctl = useController()
  const [reading, setReading] = useReading(image)
  // Empty while reading and after an error, which also keeps the submit button disabled.
  const rows = 'rows' in reading ? reading.rows : []
  const insert = () => {
    if (insertRows(ctl, rows)) onClose()
    else void ctl.dialogs.info('بيانات من صورة', 'البيانات أكبر من أن تتسع لها الورقة.')
  }
  return (
    <Modal
      title="بيانات من صورة"
      wide
      submit="إدراج البيانات"
      disabled={!rows.length}
      onSubmit={insert}
      onClose={onClose}
    >
      <div className="picture-data">
        <img src={image} alt="" />
        <div className="picture-review">
          {'error' in reading && (
            <p
              className="form-error"
              role="alert"
            >{`${tr('تعذّر قراءة الصورة.')} (${isolate(reading.error)})`}</p>
          )}
          {'progress' in reading && (
            <Waiting>{`${tr('جارٍ قراءة الصورة…')} ${Math.round(reading.progress * 100)}%`}</Waiting>
          )}
          {'rows' in reading && <Review rows={rows} onChange={rows => setReading({ rows })} />}
        </div>
      </div>
    </Modal>
  )
}

export const PICTURE_DATA: Hosted<{ image: string }> = { slot: 'dataDialog', View: PictureDataDialog }
