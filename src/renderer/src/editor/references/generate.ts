// Generated tables in an editor: made, found and made anew in place; and the way from note to note.
import type { Editor } from '@tiptap/core'
import { Fragment, type Mark, type Node as PmNode } from '@tiptap/pm/model'
import { Plugin, TextSelection, type Transaction } from '@tiptap/pm/state'
import { Transform } from '@tiptap/pm/transform'
import { sameEnds } from '../../../../common/matches'
import { isFromSync } from '../positions'
import { documentAround, documentAt } from '../positions/documents'
import { placesOf } from '../positions/objectPositions'
import { isDeleted, isRevisedWhole, type NodeJson, REVISION_MARKS, readBlockRevision } from '../schema'
import { contentsSide, ownSide, textOf as textOfNode } from '../schema/sides'
import { TRACK_SKIP } from '../schema/trackSkip'
import { asOneStep } from '../undo/steps'
import { citationStyleOf, layoutOf, printedPageAt, sourceKeeper, sourcesOf } from './context'
import { citedTags } from './model/cited'
import { differInNumbers, madeOf } from './model/following'
import { numberFields } from './model/sequences'
import type { CitationSource } from './model/sources'
import { tableRows } from './model/tableRows'
import { type GeneratedTableSpec, newTableId, type TableKind, tableSpecOf } from './model/tables'
import { ARABIC } from './model/texts'
import { writeSource } from './sourceStore'

/** What a table at a place is made from. Sources have one number in the whole text, so those of all documents there are listed. */
function inputOf(editor: Editor, text: PmNode, { kind }: GeneratedTableSpec, at: number) {
  const { doc, from } = kind === 'bibliography' ? { doc: text, from: 0 } : documentAround(text, at)
  return {
    doc,
    pageOf: (pos: number) => printedPageAt(editor, from + pos),
    style: citationStyleOf(editor),
    sources: sourcesOf(editor),
    cited: citedTags(text),
  }
}

/** The blocks of a table in document JSON, for a place in the text. */
export function rowsFor(
  editor: Editor,
  spec: GeneratedTableSpec,
  at = editor.state.selection.from,
  doc = editor.state.doc,
): NodeJson[] {
  const input = inputOf(editor, doc, spec, at)
  const gen = JSON.stringify({ ...spec, made: madeOf(input, spec) })
  return withPagesAtOneSide(tableRows(input, spec)).map(row => ({ ...row, attrs: { ...row.attrs, gen } }))
}

/** As in the contents: rows in another language run like the others, which have their pages at one side. */
function withPagesAtOneSide(rows: readonly NodeJson[]): NodeJson[] {
  const lines = new Map(
    rows.flatMap(row => (row.content?.[1]?.type === 'leaderTab' ? [[row, textOfNode(row)]] : [])),
  )
  const side = contentsSide([...lines.values()].map(text => ({ text })))
  return rows.map(row =>
    lines.has(row) && (ownSide(null, lines.get(row)!) ?? side) !== side
      ? { ...row, attrs: { ...row.attrs, dir: side } }
      : row,
  )
}

/** Rows of one table that follow each other. */
interface Stretch {
  spec: GeneratedTableSpec
  from: number
  to: number
  first: PmNode
  /** Somebody wrote in it: only its pages are brought up to date. */
  keepsWords?: boolean
}

/**
 * Makes every table of these kinds anew; the answer is how many there are, or 0 when protection refuses it. What follows from
 * the text is no change of anybody's, and only tracked where all must be.
 */
export function updateTables(editor: Editor, kinds: readonly TableKind[]): number {
  if (editor.isDestroyed) return 0
  const { doc, tr } = editor.state
  const wanted = stretchesOf(doc).filter(({ spec }) => spec.kind !== 'manualToc' && kinds.includes(spec.kind))
  const isTracked = editor.storage.editProtection?.mode === 'tracked'
  return remake(editor, wanted, isTracked ? tr : tr.setMeta(TRACK_SKIP, true), isTracked)
}

/** Whether there are tables that can tell when they are out of date. */
export const hasFollowing = (editor: Editor): boolean =>
  editor.state.doc.children.some(block => specOf(block)?.made)

/**
 * Makes those anew that would say something else by now, and answers how many. What someone wrote into the others stays,
 * but for their pages. It is nobody's step: neither undone nor tracked.
 */
export function followTables(editor: Editor): number {
  const { doc, tr } = editor.state
  const stale = (stretch: Stretch): Stretch[] => {
    const { spec, from, to } = stretch
    if (!spec.made || spec.kind === 'manualToc') return []
    if (madeOf(inputOf(editor, doc, spec, from), spec) !== spec.made) return [stretch]
    const now = Fragment.fromJSON(doc.type.schema, rowsFor(editor, spec, from))
    const shown = doc.slice(from, to).content
    if (differInNumbers(textOf(shown), textOf(now))) return [stretch]
    const hasOtherPages = withPagesOf(shown.content, now.content).some((row, i) => row !== shown.child(i))
    return hasOtherPages ? [{ ...stretch, keepsWords: true }] : []
  }
  const count = remake(
    editor,
    stretchesOf(doc).flatMap(stale),
    tr.setMeta(TRACK_SKIP, true).setMeta('addToHistory', false),
  )
  return editor.state.doc === doc ? 0 : count // corrected rows may have stayed as they were
}

const textOf = (rows: Fragment): string => rows.textBetween(0, rows.size, '\n')

/** Tables whose rows are all of one kind keep the look that somebody gave them, or that they came with. */
const OF_ONE_LOOK: readonly TableKind[] = ['figures', 'bibliography']

const startsArabic = (text: string) => ARABIC.test(/\p{L}/u.exec(text)?.[0] ?? '')

/** A row is set like the one that said the same before, else like the first that runs its way. */
function likeFormer(row: PmNode, former: readonly PmNode[], { kind }: GeneratedTableSpec): PmNode {
  const ofKind = former.filter(({ type }) => type === row.type)
  if (!OF_ONE_LOOK.includes(kind) || !ofKind.length) return row
  const like =
    ofKind.find(({ textContent }) => textContent === row.textContent) ??
    ofKind.find(({ textContent }) => startsArabic(textContent) === startsArabic(row.textContent))
  const { attrs, firstChild } = like ?? ofKind[0]
  const look = firstChild?.marks.find(({ type }) => type.name === 'textStyle')
  const { dir } = row.attrs
  const side = dir !== 'auto' && { dir }
  const content = row.children.map(node =>
    look && node.isText ? node.mark(look.addToSet(node.marks)) : node,
  )
  return row.type.create(
    {
      ...attrs,
      ...(!like && { dir: 'auto', textAlign: null }),
      ...side,
      gen: row.attrs.gen,
      trackBlock: null,
    },
    content,
  )
}

/** Of those that follow the text, what says by now something else than it. Page numbers are no part of that. */
const staleTables = (editor: Editor, doc: PmNode, kinds: readonly TableKind[]): Stretch[] =>
  stretchesOf(doc).filter(
    ({ spec, from }) =>
      spec.made && kinds.includes(spec.kind) && madeOf(inputOf(editor, doc, spec, from), spec) !== spec.made,
  )

/** In the index, of a name in the document's words; a year may stand before them. */
const AFTER_COMMA = /([,،]\s*)(?:\p{Nd}+|passim)(?:[,،]\s*(?:\p{Nd}+|passim))*$/u

/** Where the pages of a row begin, and where its words end; null without pages. */
function pagesOf(row: PmNode): { words: number; from: number } | null {
  const tab = row.children.findIndex(({ type }) => type.name === 'leaderTab')
  if (tab >= 0) {
    const words = row.children.slice(0, tab).reduce((size, { nodeSize }) => size + nodeSize, 0)
    return { words, from: words + 1 }
  }
  const found = specOf(row)?.kind === 'index' && AFTER_COMMA.exec(textIn(row))
  return found ? { words: found.index, from: found.index + found[1].length } : null
}

/** One sign for each place in a row. */
const textIn = (row: PmNode, from = 0, to = row.content.size): string =>
  row.textBetween(from, to, '', '\ufffc')

const isComment = ({ type }: Mark) => type.name === 'comment'
const isRevision = ({ type }: Mark) => (REVISION_MARKS as readonly string[]).includes(type.name)

/** Of a row, without its pages. */
const wordsOf = (row: PmNode): string => row.textBetween(0, pagesOf(row)?.words ?? row.content.size)

/** The rows as somebody wrote them, each with the pages of the one that says the same, or stands in its place. */
function withPagesOf(former: readonly PmNode[], rows: readonly PmNode[]): PmNode[] {
  return former.map((row, i) => {
    const inPlace = former.length === rows.length ? rows[i] : undefined
    const now = rows.find(other => wordsOf(other) === wordsOf(row)) ?? inPlace
    const [shown, pages] = [pagesOf(row)?.from, now && pagesOf(now)?.from]
    if (!now || shown === undefined || pages === undefined) return row
    const isCorrected = row.slice(shown).content.content.some(node => node.marks.some(isRevision))
    if (isCorrected || !differInNumbers(textIn(row, shown), textIn(now, pages))) return row
    return row.copy(row.content.cut(0, shown).append(now.content.cut(pages)))
  })
}

/** Comments on rows stay at their letters, or on the words of the row that came for theirs. */
function withCommentsOf(
  former: readonly PmNode[],
  rows: readonly PmNode[],
  staying: ReadonlyMap<PmNode, number>,
): PmNode[] {
  const marked = rows.map(row => new Transform(row))
  former.forEach((row, i) => {
    if (staying.has(row)) return
    const texts: [from: number, to: number, comments: readonly Mark[]][] = []
    row.forEach((child, offset) => {
      const comments = child.isText ? child.marks.filter(isComment) : []
      if (comments.length) texts.push([offset, offset + child.nodeSize, comments])
    })
    if (!texts.length || !rows.length) return
    const same = rows.findIndex(other => textIn(other) === textIn(row))
    const like = rows.findIndex(other => wordsOf(other) === wordsOf(row))
    const at = [same, like, Math.min(i, rows.length - 1)].find(at => at >= 0)!
    for (const [from, to, comments] of texts)
      for (const mark of comments)
        if (same >= 0) marked[at].addMark(from, to, mark)
        else marked[at].addMark(0, wordsOf(rows[at]).length, mark)
  })
  return marked.map(({ doc }) => doc)
}

/** Of a table that somebody has inserted as a tracked change, whatever others have corrected in it. */
function insertionOf(rows: readonly PmNode[]): Mark | null {
  const revision = readBlockRevision(rows[0].attrs.trackBlock)
  if (revision?.kind !== 'ins') return null
  const { author, date } = revision
  const isInserted = (row: PmNode) =>
    isRevisedWhole(row.copy(), revision) &&
    (!row.childCount || row.children.some(node => isRevisedWhole(node, revision)))
  return rows.every(isInserted) ? rows[0].type.schema.marks.insertion.create({ author, date }) : null
}

/** Such a table stays one, whatever it says by now. */
function insertedLike(former: readonly PmNode[], rows: readonly PmNode[]): readonly PmNode[] {
  const mark = insertionOf(former)
  if (!mark) return rows
  const { trackBlock } = former[0].attrs
  const inserted = (node: PmNode) =>
    mark.type.isInSet(node.marks) ? node : node.mark(mark.addToSet(node.marks))
  return rows.map(row => row.type.create({ ...row.attrs, trackBlock }, row.children.map(inserted)))
}

/** Those that somebody has corrected as a tracked change, each with its index. */
function correctedRows(rows: readonly PmNode[]): ReadonlyMap<PmNode, number> {
  const whole = insertionOf(rows)
  const isCorrection = (mark: Mark) =>
    isRevision(mark) && !(mark.type === whole?.type && mark.attrs.author === whole.attrs.author)
  const isCorrected = (row: PmNode) => row.children.some(({ marks }) => marks.some(isCorrection))
  return new Map(rows.flatMap((row, i) => (isCorrected(row) ? [[row, i]] : [])))
}

const isInserted = ({ marks }: PmNode) => marks.some(({ type }) => type.name === 'insertion')

/** A corrected row with the number that its figure has by now, where that stands in front of the correction. */
function withNumberOf(row: PmNode, was: string, now: PmNode): PmNode {
  const is = wordsOf(now)
  const { head, tail } = sameEnds(was, is)
  const end = was.length - tail
  const isInFront = !row.slice(0, end).content.content.some(node => node.marks.some(isRevision))
  const number = now.content.cut(head, is.length - tail)
  return isInFront ? row.copy(row.content.cut(0, head).append(number).append(row.content.cut(end))) : row
}

/**
 * They stay until somebody decides on them: each in place of the row that says the same with the correction, or without it,
 * else of a new one that stands where it did.
 */
function withCorrected(
  former: readonly PmNode[],
  corrected: ReadonlyMap<PmNode, number>,
  rows: readonly PmNode[],
): readonly PmNode[] {
  const now = [...rows]
  const isReworded = (index: number) =>
    former.length === rows.length &&
    now[index] === rows[index] &&
    !former.some(row => wordsOf(row) === wordsOf(rows[index]))
  const placed = new Set<PmNode>()
  for (const [row, index] of corrected) {
    const said = [isInserted, isDeleted].map(isOut =>
      wordsOf(row.copy(Fragment.fromArray(row.children.filter(node => !isOut(node))))),
    )
    const find = (isLike: (words: string) => boolean) =>
      now.findIndex(other => !placed.has(other) && isLike(wordsOf(other)))
    const same = find(words => said.includes(words))
    const like = same < 0 ? find(words => differInNumbers(said[0], words)) : same
    const at = like < 0 && isReworded(index) ? index : like
    const [paged] = at < 0 ? [row] : withPagesOf([row], [now[at]])
    const { attrs, content } = same < 0 && at >= 0 ? withNumberOf(paged, said[0], now[at]) : paged
    const look = now[at]?.attrs ?? attrs
    const own = row.type.create({ ...look, trackBlock: attrs.trackBlock, gen: rows[0].attrs.gen }, content)
    now.splice(at < 0 ? index : at, at < 0 ? 0 : 1, own)
    placed.add(own)
  }
  return now
}

/** New or changed ones, for what cites them: lists of sources say so in the same step. */
export function addSources(editor: Editor, sources: readonly CitationSource[]): void {
  const ydoc = sourceKeeper(editor)
  if (!ydoc || !sources.length) return
  asOneStep(editor, () => {
    for (const source of sources) writeSource(ydoc, source)
    followSources(editor)
  })
}

/** After a change of the sources. It belongs to the same step of the history, and is not tracked. */
export function followSources(editor: Editor): void {
  if (editor.isDestroyed || !editor.isEditable) return
  const { doc, tr } = editor.state
  remake(editor, staleTables(editor, doc, ['bibliography']), tr.setMeta(TRACK_SKIP, true))
}

/**
 * With a citation or a caption that comes, goes or moves, the lists of them change at once and in the same step, so that
 * they have the numbers of the text.
 */
export const followNumbers = (editor: Editor): Plugin =>
  new Plugin({
    appendTransaction(transactions, { doc: before }, { doc, tr }) {
      if (!transactions.some(one => one.docChanged) || transactions.some(isFromSync)) return null
      const isOther = (listOf: (doc: PmNode) => readonly unknown[]) => {
        const [was, now] = [before, doc].map(listOf)
        return was !== now && (was.length !== now.length || was.some((item, i) => item !== now[i]))
      }
      const kinds: TableKind[] = []
      if (isOther(citedTags)) kinds.push('bibliography')
      if (isOther(numberFields)) kinds.push('figures')
      if (!kinds.length || !layoutOf(editor)) return null
      replaceRows(editor, staleTables(editor, doc, kinds), tr)
      return tr.docChanged ? tr : null
    },
  })

function remake(editor: Editor, wanted: readonly Stretch[], tr: Transaction, isTracked = false): number {
  if (!wanted.length) return 0
  const { state } = editor
  const count = replaceRows(editor, wanted, tr, isTracked)
  if (tr.docChanged) {
    const cursor = Math.min(tr.mapping.map(state.selection.from), tr.doc.content.size)
    editor.view.dispatch(tr.setSelection(TextSelection.near(tr.doc.resolve(cursor))))
    if (editor.state.doc === state.doc) return 0
  }
  return count
}

/** Answers how many tables there are. Where that is tracked, the old rows stay anyway, struck out. */
function replaceRows(editor: Editor, wanted: readonly Stretch[], tr: Transaction, isTracked = false): number {
  const { doc } = tr
  const { schema } = doc.type
  const made = new Map<string, Stretch>()
  const rowsIn = ({ from, to }: Stretch) => doc.slice(from, to).content.content
  const changes = wanted.map((stretch, i) => {
    const start = made.get(stretch.spec.id)
    const isPart = (one: Stretch, other: Stretch) =>
      one.spec.id === other.spec.id &&
      !one.first.eq(other.first) &&
      documentAt(doc, one.from) === documentAt(doc, other.from)
    // What someone typed between the rows stays where it is: the rows after it go, the table is made once.
    if (start && isPart(start, stretch)) return { ...stretch, rows: Fragment.empty }
    const spec = start ? { ...stretch.spec, id: newTableId() } : stretch.spec
    made.set(spec.id, stretch)
    const former = rowsIn(stretch)
    const rows = rowsFor(editor, spec, stretch.from, doc).map(row =>
      likeFormer(schema.nodeFromJSON(row), former, spec),
    )
    const parts = start ? [] : wanted.slice(i + 1).filter(other => isPart(stretch, other))
    const all = [...former, ...parts.flatMap(rowsIn)]
    const corrected = isTracked ? new Map<PmNode, number>() : correctedRows(all)
    const fitted = stretch.keepsWords
      ? insertedLike(former, withPagesOf(former, rows))
      : withCorrected(all, corrected, insertedLike(former, withCommentsOf(former, rows, corrected)))
    return { ...stretch, rows: Fragment.fromArray([...fitted]) }
  })

  for (const { from, to, rows } of changes.reverse()) {
    if (!rows.eq(doc.slice(from, to).content)) tr.replaceWith(from, to, rows)
  }
  return made.size
}

// The ribbon asks after every key, and an index has thousands of rows.
const specs = new WeakMap<PmNode, GeneratedTableSpec | null>()

/** Null for ordinary text, and for rows that somebody has struck out: these say what they said. */
function specOf(block: PmNode): GeneratedTableSpec | null {
  const { gen, trackBlock } = block.attrs
  if (!gen || readBlockRevision(trackBlock)?.kind === 'del') return null
  if (!specs.has(block)) specs.set(block, tableSpecOf(block.attrs))
  return specs.get(block) ?? null
}

function stretchesOf(doc: PmNode): Stretch[] {
  const stretches: Stretch[] = []
  doc.forEach((node, from) => {
    const spec = specOf(node)
    if (!spec) return
    const to = from + node.nodeSize
    const last = stretches.at(-1)
    if (last?.to === from && last.spec.id === spec.id) last.to = to
    else stretches.push({ spec, from, to, first: node })
  })
  return stretches
}

export function hasTable(editor: Editor, kind: TableKind): boolean {
  return editor.state.doc.children.some(block => specOf(block)?.kind === kind)
}

/** Puts the cursor before the next note of a kind, or the one before; false when there is none. */
export function jumpToNote(editor: Editor, kind: 'footnote' | 'endnote', direction: number): boolean {
  const { doc, selection, tr } = editor.state
  const places = placesOf(doc, 'noteRef')
    .filter(({ node }) => (node.attrs.kind === 'endnote') === (kind === 'endnote'))
    .map(({ pos }) => pos)
  const cursor = selection.from
  const target = direction > 0 ? places.find(pos => pos > cursor) : places.findLast(pos => pos < cursor)
  if (target === undefined) return false
  editor.view.dispatch(tr.setSelection(TextSelection.create(doc, target)).scrollIntoView())
  editor.view.focus()
  return true
}
