// An empty line keeps the look chosen for its text: while the caret is elsewhere, and when the line is aligned or indented.
// One that is opened above a line, or left behind a pasted text, looks as that does; so does one that has lost its text, as
// where a typed "- " begins a list.
import { Extension } from '@tiptap/core'
import { Mark, type Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, Selection, type Transaction } from '@tiptap/pm/state'
import { isFromSync, mappingOf } from '../positions'
import { FORMAT_MARKS } from '../schema'
import { LEAVES_LOOK, typedMarksOf } from '../schema/emptyLook'
import type { MarkJson } from '../schema/json'
import { withEmptyLooks } from './emptyLooks'

interface Look {
  marks: readonly Mark[]
  /** Of the line. Another one brings a look of its own. */
  style: string
}

/** By the place where the text of the line will begin. */
type Looks = ReadonlyMap<number, Look>

const key = new PluginKey<Looks>('emptyLines')

const isEmptyLine = (node: PmNode) => node.isTextblock && !node.childCount
const styleOf = ({ type, attrs }: PmNode) => [type.name, attrs.level, attrs.namedStyle].join(' ')

function chosenLook({ selection, storedMarks }: EditorState): Look | null {
  const { parent } = selection.$from
  return storedMarks && isEmptyLine(parent) ? { marks: storedMarks, style: styleOf(parent) } : null
}

const lookWith = (line: PmNode, marks: readonly Mark[] = []): Look => ({
  marks: marks.filter(({ type }) => FORMAT_MARKS.includes(type.name)),
  style: styleOf(line),
})

/** That of the first or last words of a text: places to refer to stand among them without a look. */
function lookOf(line: PmNode, { children }: PmNode, end: 'first' | 'last'): Look {
  const inText = ({ type }: PmNode) => type.name !== 'bookmark'
  return lookWith(line, (end === 'first' ? children.find(inText) : children.findLast(inText))?.marks)
}

/** What would have been typed there. */
const lookIn = (line: PmNode, { storedMarks, selection }: EditorState): Look =>
  lookWith(line, storedMarks ?? selection.$from.marks())

/** The place of a line that this step has made or emptied, and the look of the text that it came from. */
function inherited(tr: Transaction, before: EditorState, after: EditorState): [number, Look] | null {
  const { $from, empty } = after.selection
  const was = before.selection.$from
  const line = $from.parent
  if (!empty || !tr.docChanged || isFromSync(tr) || !line.isTextblock) return null
  if (isEmptyLine(line)) {
    if (after.storedMarks) return null
    const { parent: text, depth } = was
    const isEmptied = text.isTextblock && text.childCount && styleOf(text) === styleOf(line)
    if (isEmptied && mappingOf(tr).map(was.start(depth)) === $from.pos)
      return [$from.pos, lookOf(line, text, 'last')]
    if (!tr.getMeta('paste')) return null
    const end = after.doc.resolve($from.before())
    // Its cells have looks of their own: below a table, the line goes on as the one that was pasted into.
    if (end.nodeBefore?.type.name === 'table')
      return styleOf(text) === styleOf(line) ? [$from.pos, lookIn(line, before)] : null
    const above = Selection.findFrom(end, -1, true)?.$from.parent
    return above && styleOf(above) === styleOf(line) ? [$from.pos, lookOf(line, above, 'last')] : null
  }
  if ($from.parentOffset || was.parentOffset || $from.pos <= was.pos) return null
  const above = after.doc.resolve(was.pos).parent
  return isEmptyLine(above) && was.parent.content.eq(line.content)
    ? [was.pos, lookOf(above, line, 'first')]
    : null
}

/** Those that text would get in an empty line. */
function marksAt(state: EditorState, start: number): MarkJson[] {
  const look = key.getState(state)!.get(start)
  return (
    look?.marks.map(mark => mark.toJSON()) ?? typedMarksOf(state.doc.resolve(start).parent.attrs.emptyLook)
  )
}

export const EmptyLines = Extension.create({
  name: 'emptyLines',
  addProseMirrorPlugins: () => [
    new Plugin<Looks>({
      key,
      state: {
        init: () => new Map(),
        apply(tr, looks, before, state) {
          const chosen = chosenLook(state)
          const own = inherited(tr, before, state)
          if (!chosen && !own && !(tr.docChanged && looks.size)) return looks
          const next = new Map<number, Look>()
          for (const [earlier, look] of looks) {
            const pos = mappingOf(tr).map(earlier, -1)
            const { parent } = tr.doc.resolve(pos)
            const isLeft = tr.getMeta(LEAVES_LOOK) && pos === state.selection.from
            const isRestyled = parent.attrs.emptyLook !== before.doc.resolve(earlier).parent.attrs.emptyLook
            if (isEmptyLine(parent) && styleOf(parent) === look.style && !isLeft && !isRestyled)
              next.set(pos, look)
          }
          if (own?.[1].marks.length) next.set(...own)
          if (chosen) next.set(state.selection.from, chosen)
          return next
        },
      },
      appendTransaction(transactions, before, state) {
        const { selection, storedMarks, schema } = state
        const { parent, depth } = selection.$from
        if (!selection.empty)
          return withEmptyLooks(transactions, before, state, start => marksAt(state, start))
        const { emptyLook } = parent.attrs
        // Its text has the look itself now. A line that is drawn anew would end what an input method composes.
        const isComposing = transactions.some(tr => tr.getMeta('composition') !== undefined)
        if (emptyLook && parent.childCount)
          return isComposing
            ? null
            : state.tr
                .setNodeAttribute(selection.$from.before(depth), 'emptyLook', null)
                .setStoredMarks(storedMarks)
        if (storedMarks) return null
        const look = key.getState(state)!.get(selection.from)
        if (look) return state.tr.setStoredMarks(look.marks)
        return emptyLook
          ? state.tr.setStoredMarks(
              Mark.setFrom(typedMarksOf(emptyLook).map(mark => Mark.fromJSON(schema, mark))),
            )
          : null
      },
    }),
  ],
})
