// Runs inside the interpreter: the workbook as a script sees it. The objects hold only ids and places; whatever reads
// or writes is a call of the host, by the names of `operations/`.
// biome-ignore-all format: one method, one line

;ask => {
  const LAST_ROW = 1_048_575
  const LAST_COLUMN = 16_383

  const text = value => String(value ?? '')
  /** JSON has no NaN or Infinity, and would write an empty cell for them: they go as a list, which is refused. */
  function entry(value) {
    if (typeof value === 'number') return Number.isFinite(value) ? value : [String(value)]
    return typeof value === 'boolean' ? value : text(value)
  }
  const entries = rows => (Array.isArray(rows) ? rows.map(row => (Array.isArray(row) ? row.map(entry) : 0)) : 0)
  const style = (at, field, value) => ask('setStyle', at, field, value)

  // `at` is a sheet's id, then the top, left, bottom and right of a range.

  class Font {
    #at
    constructor(at) { this.#at = at }
    setBold(flag) { style(this.#at, 'b', !!flag) }
    setItalic(flag) { style(this.#at, 'i', !!flag) }
    setUnderline(kind) { style(this.#at, 'u', !!kind && kind !== 'None') }
    setColor(color) { style(this.#at, 'color', text(color || '')) }
    setSize(size) { style(this.#at, 'size', size ? Number(size) : '') }
    setName(name) { style(this.#at, 'font', text(name || '')) }
    getBold() { return !!ask('getStyle', this.#at).b }
    getColor() { return ask('getStyle', this.#at).color ?? '#000000' }
    getSize() { return ask('getStyle', this.#at).size ?? 11 }
  }

  class Fill {
    #at
    constructor(at) { this.#at = at }
    setColor(color) { style(this.#at, 'fill', text(color || '')) }
    clear() { this.setColor('') }
    getColor() { return ask('getStyle', this.#at).fill ?? '' }
  }

  const ACROSS = new Map([['Left', 'left'], ['Center', 'center'], ['Right', 'right']])
  const DOWN = new Map([['Top', 'top'], ['Center', 'middle'], ['Bottom', 'bottom']])

  class Format {
    #at
    constructor(at) { this.#at = at }
    getFont() { return new Font(this.#at) }
    getFill() { return new Fill(this.#at) }
    setHorizontalAlignment(side) { style(this.#at, 'ha', ACROSS.get(side) ?? '') }
    setVerticalAlignment(side) { style(this.#at, 'va', DOWN.get(side) ?? '') }
    setWrapText(flag) { style(this.#at, 'wrap', !!flag) }
    setColumnWidth(width) { ask('setSize', this.#at, 'cols', Number(width)) }
    setRowHeight(height) { ask('setSize', this.#at, 'rows', Number(height)) }
    autofitColumns() { ask('autofitColumns', this.#at) }
    autofitRows() { ask('autofitRows', this.#at) }
  }

  class Range {
    #at
    constructor(...at) { this.#at = at }
    /** The range that `move` makes of this one's top, left, bottom and right. */
    #to(move) {
      const [id, top, left, bottom, right] = this.#at
      return new Range(id, ...move(top, left, bottom, right))
    }

    getAddress() { return ask('getAddress', this.#at) }
    getAddressLocal() { return this.getAddress() }
    getRowIndex() { return this.#at[1] }
    getColumnIndex() { return this.#at[2] }
    getRowCount() { return this.#at[3] - this.#at[1] + 1 }
    getColumnCount() { return this.#at[4] - this.#at[2] + 1 }
    getWorksheet() { return new Worksheet(this.#at[0]) }
    getValue() { return ask('readCell', this.#at, 'value') }
    getValues() { return ask('readCells', this.#at, 'value') }
    getText() { return ask('readCell', this.#at, 'text') }
    getTexts() { return ask('readCells', this.#at, 'text') }
    getFormula() { return ask('readCell', this.#at, 'formula') }
    getFormulas() { return ask('readCells', this.#at, 'formula') }
    getNumberFormat() { return ask('getStyle', this.#at).fmt || 'General' }
    getHyperlink() { return ask('getHyperlink', this.#at) }
    getRowHidden() { return ask('isHidden', this.#at, 'rows') }
    getColumnHidden() { return ask('isHidden', this.#at, 'cols') }
    getFormat() { return new Format(this.#at) }

    setValue(value) { ask('setValue', this.#at, entry(value)) }
    setValues(rows) { ask('setValues', this.#at, entries(rows)) }
    setFormulas(rows) { this.setValues(rows) }
    setFormula(formula) { ask('setFormula', this.#at, text(formula)) }
    setFormulaLocal(formula) { this.setFormula(formula) }
    setNumberFormat(code) { style(this.#at, 'fmt', text(code)) }
    setNumberFormatLocal(code) { this.setNumberFormat(code) }
    setHyperlink(link) { ask('setHyperlink', this.#at, text(link?.address)) }
    clear(what) { ask('clear', this.#at, text(what)) }
    setRowHidden(flag) { ask('setHidden', this.#at, 'rows', !!flag) }
    setColumnHidden(flag) { ask('setHidden', this.#at, 'cols', !!flag) }
    insert(direction) { ask('insertLines', this.#at, direction === 'Right' ? 'cols' : 'rows') }
    delete(direction) { ask('deleteLines', this.#at, direction === 'Left' ? 'cols' : 'rows') }
    merge() { ask('merge', this.#at) }
    unmerge() { ask('unmerge', this.#at) }
    select() { ask('select', this.#at) }

    getCell(r, c) { return this.#to((top, left) => [top + +r, left + +c, top + +r, left + +c]) }
    getRow(r) { return this.#to((top, left, _, right) => [top + +r, left, top + +r, right]) }
    getColumn(c) { return this.#to((top, left, bottom) => [top, left + +c, bottom, left + +c]) }
    getOffsetRange(r, c) { return this.#to((top, left, bottom, right) => [top + +r, left + +c, bottom + +r, right + +c]) }
    getResizedRange(r, c) { return this.#to((top, left, bottom, right) => [top, left, bottom + +r, right + +c]) }
    getEntireRow() { return this.#to((top, _, bottom) => [top, 0, bottom, LAST_COLUMN]) }
    getEntireColumn() { return this.#to((_, left, __, right) => [0, left, LAST_ROW, right]) }
    getLastCell() { return this.getLastRow().getLastColumn() }
    getLastRow() { return this.getRow(this.getRowCount() - 1) }
    getLastColumn() { return this.getColumn(this.getColumnCount() - 1) }
  }

  const rangeAt = at => at && new Range(...at)

  class Table {
    #ids
    constructor(sheetId, id) { this.#ids = [sheetId, id] }
    #now() { return ask('getTable', ...this.#ids) }
    getName() { return this.#now().name }
    getRange() { return rangeAt(this.#now().whole) }
    getRowCount() { return this.getRangeBetweenHeaderAndTotal().getRowCount() }
    getHeaderRowRange() { return this.getRange().getRow(0) }
    getRangeBetweenHeaderAndTotal() { return rangeAt(this.#now().data) }
  }

  class FreezePanes {
    #id
    constructor(id) { this.#id = id }
    freezeRows(count) { ask('freeze', this.#id, 'rows', Number(count || 0)) }
    freezeColumns(count) { ask('freeze', this.#id, 'cols', Number(count || 0)) }
    freezeAt(place) {
      const range = place instanceof Range ? place : rangeAt(ask('findRange', this.#id, text(place)))
      if (!range) return
      this.freezeRows(range.getRowIndex())
      this.freezeColumns(range.getColumnIndex())
    }
    unfreeze() { this.freezeAt('A1') }
  }

  class Worksheet {
    #id
    constructor(id) { this.#id = id }
    #now() { return ask('getSheet', this.#id) }
    getName() { return this.#now().name }
    setName(name) { ask('renameSheet', this.#id, text(name)) }
    getId() { return this.#id }
    getPosition() { return ask('getSheetIds').indexOf(this.#id) }
    activate() { ask('activate', this.#id) }
    delete() { ask('deleteSheet', this.#id) }
    getRange(address) { return rangeAt(ask('getRange', this.#id, text(address))) }
    getRangeByIndexes(r, c, rows, columns) {
      return this.getCell(r, c).getResizedRange(Math.max(1, rows ?? 1) - 1, Math.max(1, columns ?? 1) - 1)
    }
    getCell(r, c) { return new Range(this.#id, +r, +c, +r, +c) }
    getUsedRange() { return rangeAt(ask('getUsedRange', this.#id)) }
    getFreezePanes() { return new FreezePanes(this.#id) }
    setTabColor(color) { ask('setTabColor', this.#id, text(color || '')) }
    getTabColor() { return this.#now().color }
    setShowGridlines(flag) { ask('showGridlines', this.#id, !!flag) }
    getShowGridlines() { return this.#now().gridlines }
    setVisibility(kind) { ask('hideSheet', this.#id, kind === 'Hidden' || kind === 'VeryHidden') }
    getTables() { return ask('getTableIds', this.#id).map(id => new Table(this.#id, id)) }
    addTable(place, hasHeaders) {
      const address = place instanceof Range ? place.getAddress() : text(place)
      return new Table(this.#id, ask('addTable', this.#id, address, hasHeaders !== false))
    }
  }

  const sheetOf = id => id && new Worksheet(id)

  class Workbook {
    getActiveWorksheet() { return sheetOf(ask('getSelection').range[0]) }
    getWorksheet(name) { return sheetOf(ask('findSheet', text(name))) }
    getWorksheets() { return ask('getSheetIds').map(sheetOf) }
    getFirstWorksheet() { return this.getWorksheets()[0] }
    getLastWorksheet() { return this.getWorksheets().at(-1) }
    addWorksheet(name) { return sheetOf(ask('addSheet', text(name))) }
    getSelectedRange() { return rangeAt(ask('getSelection').range) }
    getActiveCell() { return rangeAt(ask('getSelection').active) }
    getTables() { return this.getWorksheets().flatMap(sheet => sheet.getTables()) }
    getName() { return ask('getTitle') }
  }

  const ExcelScript = {
    ClearApplyTo: { all: 'All', formats: 'Formats', contents: 'Contents', hyperlinks: 'Hyperlinks' },
    InsertShiftDirection: { down: 'Down', right: 'Right' },
    DeleteShiftDirection: { up: 'Up', left: 'Left' },
    HorizontalAlignment: { general: 'General', left: 'Left', center: 'Center', right: 'Right' },
    VerticalAlignment: { top: 'Top', center: 'Center', bottom: 'Bottom' },
  }

  return { workbook: new Workbook(), ExcelScript }
}
