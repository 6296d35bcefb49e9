// Gives letters and lines of the editor their looks. Letters are known by their names: they may have moved meanwhile.
import { type Attrs, type Mark, Mark as PmMark, type Node as PmNode, type Schema } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { type ProsemirrorBinding, ySyncPluginKey } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { sameValue, withChanges } from '../../../../../common/bothChanges'
import { keyOf } from '../../undo/copies'
import type { Look } from '../../undo/looks'
import { blockOf } from './letters'
import { readRuns } from './runs'
import { writtenHere } from './typed'

/** What a mark becomes by a change; null for none. Sizes, colours and fonts are fields of one mark. */
function joinedMark(schema: Schema, { mark, was, is }: Look, now: Attrs | null): Attrs | null {
  if (mark !== 'textStyle') return sameValue(was, now) ? is : now
  const none = schema.marks[mark].create().attrs
  const joined = withChanges(was ?? none, is ?? none, now ?? none) as Attrs
  return sameValue(joined, none) ? null : joined
}

/** The marks of a letter with one more change. */
export function changed(schema: Schema, look: Look, marks: readonly Mark[]): readonly Mark[] {
  const type = schema.marks[look.mark ?? '']
  if (!type) return marks
  const isNoted = ({ attrs }: Mark) => sameValue(attrs, look.is ?? look.was)
  const own = marks.filter(mark => mark.type === type)
  const old = type.excludes(type) ? own[0] : own.find(isNoted)
  const joined = joinedMark(schema, look, old?.attrs ?? null)
  const rest = old ? old.removeFromSet(marks) : marks
  return joined ? type.create(joined).addToSet(rest) : rest
}

/** By the names of letters. */
export type Wanted = ReadonlyMap<string, (marks: readonly Mark[]) => readonly Mark[]>

function setMarks(tr: Transaction, from: number, to: number, old: readonly Mark[], marks: readonly Mark[]) {
  for (const mark of old) if (!mark.isInSet(marks)) tr.removeMark(from, to, mark)
  for (const mark of marks) if (!mark.isInSet(old)) tr.addMark(from, to, mark)
}

/** Of letters and lines, by their names. */
export function placesOf(
  names: readonly string[],
  binding: ProsemirrorBinding,
  doc: PmNode,
): Map<string, number> {
  const { store } = binding.doc
  const wanted = new Set(names)
  const blockAt = (name: string) => {
    const [client, clock] = name.split('.').map(Number)
    const item: Y.Item | Y.GC = Y.getItem(store, Y.createID(client, clock))
    return item instanceof Y.Item && !item.deleted ? blockOf(item, binding.type) : null
  }
  const blocks = new Set(names.map(blockAt))
  const places = new Map<string, number>()
  readRuns(
    binding,
    doc,
    block => blocks.has(block),
    ({ id, length }, pos) => {
      for (let i = 0; i < length; i++) {
        const key = keyOf(Y.createID(id.client, id.clock + i))
        if (wanted.has(key)) places.set(key, pos + i)
      }
    },
  )
  return places
}

export const placesAmong = (places: ReadonlyMap<string, number>, names: readonly string[]) =>
  new Map(names.flatMap(name => (places.has(name) ? [[name, places.get(name)!] as const] : [])))

export function giveMarks(tr: Transaction, wanted: Wanted, places: ReadonlyMap<string, number>): void {
  const runs: { from: number; to: number; old: readonly Mark[]; marks: readonly Mark[] }[] = []
  for (const [key, pos] of [...places].sort(([, a], [, b]) => a - b)) {
    const letter = tr.doc.nodeAt(pos)
    const marks = letter?.isText && wanted.get(key)?.(letter.marks)
    if (!letter || !marks || PmMark.sameSet(marks, letter.marks)) continue
    const run = runs.at(-1)
    if (run?.to === pos && PmMark.sameSet(run.old, letter.marks) && PmMark.sameSet(run.marks, marks)) run.to++
    else runs.push({ from: pos, to: pos + 1, old: letter.marks, marks })
  }
  for (const { from, to, old, marks } of runs) setMarks(tr, from, to, old, marks)
}

export function giveLineLooks(tr: Transaction, { was, is }: Look, places: Iterable<number>): void {
  const lines = new Map([...places].map(pos => [tr.doc.resolve(pos).before(), pos]))
  for (const [pos, last] of lines) {
    const { attrs, nodeSize } = tr.doc.nodeAt(pos)!
    for (const [name, value] of Object.entries(is ?? {})) {
      const isStyle = name === 'namedStyle' && 'level' in attrs // a heading has one of its own
      const isOver = name === 'trackBlock' && last + 2 < pos + nodeSize // the line goes on behind its tracked end
      if (!(name in attrs) || isStyle || isOver || sameValue(attrs[name], value)) continue
      if (sameValue(attrs[name], was?.[name])) tr.setNodeAttribute(pos, name, value)
    }
  }
}

const asFromElsewhere = (tr: Transaction, isUndo: boolean): Transaction =>
  writtenHere(tr).setMeta(ySyncPluginKey, { isChangeOrigin: true }).setMeta('addToHistory', isUndo)

export const send = (view: EditorView, tr: Transaction, isUndo: boolean) =>
  view.dispatch(asFromElsewhere(tr, isUndo))

/** Whether the text would be another one then: the editor may put back at once what an edit takes, such as an empty last line. */
export const changesText = ({ state }: EditorView, tr: Transaction, isUndo: boolean): boolean =>
  !state.applyTransaction(asFromElsewhere(tr, isUndo)).state.doc.eq(state.doc)
