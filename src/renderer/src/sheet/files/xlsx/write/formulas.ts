// Formulas as a file writes them: with its sheets' names, and references to tables spelt out.

import { parseStructRef } from '@borgar/fx'
import { toFileFormula } from '../../../calc/fileFormula'
import { type Expr, expressionOf, parseFormula, readable } from '../../../calc/formula'
import { FIELD } from '../../../calc/interpreter'
import { isError } from '../../../calc/values'
import { inRange } from '../../../model/address'
import { titleKey } from '../../../model/references'
import { type FormulaForm, formOf, isNamed, readsOtherBook, tokensOf } from '../../formulaForms'
import type { WrittenCell } from '../../snapshot'
import type { Intersections } from '../intersections'
import type { FileTable } from './tables'

const SECTIONS: Readonly<Record<string, string>> = {
  all: '#All',
  data: '#Data',
  headers: '#Headers',
  totals: '#Totals',
  'this row': '#This Row',
}

export interface FormulaSurroundings {
  intersections: Intersections
  rename: (formula: string) => string
  tables: readonly FileTable[]
  /** In small letters: the defined names, and the tables that the file does not hold. */
  defined: ReadonlySet<string>
  missing: ReadonlySet<string>
  /** The file still has the parts that links to other workbooks need. */
  hasLinks?: boolean
}

export class FormulaWriter {
  /** Formulas that need no change. A filled-down column shares one expression, so it is parsed once. */
  private readonly unchanged = new WeakSet<Expr>()
  /** The tables that a formula can name, in small letters. */
  private readonly tables: readonly string[]

  constructor(private readonly around: FormulaSurroundings) {
    const names = around.tables.map(({ def }) => def.name.toLowerCase())
    this.tables = names.filter(name => !around.defined.has(name))
  }

  /** Without "=". Null for a formula that the file cannot hold. */
  ofCell(cell: WrittenCell, r: number, c: number, sheetTables: readonly FileTable[]): FormulaForm | null {
    const form = formOf(cell, this.around.intersections, this.around.hasLinks)
    if (!form) return null
    const { isArray } = form
    const expression = expressionOf(form.text, r, c)
    if (this.unchanged.has(expression)) return { text: form.text.slice(1), isArray }
    const text = this.written(
      form.text,
      sheetTables.find(({ def }) => inRange(def.range, r, c)),
    )
    if (text === form.text.slice(1)) this.unchanged.add(expression)
    return text === null ? null : { text, isArray }
  }

  /** The same for the formula of a name or a rule, with or without its "=". */
  alone(formula: string): string | null {
    const text = readable(formula.startsWith('=') ? formula : `=${formula}`)
    if (!this.around.hasLinks && readsOtherBook(text)) return null
    return isError(parseFormula(text)) ? null : this.written(text, undefined)
  }

  private written(formula: string, own: FileTable | undefined): string | null {
    const { rename, missing } = this.around
    let text = formula
    if (missing.size || /\[|\d\.\D/.test(formula)) {
      const pieces = tokensOf(formula).map(token =>
        isNamed(token) ? this.named(token.value, own) : token.value,
      )
      if (pieces.includes(null)) return null
      text = pieces.join('')
    }
    return toFileFormula(rename(text).slice(1), this.tables)
  }

  private named(text: string, own: FileTable | undefined): string | null {
    const { defined, missing, tables } = this.around
    const lower = text.toLowerCase()
    const find = (name: string) => tables.find(({ def }) => def.name.toLowerCase() === name.toLowerCase())
    if (defined.has(lower) || find(text)) return text
    if (missing.has(lower) || FIELD.test(text)) return null
    if (!text.includes('[')) return text
    const { table: name, columns = [], sections = [] } = parseStructRef(text) ?? {}
    const table = name ? find(name) : own
    if (!table) return null
    const titles = columns.map(column => table.titles.find(title => titleKey(title) === titleKey(column)))
    if (titles.includes(undefined)) return null
    const span = titles.map(title => `[${title!.replace(/[[\]#'@]/g, "'$&")}]`).join(':')
    const parts = [
      ...sections.map(section => `[${SECTIONS[section.toLowerCase()]}]`),
      ...(span ? [span] : []),
    ]
    const isShort = parts.length === 1 && titles.length < 2 && !/^\s|\s$|[,:]/.test(titles[0] ?? '')
    return table.def.name + (isShort ? parts[0] : `[${parts.join(',')}]`)
  }
}
