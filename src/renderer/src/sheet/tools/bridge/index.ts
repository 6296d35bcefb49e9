// `__gridmont`: the object through which a driver that runs scripts in the page reads the workbook and acts on it.

import { isError } from '../../calc'
import {
  type BridgeKeys,
  type OpenListener,
  rangesOf,
  type SheetController,
  span,
  typeInto,
} from '../../commands'
import { cellName, parseRange, rangeName } from '../../model/address'
import { bookToData } from '../../model/bookData'
import { macrosOf } from '../../model/macros'
import { namesOf } from '../../model/names'
import type { CellRecord, ExtraName } from '../../model/records'
import { shownText } from '../../model/text/cellText'
import { themeOf } from '../../model/theme'
import { scriptsOf } from '../../scripts'

declare global {
  var __gridmont: Record<string, (...args: any[]) => any> | undefined
}

/**
 * Merges the keys, puts the proxy on the page and hands back the function that lets go of the
 * workbook. The controller is put in front of each call's arguments here, so a driver passes only
 * what comes after it.
 */
export const publishBridge: OpenListener = ctl => {
  // Without a prototype, inherited names such as `toString` are not found by `name in keys` below.
  // Where two groups bring the same key, the later one wins.
  const keys: BridgeKeys = Object.assign(Object.create(null), ...ctl.lists.bridge)
  let open: SheetController | null = ctl
  const call = (name: string, args: unknown[]) => {
    // Checked at each call and not when the key is read, so a function that a driver took off the
    // object earlier also throws once the workbook is closed.
    if (!open) throw new Error('the workbook is closed')
    return keys[name](open, ...args)
  }
  // An unknown name reads as undefined instead of a function that fails, so a driver can test
  // whether a key exists.
  const get = (_: unknown, name: string | symbol) =>
    typeof name === 'string' && name in keys ? (...args: unknown[]) => call(name, args) : undefined
  // Only reading is trapped. The target stays empty, so `Object.keys` and `in` find nothing on the
  // proxy even for keys that can be read.
  globalThis.__gridmont = new Proxy<Record<string, any>>({}, { get })
  return () => {
    open = null // the object stays on the page, a large workbook must not
  }
}

/** A key that takes a cell's reference first; `otherwise` answers for one that cannot be read. */
const atCell =
  <Rest extends unknown[]>(
    act: (ctl: SheetController, r: number, c: number, ...rest: Rest) => unknown,
    otherwise: unknown = null,
  ) =>
  (ctl: SheetController, reference: string, ...rest: Rest) => {
    // A reference to several cells stands for its top left one: B2:D5 acts on B2.
    const range = parseRange(reference)
    // Both null and undefined become `otherwise`, while false, 0 and an empty text come through as
    // they are.
    return (range && act(ctl, range.top, range.left, ...rest)) ?? otherwise
  }

/** A key that calls a member of a group of commands by its name. */
const memberOf =
  (group: (ctl: SheetController) => object) =>
  (ctl: SheetController, name: string, ...args: unknown[]) => {
    const members = group(ctl) as Record<string, unknown>
    // Own members only, else names such as `constructor` would be callable. A nested group like
    // `cmd.ins` is no function and is refused like an unknown name.
    const member = Object.hasOwn(members, name) && members[name]
    if (typeof member !== 'function') throw new Error(`no such command: ${name}`)
    // Called apart from its group, so a member must not rely on `this`.
    return member(...args)
  }

/**
 * A cell that is not stored and a cell without this field give the same answer.
 */
const field = <F extends keyof CellRecord>(name: F, otherwise: unknown = null) =>
  atCell(({ sheet }, r, c) => sheet.cell(r, c)?.[name], otherwise)

const recordsOf = <N extends ExtraName>({ sheet }: SheetController, name: N) =>
  Object.fromEntries(sheet.peek(name)?.entries() ?? [])

/**
 * Goes sheet by sheet and row by row up to the used end. Rows and columns count from 1 here: an
 * error in B3 of a sheet named Data is given as `Data!3,2`.
 */
function errorCells({ book, calc }: SheetController): string[] {
  return book.sheets().flatMap(sheet => {
    const { row, col } = sheet.usedEnd()
    return span(0, row).flatMap(r =>
      span(0, col).flatMap(c => (isError(calc.value(sheet, r, c)) ? `${sheet.name}!${r + 1},${c + 1}` : [])),
    )
  })
}

function fill({ cmd }: SheetController, from: string, to: string) {
  const [source, target] = [parseRange(from), parseRange(to)]
  // Throws where the keys made with `atCell` would answer null.
  if (!source || !target) throw new Error('not a reference')
  return cmd.fillRange(source, target)
}

export const BRIDGE_KEYS: BridgeKeys = {
  cellBox: atCell(({ grid }, r, c) => grid?.cellBox(r, c)),
  newSheet: ({ cmd }) => cmd.addSheet(),
  selection: ({ sel }) => rangesOf(sel).map(rangeName),
  selectionCells: ({ sel }) =>
    rangesOf(sel).flatMap(({ top, left, bottom, right }) =>
      span(top, bottom).flatMap(r => span(left, right).map(c => cellName(r, c))),
    ),
  setCellForTest: atCell((ctl, r, c, fields: CellRecord) =>
    ctl.apply('cells', () => ctl.book.setCell(ctl.sheet, r, c, { ...ctl.sheet.cell(r, c), ...fields })),
  ),
  cellAt: atCell(({ sheet }, r, c) => sheet.cell(r, c)),
  shown: atCell(({ sheet, calc }, r, c) => shownText(sheet, calc, r, c)),
  fill,
  cmd: memberOf(({ cmd }) => cmd),
  // Sorted as numbers, since the default order compares texts and puts 10 before 9. The rows count
  // from 0.
  hiddenRows: ctl => [...ctl.filteredOf()].sort((a, b) => a - b),
  merges: ({ sheet }) => sheet.mergeList().map(rangeName),
  style: field('s', {}),
  info: ({ sheet }) => sheet.info(),
  objects: ctl =>
    Object.entries(recordsOf(ctl, 'objects')).map(([id, { kind, chart, w, h, anchor, spec }]) => {
      // The cast only names the two fields read here; an object without a `spec` gives undefined
      // for both.
      const drawn = spec as { shape?: string; pen?: { kind?: string } } | undefined
      return {
        id,
        kind,
        type: chart?.type,
        byRow: chart?.byRow,
        w,
        h,
        anchor,
        shape: drawn?.shape,
        pen: drawn?.pen?.kind,
      }
    }),
  // Tables and pivots come as lists without their ids; `sparks` and `comments` keep theirs as
  // keys.
  tables: ctl => Object.values(recordsOf(ctl, 'tables')),
  sparks: ctl => recordsOf(ctl, 'sparks'),
  comments: ctl => recordsOf(ctl, 'comments'),
  pivots: ctl => Object.values(recordsOf(ctl, 'pivots')),
  book: ({ book }) => bookToData(book),
  sheetName: ({ sheet }) => sheet.name,
  names: ({ book }) => namesOf(book),
  theme: ({ book }) => themeOf(book),
  objectsFull: ctl =>
    Object.entries(recordsOf(ctl, 'objects')).map(([id, { src: _src, spec: _spec, ...rest }]) => ({
      id,
      ...rest,
    })),
  hasPic: atCell(({ sheet }, r, c) => !!sheet.cell(r, c)?.pic, false),
  set: atCell((ctl, r, c, text: string) => typeInto(ctl, ctl.sheet, r, c, text)),
  // A reference that cannot be read leaves the selection as it is, without an error.
  select: (ctl, reference: string) => {
    const range = parseRange(reference)
    if (range) ctl.selectRange(range)
  },
  queries: ({ book }) => book.prop('queries') ?? {},
  rowsMeta: ({ sheet }) => sheet.rows.toJSON(),
  colsMeta: ({ sheet }) => sheet.cols.toJSON(),
  sheetNames: ({ book }) => book.sheets().map(sheet => sheet.name),
  errorCells,
  formula: field('f'),
  scripts: ({ book }) => scriptsOf(book),
  ins: memberOf(({ cmd }) => cmd.ins),
  data: memberOf(({ cmd }) => cmd.data),
  review: memberOf(({ cmd }) => cmd.review),
  view: memberOf(({ cmd }) => cmd.view),
  viewMode: ({ state }) => state.viewMode,
  zoom: ({ state }) => state.zoom,
  macros: ({ book }) => macrosOf(book),
  protect: ({ sheet }) => sheet.field('protect') ?? null,
  note: field('note'),
  dt: field('dt'),
}
