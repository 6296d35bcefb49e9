// Lines that were moved while changes are tracked: the old ones stay struck out, whatever others make of them who have not heard of it.
// Their devices write such letters anew when they part or join these lines, and bring them back by an undo.

import type { Mark } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { readBlockRevision } from '../../schema/revisions'
import { Decisions } from '../../undo/decisions'
import { struckTest } from '../../undo/halves'
import type { Arrival } from './arrival'
import { send } from './givingLooks'
import type { Standing } from './runs'
import { type Halves, halvesIn } from './strayInMoved'

/** Whether others have written letters of old lines anew. */
export function remakesOldLines({ change, lineage }: Arrival): boolean {
  const isStruck = lineage.arrived.length ? struckTest(change.doc) : () => false
  const isOld = (letter: Y.ID) => {
    for (let id: Y.ID | undefined = letter; id; id = lineage.sourceOf(id)) if (isStruck(id)) return true
    return false
  }
  return lineage.arrived.some(
    ({ from, length }) => isOld(from) || isOld(Y.createID(from.client, from.clock + length - 1)),
  )
}

/** A line with those of its letters that were moved, or came so. */
interface Line {
  start: Standing
  letters: Standing[]
}

/** The lines that stand, and by their letters and starts where the other half of each is. */
class OldLines {
  readonly lines: Line[] = []
  readonly copies = new Map<Standing, Standing>()
  readonly #lineOf = new Map<Standing, Line>()

  constructor(readonly halves: Halves) {
    for (const row of halves.rows) {
      const copy = halves.copyOf(row)
      if (copy) this.copies.set(row, copy)
    }
    const made = new Set(this.copies.values())
    for (const row of halves.rows) {
      if (row.char === undefined) this.lines.push({ start: row, letters: [] })
      const line = this.lines.at(-1)!
      this.#lineOf.set(row, line)
      if (row.char !== undefined && (this.copies.has(row) || made.has(row))) line.letters.push(row)
    }
  }

  /** The new line where the last letter of an old one is, and whether it is the last one there as well. */
  newLineOf({ start, letters }: Line): { line: Line; isEnd: boolean } | null {
    const copy = this.copies.get(letters.at(-1) ?? start)
    const line = copy && this.#lineOf.get(copy)
    return line ? { line, isEnd: (line.letters.at(-1) ?? line.start) === copy } : null
  }

  /** Whether others have parted a line that was moved as one. */
  isParted(line: Line, next: Line | undefined): boolean {
    if (!next?.letters.length) return false
    const [copy, other] = [line, next].map(({ start }) => this.halves.firstCopyOf(start))
    return !other || (!!copy && Y.compareIDs(copy, other))
  }
}

/**
 * As far as their letters stand as inserted in the new lines. Of a line that others have parted, only the last part has the end that was
 * struck. This follows from the document alone, and is the same on every device.
 */
export function strikeOldLines(
  binding: ProsemirrorBinding,
  view: EditorView,
  isUndo: boolean,
  halves = halvesIn(binding),
): void {
  if (!halves) return
  const { tr, schema } = view.state
  const old = new OldLines(halves)
  const markOf = ({ pos }: Standing, name: string) =>
    tr.doc.nodeAt(pos)!.marks.find(({ type }) => type.name === name)
  const bare = [...old.copies].flatMap(([letter, copy]): [Standing, Mark][] => {
    const insertion = letter.char === undefined ? undefined : markOf(copy, 'insertion')
    return insertion && !markOf(letter, 'deletion') ? [[letter, insertion]] : []
  })
  let decisions: Decisions | undefined
  const isDecided = ({ id }: Standing) =>
    (decisions ??= new Decisions(binding.doc, old.halves.lineage)).names(id)
  for (const [letter, { attrs }] of bare)
    if (!isDecided(letter)) tr.addMark(letter.pos, letter.pos + 1, schema.marks.deletion.create(attrs))
  const endOf = ({ start }: Line) => readBlockRevision(tr.doc.nodeAt(start.pos)!.attrs.trackBlock)
  for (const [i, line] of old.lines.entries()) {
    const now = old.newLineOf(line)
    if (!now) continue
    const [end, inserted] = [endOf(line), endOf(now.line)]
    const isOpen = halves.firstCopyOf(line.start) === null
    if (now.isEnd && !end && !isOpen && inserted?.kind === 'ins' && !isDecided(line.start))
      tr.setNodeAttribute(line.start.pos, 'trackBlock', JSON.stringify({ ...inserted, kind: 'del' }))
    if (!now.isEnd && end?.kind === 'del' && old.isParted(line, old.lines[i + 1]))
      tr.setNodeAttribute(line.start.pos, 'trackBlock', null)
  }
  if (tr.docChanged) send(view, tr, isUndo)
}
