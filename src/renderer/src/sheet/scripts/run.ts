// One run of a script as the host sees it: where it started, what it has printed, and what it has used up.

import { tr } from '../../i18n/words'
import type { Calc } from '../calc'
import type { ProtectAction } from '../model/protection'
import type { CellRange } from '../model/records'
import type { Sheet, Workbook } from '../model/workbook'
import type { ScriptContext } from './contract'
import { FAILURES } from './limits'

const MOST_LINES = 10_000
const MOST_PRINTED = 2_000_000
/** Characters that a run may write into cells: every cell stores its own copy of a text. */
const MOST_WRITTEN = 100_000_000
/** The workbook is asked for room for so many cells at a time, which takes a walk over the document. */
const CELLS_AHEAD = 100_000

export class Run {
  readonly book: Workbook
  readonly calc: Calc
  /** The screen as it was when the run began. */
  readonly start: ReturnType<ScriptContext['selection']> & { sheetId: string }
  /** What the screen is to show afterwards. */
  shown: { sheetId: string; range?: CellRange } | null = null
  #printed = 0
  #written = 0
  #cellsLeft = CELLS_AHEAD

  constructor(
    readonly context: ScriptContext,
    private readonly logs: string[],
    /** Throws once the time is up. Whoever walks over many cells calls it. */
    readonly checkTime: () => void,
  ) {
    this.book = context.book
    this.calc = context.calc
    this.start = { ...context.selection(), sheetId: context.sheetId() }
  }

  print(line: string): void {
    const room = this.logs.length < MOST_LINES ? MOST_PRINTED - this.#printed : 0
    if (room < 0 || this.#printed > MOST_PRINTED) return
    if (room) this.logs.push(line.slice(0, room))
    this.#printed += line.length
    if (room && line.length <= room) return
    this.logs.push(tr('… لم تُعرض بقية المخرجات.'))
    this.#printed = Number.POSITIVE_INFINITY
  }

  /** Asked before cells are written, with the length of all their texts. */
  spend(cells: number, characters = 0): void {
    if (this.#written + characters > MOST_WRITTEN) throw new Error(tr(FAILURES.memory))
    if (cells > this.#cellsLeft) {
      this.book.needRoom(cells + CELLS_AHEAD)
      this.#cellsLeft = CELLS_AHEAD
    } else this.#cellsLeft -= cells
    this.#written += characters
  }

  need(action: ProtectAction | 'structure', sheet?: Sheet): void {
    if (this.context.permits(action, sheet)) return
    throw new Error(tr(action === 'structure' ? 'المصنف محمي' : 'الورقة محمية'))
  }
}
