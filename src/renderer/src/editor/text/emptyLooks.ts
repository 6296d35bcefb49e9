// The look that marked words get is that of the empty lines among them, too: for what is typed there later, and for how high
// they are.
import type { Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, Selection, type Transaction } from '@tiptap/pm/state'
import { AddMarkStep, RemoveMarkStep, StepMap } from '@tiptap/pm/transform'
import { isFromSync } from '../positions'
import { FORMAT_MARKS } from '../schema'
import { emptyLookText } from '../schema/emptyLook'
import type { MarkJson } from '../schema/json'

/** Marks by their names, and what a `textStyle` holds by the names of its attributes. */
type Parts = Map<string, unknown>

const partsOf = (marks: readonly MarkJson[]): Parts =>
  new Map(
    marks
      .filter(({ type }) => FORMAT_MARKS.includes(type))
      .flatMap(({ type, attrs = {} }): [string, unknown][] =>
        type === 'textStyle' ? Object.entries(attrs).filter(([, value]) => value) : [[type, attrs]],
      ),
  )

function marksOf(parts: Parts): MarkJson[] {
  const isMark = ([name]: [string, unknown]) => FORMAT_MARKS.includes(name)
  const style = Object.fromEntries([...parts].filter(part => !isMark(part)))
  const marks = [...parts].filter(isMark).map(([type, attrs]) => ({ type, attrs }) as MarkJson)
  return Object.keys(style).length ? [...marks, { type: 'textStyle', attrs: style }] : marks
}

const runAt = (doc: PmNode, pos: number) => partsOf(doc.nodeAt(pos)?.marks.map(mark => mark.toJSON()) ?? [])

/** What all words got that have another look now, undefined for what they lost. What differs among them is no choice. */
function changesIn(steps: Transaction['steps'], before: PmNode, now: PmNode): Parts {
  const changes: Parts = new Map()
  const unlike = new Set<string>()
  const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
  for (const step of steps) {
    if (!(step instanceof AddMarkStep || step instanceof RemoveMarkStep)) continue
    const [old, next] = [runAt(before, step.from), runAt(now, step.from)]
    for (const name of new Set([...old.keys(), ...next.keys()])) {
      const value = next.get(name)
      if (isSame(old.get(name), value)) continue
      if (changes.has(name) && !isSame(changes.get(name), value)) unlike.add(name)
      changes.set(name, value)
    }
  }
  for (const name of unlike) changes.delete(name)
  return changes
}

/** The empty lines in the selection, by the places where their text will begin. */
function emptyLinesIn({ doc, selection }: EditorState): number[] {
  const end = Selection.atEnd(doc).to
  const lines: number[] = []
  for (const { $from, $to } of selection.ranges)
    doc.nodesBetween($from.pos, $to.pos, (node, pos) => {
      const start = pos + 1
      const isWithin = start >= $from.pos && (start < $to.pos || start === end)
      if (isWithin && node.isTextblock && !node.childCount && 'emptyLook' in node.attrs) lines.push(start)
      return !node.isTextblock
    })
  return lines
}

/** `marksAt`: those that text would get in an empty line so far. */
export function withEmptyLooks(
  transactions: readonly Transaction[],
  before: EditorState,
  state: EditorState,
  marksAt: (start: number) => readonly MarkJson[],
): Transaction | null {
  const steps = transactions.flatMap(tr => tr.steps)
  const isOnlyLook = steps.length > 0 && steps.every(step => step.getMap() === StepMap.empty)
  if (!isOnlyLook || transactions.some(isFromSync)) return null
  const lines = emptyLinesIn(state)
  const changes = lines.length ? changesIn(steps, before.doc, state.doc) : null
  if (!changes?.size) return null
  const { tr } = state
  for (const start of lines) {
    const parts = partsOf(marksAt(start))
    for (const [name, value] of changes) value === undefined ? parts.delete(name) : parts.set(name, value)
    tr.setNodeAttribute(start - 1, 'emptyLook', emptyLookText(marksOf(parts)))
  }
  return tr.setStoredMarks(state.storedMarks)
}
