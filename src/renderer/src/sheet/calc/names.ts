// Names: what the words of a formula stand for, looked up once while names, tables and sheets stay as they are.

import * as Y from 'yjs'
import { loadBookData } from '../model/bookData'
import { dataRows, structuredRange } from '../model/lists/tables'
import { findName, namesOf } from '../model/names'
import type { BookSheetData, CellRange, NameDef, TableDef } from '../model/records'
import { type Sheet, Workbook } from '../model/workbook'
import type { Ref } from './values'

export type FoundName = NameDef & { key: string; name: string }

export class Names {
  private readonly book: Workbook
  private linked: { sheets: readonly BookSheetData[]; book: Workbook } | null = null
  private readonly sheets = new Map<string, Sheet | null>()
  private readonly names = new Map<string, FoundName | null>()
  private readonly columns = new Map<string, { sheet: Sheet; range: CellRange } | null>()
  private tables: Map<string, [string, TableDef][]> | null = null
  private hasNames: boolean | null = null

  constructor(book: Workbook) {
    this.book = book
  }

  clear(): void {
    this.sheets.clear()
    this.names.clear()
    this.columns.clear()
    this.tables = null
    this.hasNames = null
  }

  /** Titles of tables are cells: whoever changes one calls this. */
  forgetTitles(): void {
    this.columns.clear()
  }

  sheet(name: string): Sheet | null {
    let sheet = this.sheets.get(name)
    if (sheet === undefined) {
      sheet = name.startsWith('[') ? this.outside(name) : this.book.sheetByName(name)
      this.sheets.set(name, sheet)
    }
    return sheet
  }

  /** A sheet of another workbook, with the values that the file holds of it. */
  private outside(name: string): Sheet | null {
    const sheets = this.book.prop('links')
    if (!sheets?.length) return null
    if (this.linked?.sheets !== sheets) {
      this.linked = { sheets, book: new Workbook(new Y.Doc()) }
      loadBookData(this.linked.book, { sheets })
    }
    return this.linked.book.sheetByName(name)
  }

  defined(name: string, sheetId: string): FoundName | null {
    this.hasNames ??= Object.keys(namesOf(this.book)).length > 0
    if (!this.hasNames) return null
    const key = `${sheetId}!${name}`
    let found = this.names.get(key)
    if (found === undefined) {
      found = findName(this.book, name, sheetId)
      this.names.set(key, found)
    }
    return found
  }

  private allTables(): Map<string, [string, TableDef][]> {
    if (!this.tables) {
      this.tables = new Map()
      for (const each of this.book.sheets())
        this.tables.set(each.id, [...(each.peek('tables')?.entries() ?? [])])
    }
    return this.tables
  }

  /** The table that a reference names; all of them when it names none that there is. */
  tablesFor(ref: Ref | null): [Sheet, TableDef][] {
    if (ref) {
      const table = this.tableAt(ref.sheet, ref.range.top, ref.range.left)
      return table ? [[ref.sheet, table[1]]] : []
    }
    return this.book.sheets().flatMap(sheet => {
      const tables = this.allTables().get(sheet.id) ?? []
      return tables.map(([, table]): [Sheet, TableDef] => [sheet, table])
    })
  }

  /** The table that holds a cell, with its id. */
  tableAt(sheet: Sheet, r: number, c: number): [string, TableDef] | null {
    for (const entry of this.allTables().get(sheet.id) ?? []) {
      const { top, left, bottom, right } = entry[1].range
      if (r >= top && r <= bottom && c >= left && c <= right) return entry
    }
    return null
  }

  /** The cells of a structured reference in a formula at that place. */
  structured(text: string, sheet: Sheet, r: number, c: number): { sheet: Sheet; range: CellRange } | null {
    const own = this.tableAt(sheet, r, c)
    const isThisRow = /@|\[#this row\]/i.test(text)
    const key = `${own ? own[0] : ''}!${text}`
    // For "this row" the answer of one row serves all rows of the table.
    const data = own && dataRows(own[1])
    if (isThisRow && (!data || r < data.top || r > data.bottom))
      return structuredRange(this.book, text, { sheet, r, c })
    let found = this.columns.get(key)
    if (found === undefined) {
      found = structuredRange(this.book, text, { sheet, r, c })
      this.columns.set(key, found)
    }
    return found && isThisRow ? { sheet: found.sheet, range: { ...found.range, top: r, bottom: r } } : found
  }
}
