// The type, title and data of a chart.
// biome-ignore-all lint/suspicious/noArrayIndexKey: a cell is its place

import { type KeyboardEvent, type MouseEvent, type RefObject, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { bridge } from '../../../bridge'
import { CHART_TYPES, type ChartSpec, chartFromTable, type DrawingSpec } from '../drawing'
import { lookAsKind, pageKind } from '../drawing/charts'
import { tr, trWith } from '../i18n'
import { type Clip, cellsIn, clipOf } from '../lib/clipboard'
import { readXlsxTables } from '../office/workbookReading'
import { ChoiceBox, EntryCell, Modal, useAskedClose } from '../ui'
import {
  type ChartGrid,
  gridFromSheets,
  MOST_COLUMNS,
  tableFromSpec,
  WORKBOOK_FILES,
  withCell,
  withCells,
  withExactValues,
  withRow,
  withSeries,
} from './chartGrid'
import { Columns, type DrawingDialogProps, submitWord, TextField } from './fields'

/**
 * Edits a chart's type, title and table of cells beside a live preview. The cells are held as one
 * grid of text, and typing, pasting, adding a row or series and importing a workbook each put a
 * new grid in its place. The chart is derived from type, title and grid, with what the table
 * cannot show carried over from the spec that came in. Submitting hands over that derived chart,
 * while the preview may show it as the app would place it. The table view holds no state of its
 * own: it reports edits and pastes upwards.
 */
interface ChartDialogProps extends DrawingDialogProps<ChartSpec> {
  notify: (message: string) => void
  asPlaced?: (spec: DrawingSpec) => DrawingSpec
}

export function ChartDialog({ spec, isChange, onDone, onClose, notify, asPlaced }: ChartDialogProps) {
  const [type, setType] = useState(spec.type)
  const [title, setTitle] = useState(spec.title)
  // State without a setter: the table is built from the spec once, and stays as the reference for
  // what has changed since opening.
  const [seen] = useState(() => tableFromSpec(spec))
  const [grid, setGrid] = useState(seen)
  // The grids are compared by content, since edits make new arrays: a cell changed and then
  // changed back counts as no change.
  const giveUp = useAskedClose(() => JSON.stringify(grid) !== JSON.stringify(seen), onClose)
  const chart = useMemo(() => {
    const own = withExactValues(chartFromTable(type, title, grid), spec)
    if (!spec.look) return own
    // Another type cannot use the look as it stands, so it is converted, and the series come from
    // the table alone.
    if (type !== spec.type) return { ...own, look: lookAsKind(spec.look, spec, type) }
    // What the table does not show stays as the file had it.
    const series = own.series.map((each, i) => ({ ...spec.series[i], ...each }))
    // Series are matched by index, and what the table gives wins over the same key in the file's
    // series. A series added beyond the old ones spreads undefined, which adds nothing.
    return { ...own, series, look: spec.look }
  }, [type, title, grid, spec])
  // Only the preview passes through asPlaced; onDone gets the chart without it.
  const preview = useMemo(() => asPlaced?.(chart) ?? chart, [chart, asPlaced])
  const types = CHART_TYPES.map(({ id, label, en }) => ({ value: id, label, en }))
  // A file may bring a kind that is not offered.
  const { id, label, en } = pageKind(spec.type)
  // The list comes fresh from map, so pushing leaves CHART_TYPES alone. The test uses the spec's
  // type rather than the chosen one, so the extra kind stays on offer after another is picked.
  if (!types.some(({ value }) => value === id)) types.push({ value: id, label, en })

  const importWorkbook = async () => {
    let imported: ReturnType<typeof gridFromSheets> = null
    try {
      const file = await bridge?.openDataFile(WORKBOOK_FILES)
      // Without a bridge or a file there is nothing to report, so the table stays as it is.
      if (!file) return
      imported = gridFromSheets(await readXlsxTables(file.data))
    } catch (error) {
      // The failure is only logged here: imported is still null, so the message below serves an
      // unreadable file and one without a table alike.
      console.warn('[chart]', error)
    }
    if (!imported) return notify('لم نجد جدول بيانات في هذا الملف.')
    setGrid(imported.grid)
    if (!imported.isWhole) notify('الجدول في الملف أكبر مما يتسع له مخطط، فأُخذ أوله')
  }

  const table = useRef<HTMLTableElement>(null)
  /** The caret goes on in the new cells. */
  const enlarge = (
    larger: (grid: ChartGrid) => ChartGrid,
    place: (rows: HTMLTableRowElement[]) => Element,
  ) => {
    // The new row or column must be in the DOM before place looks for it; with an ordinary update
    // the last row found would be the old one.
    flushSync(() => setGrid(larger))
    place([...table.current!.rows])
      .querySelector('input')
      ?.focus()
  }

  // Returns true when the table took the clip, and false to leave it to the cell's own input.
  // Cells found in the clip come first; failing that, several lines of plain text fill one column
  // downwards.
  const paste = (clip: Clip, row: number, column: number): boolean => {
    // Blank lines vanish with the spaces around them: "3", an empty line and "5" give two entries,
    // not three.
    const lines = clip.text.trim().split(/\s*\n\s*/) // as figures stand in a message
    const copied = cellsIn(clip)?.map(line => line.map(({ text, exact }) => exact || text))
    // Matters only when no cells were found. Several lines together with a td in the HTML count as
    // the text of one cell, not as a column.
    const isOneCell = lines.length < 2 || /<td\b/i.test(clip.html)
    if (!copied && isOneCell) return false
    // Each line becomes a row of one cell: "3" and "5" give [["3"], ["5"]].
    const cells = copied ?? lines.map(line => [line])
    const pasted = withCells(grid, row, column, cells)
    setGrid(pasted)
    // The result is smaller than asked when the table could not grow enough: three rows pasted at
    // row index 4 need 7 rows, so a result of 6 means that one was dropped.
    if (pasted.length < row + cells.length || pasted[0].length < column + cells[0].length)
      notify('الخلايا المنسوخة أكثر مما يتسع له جدول، فلُصق أولها')
    return true
  }

  return (
    <Modal
      wide
      title="مخطط"
      submit={submitWord(isChange)}
      onSubmit={() => onDone(chart)}
      onClose={onClose}
      onEscape={giveUp}
    >
      <Columns preview={preview}>
        <ChoiceBox label="نوع المخطط" options={types} value={type} onChange={setType} />
        <TextField label="العنوان" value={title} onChange={setTitle} />
        <GridView table={table} grid={grid} onChange={setGrid} onPaste={paste} />
        <div className="dialog-tools">
          <button type="button" className="btn" onClick={() => enlarge(withRow, rows => rows.at(-1)!)}>
            {tr('+ صف')}
          </button>
          <button
            type="button"
            className="btn"
            disabled={grid[0].length >= MOST_COLUMNS}
            onClick={() => enlarge(withSeries, ([names]) => names.lastElementChild!)}
          >
            {tr('+ سلسلة')}
          </button>
          <button type="button" className="btn" onClick={importWorkbook}>
            {tr('من ملف Excel')}
          </button>
        </div>
      </Columns>
    </Modal>
  )
}

/** The first click takes what stands in a cell, as Tab does: a new number is typed over the old one. */
function takeCell(event: MouseEvent<HTMLInputElement>): void {
  const cell = event.currentTarget
  // Other mouse buttons keep their own action, and in a cell that already has the focus a click
  // places the caret as usual.
  if (event.button || cell === document.activeElement) return
  // The browser's own handling of the press would set the caret and undo the selection made below.
  event.preventDefault()
  cell.focus()
  cell.select()
}

/** Enter and the arrows go on in the next row, as in any table. In the last one Enter is the dialog's. */
function changeRow(event: KeyboardEvent<HTMLTableElement>): void {
  const step = { Enter: 1, ArrowDown: 1, ArrowUp: -1 }[event.key]
  const cell = (event.target as Element).closest('td')
  if (!step || !cell) return
  const { rowIndex } = cell.parentElement as HTMLTableRowElement
  // Above the first row and below the last there is no row, so the result is undefined and the key
  // keeps its default action.
  const next = event.currentTarget.rows[rowIndex + step]?.cells[cell.cellIndex].querySelector('input')
  if (!next) return
  event.preventDefault()
  next.focus()
  next.select()
}

interface GridViewProps {
  /**
   * Owned by ChartDialog, which looks up the rows here to focus a cell it has just added.
   */
  table: RefObject<HTMLTableElement | null>
  grid: ChartGrid
  onChange: (grid: ChartGrid) => void
  /** False: what was copied is for one cell. */
  onPaste: (clip: Clip, row: number, column: number) => boolean
}

/**
 * Draws one input per cell from the given grid. The top left cell is read-only and skipped by Tab,
 * as it belongs to neither a row nor a series.
 */
function GridView({ table, grid, onChange, onPaste }: GridViewProps) {
  return (
    <div className="chart-grid">
      <table ref={table} onKeyDown={changeRow}>
        <tbody>
          {grid.map((cells, row) => (
            <tr key={row}>
              {cells.map((text, column) => (
                <td key={column}>
                  <EntryCell
                    dir="auto"
                    aria-label={trWith('خلية {0}-{1}', row + 1, column + 1)}
                    readOnly={!row && !column}
                    tabIndex={row || column ? undefined : -1}
                    value={text}
                    onMouseDown={takeCell}
                    onPaste={event => {
                      // The default is stopped only when the table took the clip; otherwise the
                      // browser pastes into this one input.
                      if (onPaste(clipOf(event.clipboardData), row, column)) event.preventDefault()
                    }}
                    onChange={text => onChange(withCell(grid, row, column, text))}
                  />
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}
