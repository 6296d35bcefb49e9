// A search through the workbook: its hits, the one that is shown, and replacing in them.

import { tr } from '../../../i18n'
import type { SheetController } from '../../commands'
import { type FindHit, type FindOptions, findSteps, replaceIn } from '../../model/find'
import { inSlices } from '../../model/slices'

export interface Query extends Omit<FindOptions, 'sheet'> {
  text: string
}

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
    if (!hits.length) return tr('لم يُعثر على شيء.')
    const place = Math.max(0, hits.findIndex(this.isAfterCurrent()))
    const hit = hits[place]
    this.current = hit
    this.ctl.goTo(hit.sheetId, hit.r, hit.c)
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
    if (hit) this.ctl.apply('cells', () => this.replaceIn([hit], query, replacement))
    return this.findNext(query)
  }

  async replaceAll(query: Query, replacement: string): Promise<string | null> {
    const hits = await this.hitsOf(query)
    if (!hits) return null
    const { book } = this.ctl
    const count = await this.ctl.applyLarge('cells', hits.length, () => {
      book.needRoom(hits.length)
      return this.replaceIn(hits, query, replacement)
    })
    return count === undefined ? null : tr(`تم استبدال ${count}.`)
  }

  private replaceIn(hits: readonly FindHit[], { text, matchCase }: Query, replacement: string): number {
    return replaceIn(this.ctl.book, hits, text, replacement, matchCase)
  }

  private isAfterCurrent(): (hit: FindHit) => boolean {
    const { current } = this
    if (!current) return () => true
    const order = this.ctl.book.sheets().map(({ id }) => id)
    const from = order.indexOf(current.sheetId)
    return ({ sheetId, r, c }) => (order.indexOf(sheetId) - from || r - current.r || c - current.c) > 0
  }

  private async hitsOf(query: Query): Promise<FindHit[] | null> {
    const { ctl } = this
    this.stop()
    if (!ctl.editing.commit('none')) return null
    const { book, calc, sheet, version } = ctl
    const inputs = JSON.stringify([query, query.allSheets || sheet.id, version])
    if (this.found?.inputs === inputs) return this.found.hits
    this.reading = new AbortController()
    const hits = await inSlices(findSteps(book, calc, query.text, { ...query, sheet }), this.reading.signal)
    if (hits) this.found = { inputs, hits }
    return hits
  }
}
