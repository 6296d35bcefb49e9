// Edit protection: what a document lets people change, and the filter that refuses the rest.
import { type Editor, Extension } from '@tiptap/core'
import type { Mark, Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import {
  AddMarkStep,
  AddNodeMarkStep,
  AttrStep,
  RemoveMarkStep,
  RemoveNodeMarkStep,
  type Step,
} from '@tiptap/pm/transform'
import { among, filledWith, text } from '../../../../common/cleaning'
import { isFromSync } from '../positions'
import { RETURNED, TRACK_SKIP } from '../schema/trackSkip'

const PROTECTION_MODES = ['readOnly', 'comments', 'tracked', 'forms'] as const
export type ProtectionMode = '' | (typeof PROTECTION_MODES)[number]

export interface ProtectionSettings {
  mode: ProtectionMode
  /** Character formatting may not change. */
  formatting: boolean
  /** Base64 of the password's digest, made by the host with `salt`; empty without a password. */
  hash: string
  salt: string
  /** From a file with Word's older kind of hash, which no typed password can be checked against. */
  legacy?: true
}

export const NO_PROTECTION: ProtectionSettings = { mode: '', formatting: false, hash: '', salt: '' }

export function isProtected(settings: ProtectionSettings | null | undefined): boolean {
  return Boolean(settings && (settings.mode || settings.formatting))
}

/** Whether a mode admits no edits outside its exceptions; page setup, bands and design are then closed too. */
export const forbidsEdits = (mode: ProtectionMode): boolean => mode !== '' && mode !== 'tracked'

/** What says anything but no protects. */
export const cleanProtection = filledWith<ProtectionSettings>(
  {
    mode: among('', ...PROTECTION_MODES),
    formatting: Boolean,
    hash: text,
    salt: text,
    legacy: value => (value ? true : undefined),
  },
  NO_PROTECTION,
)

/**
 * Whether a typed password lifts the protection, from the host's two digests of it with the document's `salt`: documents
 * of earlier versions hold the plain one.
 */
export function passwordFits(
  { hash, legacy }: ProtectionSettings,
  typed: { hash: string; plain?: string },
): boolean {
  if (legacy) return false
  return !hash || hash === typed.hash || hash === typed.plain
}

/** The looks that the ban on formatting covers. */
const FORMAT = ['bold', 'italic', 'underline', 'strike', 'textStyle', 'highlight', 'subscript', 'superscript']

type Range = [from: number, to: number]

function markOf(step: Step): string | null {
  const isMark =
    step instanceof AddMarkStep ||
    step instanceof RemoveMarkStep ||
    step instanceof AddNodeMarkStep ||
    step instanceof RemoveNodeMarkStep
  if (isMark) return step.mark.type.name
  return step instanceof AttrStep && step.attr === 'comments' ? 'comment' : null // those on contents
}

/** What a step touches in the document before it; nothing for a step that only sets an attribute. */
export function stepRange(step: Step): Range[] {
  const ranges: Range[] = []
  step.getMap().forEach((from, to) => {
    ranges.push([from, to])
  })
  if (step instanceof AddMarkStep || step instanceof RemoveMarkStep) ranges.push([step.from, step.to])
  return ranges
}

/** Why commands are off that would change a protected document. */
export const PROTECTED = 'المستند محمي. أوقف الحماية من «تقييد التحرير» أولًا.'

const isException = (node: PmNode | null | undefined) =>
  Boolean(node?.marks.some(mark => mark.type.name === 'editException'))

/** Whether a range lies in text that stays editable; a point does at either edge of such text too. */
export function inException(doc: PmNode, from: number, to: number): boolean {
  let texts = 0
  let inside = true
  doc.nodesBetween(from, to, node => {
    if (from === to || !node.isInline) return from < to
    texts++
    inside &&= isException(node)
    return false
  })
  if (texts) return inside
  // Brackets of blocks, a rule or a break belong to the text that they touch.
  const before = doc.resolve(from).nodeBefore
  const after = doc.resolve(to).nodeAfter
  if (from === to) return isException(before) || isException(after)
  const touching = [before, after].filter(node => node?.isInline)
  return touching.length > 0 && touching.every(isException)
}

const SPACES = ['spaceBefore', 'spaceAfter']

/**
 * What the editor adds to an edit that has passed by itself: tracking marks new text and a new paragraph's end, and the
 * second line in a cell gives both their space.
 */
function isOwnRecord(step: Step, doc: PmNode, { steps }: Transaction): boolean {
  if (step instanceof AddMarkStep) return step.mark.type.name === 'insertion'
  const isSpace = step instanceof AttrStep && SPACES.includes(step.attr) && stepRange(steps[0]).length > 0
  if (!(step instanceof AttrStep) || !(isSpace || step.attr === 'trackBlock')) return false
  const block = doc.nodeAt(step.pos)
  return Boolean(block?.isTextblock && (!block.childCount || isException(block.lastChild)))
}

type Restriction = Pick<ProtectionSettings, 'mode' | 'formatting'>

/**
 * Where an edit inside exceptions has left the cursor with no such text beside it: in the empty line after Enter, or
 * where all of the text was deleted. One may write on there.
 */
const OPENINGS = new PluginKey<number[]>('editOpenings')

/** Who fills in a field may have the cursor anywhere, also right beside it. */
function isWhereEdited({ steps, mapping, docs, doc }: Transaction, pos: number): boolean {
  return steps.some((step, i) => {
    if (answersField(step, docs[i], docs[i + 1] ?? doc)) return false
    const later = mapping.slice(i + 1)
    let isThere = false
    step.getMap().forEach((_from, _to, start, end) => {
      isThere ||= later.map(start, -1) <= pos && pos <= later.map(end)
    })
    return isThere
  })
}

function openingsAfter(tr: Transaction, before: number[], { mode }: Restriction): number[] {
  if (!tr.docChanged) return before
  const openings = new Set(before.flatMap(pos => [tr.mapping.map(pos, -1), tr.mapping.map(pos)]))
  const { empty, from } = tr.selection
  if (!isFromSync(tr) && forbidsEdits(mode) && empty && isWhereEdited(tr, from)) openings.add(from)
  return [...openings].filter(pos => !inException(tr.doc, pos, pos))
}

/** Whether nothing but the ends of such lines lies in a range. */
function inOpenings(doc: PmNode, from: number, to: number, openings: readonly number[]): boolean {
  if (!openings.length || doc.textBetween(from, to, '', '▪')) return false
  const points: number[] = []
  doc.nodesBetween(from, to, (node, pos) => {
    if (node.isTextblock) points.push(Math.min(Math.max(from, pos + 1), pos + 1 + node.content.size))
    return !node.isTextblock
  })
  return points.length > 0 && points.every(pos => openings.includes(pos) || inException(doc, pos, pos))
}

/** Stands in an exception whose text was deleted, so that a form keeps its field, also in files. */
const BLANK = '\u2003'

/** Text alone can be an exception: the empty lines of a selection become one by a blank, which goes with it. */
function exceptEmptyLines(tr: Transaction, isOpen: boolean): true {
  const { selection, doc } = tr
  const { schema } = doc.type
  const blank = schema.text(BLANK, [schema.marks.editException.create()])
  const lines = new Set<number>()
  for (const { $from, $to } of selection.ranges)
    doc.nodesBetween($from.pos, $to.pos, (node, pos) => {
      const isLine = isOpen ? !node.childCount : node.childCount === 1 && node.firstChild!.eq(blank)
      if (node.isTextblock && isLine) lines.add(pos + 1)
      return !node.isTextblock
    })
  for (const pos of [...lines].sort((a, b) => b - a)) isOpen ? tr.insert(pos, blank) : tr.delete(pos, pos + 1)
  return true
}

/** Leaves what is selected open to everyone, or closes it again. */
export const setException = (editor: Editor, isOpen: boolean): boolean =>
  editor
    .chain()
    .focus()
    .command(({ tr }) => exceptEmptyLines(tr, isOpen))
    [isOpen ? 'setMark' : 'unsetMark']('editException')
    .run()

/** The range of the exempt text around a point of a line. */
function exceptionAt(doc: PmNode, pos: number): Range {
  const $pos = doc.resolve(pos)
  const line = $pos.parent.children
  let first = $pos.index()
  let end = $pos.indexAfter()
  while (isException(line[first - 1])) first--
  while (isException(line[end])) end++
  return [$pos.posAtIndex(first), $pos.posAtIndex(end)]
}

/** Whether the paragraph before or after this empty one is open to everyone too, so that it may go. */
function adjoinsException(doc: PmNode, pos: number): boolean {
  const { parent, depth } = doc.resolve(pos)
  if (parent.childCount || !depth) return false
  const $start = doc.resolve(pos - 1)
  return isException($start.nodeBefore?.lastChild) || isException(doc.resolve(pos + 1).nodeAfter?.firstChild)
}

/** Puts a blank where an edit has emptied an exception, and takes it away once something is written there. */
function keepField(before: EditorState, { doc, selection, schema, tr }: EditorState): Transaction {
  const { from, $from } = selection
  const [start, end] = exceptionAt(before.doc, before.selection.from)
  const wasBlank = before.doc.textBetween(start, end, '', '▪') === BLANK
  if (!inException(doc, from, from)) {
    const isEmptied = start < end && doc.content.size < before.doc.content.size
    if (!isEmptied || (wasBlank && adjoinsException(doc, from))) return tr
    return tr.insert(from, schema.text(BLANK, schema.marks.editException.create().addToSet($from.marks())))
  }
  const [first, last] = exceptionAt(doc, from)
  const blank =
    wasBlank && last > first + 1 && [first, last - 1].find(at => doc.textBetween(at, at + 1) === BLANK)
  return typeof blank === 'number' ? tr.delete(blank, blank + 1) : tr
}

/** Whether it switches a look on or off for what is typed next. */
function changesNextLook(
  { storedMarks, storedMarksSet, docChanged }: Transaction,
  state: EditorState,
): boolean {
  if (!storedMarksSet || docChanged) return false
  const looks = (marks: readonly Mark[]) =>
    marks
      .filter(({ type }) => FORMAT.includes(type.name))
      .map(mark => JSON.stringify(mark))
      .sort()
      .join()
  const here = state.selection.$from.marks()
  return looks(storedMarks ?? here) !== looks(state.storedMarks ?? here)
}

const isField = (node: PmNode | null) => node?.type.name === 'contentControl'

/** Whether it only puts another answer into a field. */
function answersField(step: Step, doc: PmNode, next: PmNode): boolean {
  const ranges = stepRange(step)
  const isAnswer = ([from, to]: Range) =>
    to === from + 1 && isField(doc.nodeAt(from)) && isField(next.nodeAt(from))
  return ranges.length > 0 && ranges.every(isAnswer)
}

function stepAllowed(
  step: Step,
  doc: PmNode,
  next: PmNode,
  tr: Transaction,
  { mode, formatting }: Restriction,
  openings: readonly number[],
): boolean {
  const mark = markOf(step)
  if (mark === 'comment' && mode !== 'readOnly' && mode !== 'forms') return true
  if (mode === 'forms' && answersField(step, doc, next)) return true
  if (mark && formatting && FORMAT.includes(mark)) return false
  if (forbidsEdits(mode)) {
    if (isOwnRecord(step, doc, tr)) return true
    const ranges = stepRange(step)
    const isOpen = ([from, to]: Range) => inException(doc, from, to) || inOpenings(doc, from, to, openings)
    return ranges.length > 0 && ranges.every(isOpen)
  }
  const skip = tr.getMeta(TRACK_SKIP)
  return mode !== 'tracked' || !skip || skip === RETURNED
}

/** Whether every step of a transaction passes a restriction. */
export function allowed(
  tr: Transaction,
  restriction: Restriction,
  openings: readonly number[] = [],
): boolean {
  let open = [...openings]
  return tr.steps.every((step, i) => {
    const [doc, next] = [tr.docs[i], tr.docs[i + 1] ?? tr.doc]
    if (!stepAllowed(step, doc, next, tr, restriction, open)) return false
    open = open.map(pos => step.getMap().map(pos))
    // Words are typed over others in two steps: the first may leave an empty line.
    if (!answersField(step, doc, next))
      step.getMap().forEach((_from, _to, start) => {
        open.push(start)
      })
    return true
  })
}

/** Whether it changes a part that its author has locked. The fields in it are there to be filled in. */
function changesLocked(tr: Transaction): boolean {
  return tr.steps.some((step, i) => {
    if (markOf(step) === 'comment') return false
    const doc = tr.docs[i]
    if (answersField(step, doc, tr.docs[i + 1] ?? tr.doc)) return false
    const ranges: Range[] = step instanceof AttrStep ? [[step.pos, step.pos + 1]] : stepRange(step)
    return ranges.some(([from, to]) => {
      let isLocked = false
      doc.nodesBetween(from, to, (node, pos) => {
        const isWhole = from <= pos && to >= pos + node.nodeSize
        const touches = from < pos + node.nodeSize && to > pos
        isLocked ||=
          touches && (node.attrs.locked === 'whole' || (node.attrs.locked === 'content' && !isWhole))
        return !isLocked
      })
      return isLocked
    })
  })
}

/** Null for a change that may be made; else whether only a part of the document is closed to it. */
function refusal(tr: Transaction, state: EditorState, storage: Restriction): { isPart: boolean } | null {
  const isPart = tr.docChanged && changesLocked(tr)
  const isOpen = !storage.mode && !storage.formatting
  const passes = tr.docChanged
    ? isOpen || allowed(tr, storage, OPENINGS.getState(state))
    : !storage.formatting || !changesNextLook(tr, state)
  return passes && !isPart ? null : { isPart }
}

/** For commands that can leave out what is closed. */
export const mayDispatch = ({ state, storage }: Editor, tr: Transaction): boolean =>
  !storage.editProtection || !refusal(tr, state, storage.editProtection)

export interface EditProtectionStorage extends Restriction {
  /** Called once for each refused change; `isPart` says that only a part of the document is closed. */
  onBlocked: (isPart: boolean) => void
}

declare module '@tiptap/core' {
  interface Storage {
    editProtection: EditProtectionStorage
  }
}

export const EditProtection = Extension.create<object, EditProtectionStorage>({
  name: 'editProtection',
  addStorage: () => ({ mode: '', formatting: false, onBlocked: () => undefined }),
  addProseMirrorPlugins() {
    const { editor, storage } = this
    return [
      new Plugin({
        key: OPENINGS,
        state: {
          init: (): number[] => [],
          apply: (tr, openings) => openingsAfter(tr, openings, storage),
        },
        appendTransaction(transactions, before, state) {
          const { from, empty } = state.selection
          const isOpen = inException(state.doc, from, from) || OPENINGS.getState(state)!.includes(from)
          if (!empty || !forbidsEdits(storage.mode) || !isOpen) return null
          const isEdit = transactions.some(tr => tr.docChanged && !isFromSync(tr))
          const tr = isEdit ? keepField(before, state) : state.tr
          // What is written here belongs to the exception.
          const marks = state.storedMarks ?? tr.selection.$from.marks()
          const exception = state.schema.marks.editException.create()
          if (!exception.isInSet(marks)) tr.setStoredMarks(exception.addToSet(marks))
          return tr.docChanged || tr.storedMarksSet ? tr : null
        },
        filterTransaction(tr, state) {
          // What the editor adds to a change that has passed is asked about on the state after it.
          if (state !== editor.state || isFromSync(tr)) return true
          const refused = refusal(tr, state, storage)
          if (refused) storage.onBlocked(refused.isPart)
          return !refused
        },
      }),
    ]
  },
})
