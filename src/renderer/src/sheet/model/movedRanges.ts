// Moved ranges: what a sheet says of whole ranges goes along when their cells move on their own, cut and pasted or pushed on
// by others: conditional formats, what may be typed, the ranges open on a protected sheet, and the print area.

import { holds, sameRange } from './address'
import { condRuleOn, isValidationThere, ruleMoved, validationOn, withValidation } from './anchoredRules'
import { isComparing, isCondThere } from './copiedRules'
import { newId } from './ids'
import { sameValue } from './plain'
import type { CellRange, CondRule, SheetFields, ValidationRule } from './records'
import type { BlockMove } from './references'
import { type Shift, shiftRange } from './shift'
import type { Sheet, Workbook } from './workbook'

const listOrNone = <T>(list: T[]): T[] | null => (list.length ? list : null)

// Cut and pasted

const movedBy =
  ({ rows, cols }: BlockMove) =>
  ({ top, left, bottom, right }: CellRange): CellRange => ({
    top: top + rows,
    left: left + cols,
    bottom: bottom + rows,
    right: right + cols,
  })

/**
 * Takes out of the sheet what lies in the block whole, and gives what puts it where the block went, but for rules that hold
 * there already: whoever swaps two cells by way of a third leaves none behind. Of rules that reach further, the pasted cells
 * get a copy.
 */
export function liftRanges(
  book: Workbook,
  source: Sheet,
  to: Sheet,
  move: BlockMove,
  withLooks: boolean,
): () => void {
  // Nobody who fills in a protected sheet takes its open ranges and drop-down lists away.
  if ([source, to].some(sheet => sheet.field('protect'))) return () => undefined
  const moved = movedBy(move)
  const isMeant = ({ range }: { range: CellRange }) => holds(move.block, range)
  const { cond = [], validations = [], editRanges = [], page } = source.info()
  const looks = withLooks ? cond.filter(isMeant) : []
  const typed = validations.filter(isMeant)
  const open = editRanges.filter(isMeant)
  const { area, ...pageRest } = page ?? {}
  const printed = area && isMeant({ range: area }) ? area : null
  const rest = <R>(all: readonly R[], gone: readonly R[]) =>
    listOrNone(all.filter(each => !gone.includes(each)))
  if (looks.length) book.setSheet(source.id, { cond: rest(cond, looks) })
  if (typed.length) book.setSheet(source.id, { validations: rest(validations, typed) })
  if (open.length) book.setSheet(source.id, { editRanges: rest(editRanges, open) })
  if (printed) book.setSheet(source.id, { page: pageRest })
  const after = <R extends CondRule | ValidationRule>(rule: R) => ruleMoved(rule, moved(rule.range), move)
  return () => {
    const there = to.info()
    const stayed = there.cond ?? []
    const isHeld = <R extends CondRule | ValidationRule>(
      rule: R,
      rules: readonly R[],
      isThere: (rules: readonly R[], rule: R) => boolean,
      ruleOn: (rule: R, range: CellRange) => R,
    ) => {
      const place = moved(rule.range)
      const larger = rules.filter(({ range }) => !sameRange(range, place))
      // A piece of a rule, back among its cells, counts as they do.
      return isThere(rules, after(rule)) || isThere(larger, ruleOn(rule, place))
    }
    const lookAfter = (rule: CondRule) => (isHeld(rule, stayed, isCondThere, condRuleOn) ? [] : [after(rule)])
    // On one sheet they keep their order, by which the first ones win.
    const ordered = () =>
      cond.flatMap(rule =>
        looks.includes(rule) ? lookAfter(rule) : stayed.filter(({ id }) => id === rule.id),
      )
    if (looks.length)
      book.setSheet(to.id, { cond: source === to ? ordered() : [...looks.flatMap(lookAfter), ...stayed] })
    const old = there.validations ?? []
    const entries = typed.filter(rule => !isHeld(rule, old, isValidationThere, validationOn)).map(after)
    if (entries.length) book.setSheet(to.id, { validations: entries.reduce(withValidation, old) })
    const names = new Set(there.editRanges?.map(({ title }) => title))
    const opened = open.filter(({ title }) => !names.has(title))
    if (opened.length)
      book.setSheet(to.id, {
        editRanges: [
          ...(there.editRanges ?? []),
          ...opened.map(each => ({ ...each, range: moved(each.range) })),
        ],
      })
    if (printed && !there.page?.area) book.setSheet(to.id, { page: { ...there.page, area: moved(printed) } })
  }
}

// Pushed on

/** The range, in up to three parts where only some of its rows or columns were pushed on. */
function partsAfter(range: CellRange, block: CellRange, shift: Shift): CellRange[] {
  const [first, last] = shift.axis === 'rows' ? (['left', 'right'] as const) : (['top', 'bottom'] as const)
  const [from, to] = [Math.max(range[first], block[first]), Math.min(range[last], block[last])]
  const pushed = { ...range, [first]: from, [last]: to }
  const moved = from <= to ? shiftRange(pushed, shift) : pushed
  if (moved && sameRange(moved, pushed)) return [range]
  return [{ ...range, [last]: from - 1 }, moved, { ...range, [first]: to + 1 }].filter(
    part => part && part[first] <= part[last],
  ) as CellRange[]
}

/** After the cells from the block on went along one axis. */
export function pushRanges(book: Workbook, sheet: Sheet, block: CellRange, shift: Shift): void {
  const partsOf = (range: CellRange) => partsAfter(range, block, shift)
  const { cond = [], validations = [], editRanges = [], page } = sheet.info()
  const put = <F extends 'cond' | 'validations' | 'editRanges'>(
    field: F,
    old: SheetFields[F],
    next: unknown[],
  ) => {
    if (!sameValue(old, next)) book.setSheet(sheet.id, { [field]: next.length ? next : null })
  }
  const pushedCond = (rule: CondRule): CondRule[] => {
    const parts = partsOf(rule.range)
    const set = rule.set ?? (isComparing(rule) && parts.length > 1 ? newId() : undefined)
    return parts.map((part, i) => ({
      ...condRuleOn(rule, part),
      id: i ? newId() : rule.id,
      ...(set && { set }),
    }))
  }
  put('cond', cond, cond.flatMap(pushedCond))
  put(
    'validations',
    validations,
    validations.flatMap(rule => partsOf(rule.range).map(part => validationOn(rule, part))),
  )
  // These have a name or a page of their own, and stay one.
  const inOne = (range: CellRange) => {
    const parts = partsOf(range)
    return parts.length > 1 ? [range] : parts
  }
  put(
    'editRanges',
    editRanges,
    editRanges.flatMap(open => inOne(open.range).map(range => ({ ...open, range }))),
  )
  const { area, ...rest } = page ?? {}
  const [next] = area ? inOne(area) : []
  if (area && !sameValue(area, next))
    book.setSheet(sheet.id, { page: { ...rest, ...(next && { area: next }) } })
}
