// A search through the workbook: its hits, the one that is shown, and replacing in them.

import { tr, trWith } from '../../../i18n'
import { followCell, isOneCell, rangesOf, type SheetController, sightOf } from '../../commands'
import { inRange } from '../../model/address'
import {
  type FindHit,
  type FindOptions,
  findSteps,
  type ReplacedCount,
  replaceIn,
  replaceSteps,
  typeReplaced,
} from '../../model/find'
import type { CellRange } from '../../model/records'
import { inSlices } from '../../model/slices'
import { onMove } from '../../model/together/moves'

export interface Query extends Omit<FindOptions, 'sheet'> {
  text: string
}

const FILTERED = 'بقيت {0} خلية دون تغيير، إذ تخفي التصفية صفوفها.'

const join = (...notes: string[]) => notes.filter(Boolean).join(' ')

/** Each action answers with the note to show, or with null when it was dropped. */
export class Search {
  private readonly ctl: SheetController
  /** By its cell and not by its place in the list, which replacing and editing change. */
  private current: FindHit | null = null
  private found: { inputs: string; hits: FindHit[] } | null = null
  private reading = new AbortController()

  constructor(ctl: SheetController) {
    this.ctl = ctl
  }

  /** While the panel is open, the hit that is shown goes along with its cell. Answers how to stop. */
  follow(): () => void {
    const stop = onMove(this.ctl.book.ydoc, (sheetId, move) => {
      const { current } = this
      if (current?.sheetId !== sheetId) return
      const { r, c } = current
      // What comes in where it was deleted is yet to be found.
      const isRowGone = move.kind === 'shift' && move.axis === 'rows'
      this.current = { ...current, ...(followCell(move, current) ?? { r, c: isRowGone ? -1 : c - 1 }) }
    })
    return () => {
      stop()
      this.stop()
    }
  }

  /** Drops a reading that is under way. */
  stop(): void {
    this.reading.abort()
  }

  restart(): void {
    this.stop()
    this.current = null
  }

  async findNext(query: Query): Promise<string | null> {
    const hits = await this.hitsOf(query)
    if (!hits) return null
    if (!hits.length) return this.areas(query) ? tr('لم يُعثر على شيء في التحديد.') : tr('لم يُعثر على شيء.')
    const place = Math.max(0, hits.findIndex(this.isAfterCurrent()))
    const hit = hits[place]
    this.current = hit
    const { ctl } = this
    // The selection that is searched stays.
    if (this.areas(query)) ctl.select({ ...ctl.sel, active: { r: hit.r, c: hit.c } })
    else ctl.goTo(hit.sheetId, hit.r, hit.c)
    return tr(`${place + 1} من ${hits.length}`)
  }

  /** Without a hit shown, it only shows the first. */
  async replace(query: Query, replacement: string): Promise<string | null> {
    const hits = await this.hitsOf(query)
    if (!hits) return null
    const { current } = this
    const hit = hits.find(
      ({ sheetId, r, c }) => sheetId === current?.sheetId && r === current.r && c === current.c,
    )
    const { ctl } = this
    const done =
      hit && ctl.apply('cells', () => replaceIn(ctl.book, ctl.calc, [hit], query.text, replacement, query))
    const next = await this.findNext(query)
    return next && join(this.leftNote(done), next)
  }

  async replaceAll(query: Query, replacement: string): Promise<string | null> {
    const hits = await this.hitsOf(query, true)
    if (!hits) return null
    const filtered = this.selected(this.found?.hits ?? [], query).length - hits.length
    const { ctl } = this
    const { book, calc } = ctl
    let done: ReplacedCount | undefined
    const read = () => replaceSteps(book, calc, hits, query.text, replacement, query)
    await ctl.applyPlanned('cells', read, plan => {
      book.needRoom(plan.replaced.length)
      done = typeReplaced(book, plan)
    })
    if (!done) return null
    const { changed } = done
    const note = this.areas(query) ? tr(`تم استبدال ${changed} في التحديد.`) : tr(`تم استبدال ${changed}.`)
    return join(note, this.leftNote(done), filtered ? trWith(FILTERED, filtered) : '')
  }

  /** How many formulas were left as they are. One that names a changed title has followed it. */
  private leftNote(done: ReplacedCount | undefined): string {
    const { book } = this.ctl
    const left = done?.left.filter(({ sheetId, r, c, f }) => book.sheet(sheetId)?.cell(r, c)?.f === f) ?? []
    return left.length ? trWith('بقيت {0} صيغة دون تغيير، إذ لا تصحّ الصيغة بالنص الجديد.', left.length) : ''
  }

  /** Where several cells are selected, only they are replaced in. */
  private areas({ inFormulas, allSheets }: Query): CellRange[] | null {
    const { sheet, sel } = this.ctl
    const areas = rangesOf(sel)
    return inFormulas && !allSheets && (areas.length > 1 || !isOneCell(sheet, sel.range)) ? areas : null
  }

  private selected(hits: readonly FindHit[], query: Query): readonly FindHit[] {
    const areas = this.areas(query)
    return areas ? hits.filter(({ r, c }) => areas.some(area => inRange(area, r, c))) : hits
  }

  /** Only hits that can be seen are shown. A change to all takes what is hidden along, but for what a filter leaves out. */
  private meant(hits: readonly FindHit[], query: Query, isForAll = false): FindHit[] {
    const { ctl } = this
    const tests = ctl.book.sheets().map(sheet => {
      if (!isForAll) return [sheet.id, sightOf(ctl, sheet)] as const
      const filtered = ctl.filteredOf(sheet)
      return [sheet.id, { r: (r: number) => !filtered.has(r), c: () => true }] as const
    })
    const reached = new Map(tests)
    return this.selected(hits, query).filter(({ sheetId, r, c }) => {
      const sheet = reached.get(sheetId)
      return sheet?.r(r) && sheet.c(c)
    })
  }

  private isAfterCurrent(): (hit: FindHit) => boolean {
    const { current } = this
    if (!current) return () => true
    const order = this.ctl.book.sheets().map(({ id }) => id)
    const from = order.indexOf(current.sheetId)
    return ({ sheetId, r, c }) => (order.indexOf(sheetId) - from || r - current.r || c - current.c) > 0
  }

  private async hitsOf(query: Query, isForAll?: boolean): Promise<FindHit[] | null> {
    const { ctl } = this
    this.stop()
    if (!ctl.editing.commit('none')) return null
    const { book, calc, sheet, version } = ctl
    const inputs = JSON.stringify([query, query.allSheets || sheet.id, version])
    if (this.found?.inputs === inputs) return this.meant(this.found.hits, query, isForAll)
    this.reading = new AbortController()
    const hits = await inSlices(findSteps(book, calc, query.text, { ...query, sheet }), this.reading.signal)
    if (!hits) return null
    this.found = { inputs, hits }
    return this.meant(hits, query, isForAll)
  }
}
