// What the find bar holds, and what its controls do.

import { trWith } from '../../../i18n'
import type { Controller } from '../../commands'
import { type FindHit, findHits, replaceEverywhere, replaceFirst, searchedIn } from '../../find'
import { withBoxHeights } from '../../stage/boxHeight'

interface FindState {
  replace: boolean
  query: string
  by: string
  at: number // in the list of hits; -1 before the first step
  /** Another one each time the bar is asked for, which then takes the keyboard. */
  request: number
}

class Finder {
  /** Null while the bar is closed. */
  state: FindState | null = null

  constructor(readonly controller: Controller) {}

  get hits(): FindHit[] {
    const { deck, slides } = this.controller
    return findHits(searchedIn(deck, slides), this.state?.query ?? '')
  }

  /** A place past the end of a list that has become shorter goes round to the first hit. */
  placeAmong(hits: readonly FindHit[]): number {
    const at = this.state?.at ?? -1
    return at < hits.length ? at : 0
  }

  /** With a query it goes to the first hit. */
  open(replace: boolean, query?: string): void {
    const { controller } = this
    // An open box stays open: whoever closes the bar at once writes on where the caret was.
    if (!controller.hasCanvas) controller.cmd.setView('normal')
    this.state = { query: '', by: '', ...this.state, replace, at: -1, request: controller.getVersion() }
    this.set(query === undefined ? {} : { query })
    if (query) this.step(1)
  }

  set(patch: Partial<FindState>): void {
    if (this.state) this.state = { ...this.state, ...patch }
    this.controller.redraw()
  }

  close(): void {
    this.state = null
    this.controller.redraw()
    this.controller.focus()
  }

  step(by: 1 | -1): void {
    const { hits } = this
    if (!hits.length) return
    const from = this.placeAmong(hits)
    const at = from < 0 && by < 0 ? hits.length - 1 : (from + by + hits.length) % hits.length
    this.set({ at })
    this.controller.reveal(hits[at].slide, hits[at].el)
  }

  /** Goes on to the next hit where there is something left to replace, and from the end round to the first one. */
  replaceOne(): void {
    const { state, hits, controller } = this
    if (!state || !hits.length) return
    controller.edit(null)
    const { query, by } = state
    const first = Math.max(0, this.placeAmong(hits))
    const round = [...hits.slice(first), ...hits.slice(0, first)]
    const { deck } = controller
    const i = withBoxHeights(deck, () => round.findIndex(hit => replaceFirst(deck, hit, query, by)))
    const hit = round[Math.max(0, i)]
    controller.reveal(hit.slide, hit.el)
    if (i > 0) this.set({ at: hits.indexOf(hit) })
    this.set({ at: this.placeAmong(this.hits) })
  }

  replaceAll(): void {
    const { state, controller } = this
    if (!state?.query) return
    const { query, by } = state
    const { deck } = controller
    controller.edit(null)
    const count = withBoxHeights(deck, () => replaceEverywhere(deck, query, by))
    controller.host.toast(trWith('تم استبدال {0}', count))
    this.set({ at: -1 })
    controller.focus() // where undo takes it back
  }
}

const findSlice = (controller: Controller) => new Finder(controller)

export const finderOf = (controller: Controller) => controller.slice<Finder>(findSlice)
