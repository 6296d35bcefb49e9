// Latin and Arabic letters have fonts and sizes of their own in the styles of a Word file. Here text has one look: what is
// typed, pasted or put in by a command in the other letters gets theirs, and what follows in those of most text does
// without it.
import { type Editor, Extension } from '@tiptap/core'
import { Fragment, Mark, type Node as PmNode, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { type EditorState, Plugin, Selection, type Transaction } from '@tiptap/pm/state'
import { Mapping, ReplaceStep } from '@tiptap/pm/transform'
import { insertTyped, marksOver, TYPED_OVER } from '../input/insertTyped'
import { isFromSync } from '../positions'
import { citationText } from '../references/context'
import { ownSide, type Side } from '../schema/sides'
import { TRACK_SKIP } from '../schema/trackSkip'
import { otherSide } from './fileLooks'
import { marksFor, sideOf } from './letterLooks'
import { dressTurned } from './turnedFigures'

const OPENING: Record<string, string> = { ')': '(', ']': '[', '}': '{', '”': '“', '»': '«' }

/** A bracket closes in the look in which it was opened: that of the letters before it. */
function sideOfOpening({ parent, parentOffset }: ResolvedPos, text: string): Side | null {
  const opening = OPENING[text]
  const before = opening ? parent.textBetween(0, parentOffset, '', '\ufffc') : ''
  return sideOf([...before.slice(0, before.lastIndexOf(opening) + 1)].findLast(sideOf) ?? '')
}

/** Of the letters whose look typed ones take. Files may have them in that of the others. */
function sideOfModel({ nodeBefore, nodeAfter }: ResolvedPos, isTypedOver: boolean): Side | null {
  const before = isTypedOver ? null : nodeBefore
  return sideOf(before ? ([...(before.text ?? '')].findLast(sideOf) ?? '') : (nodeAfter?.text ?? ''))
}

/** Whether words look as those of their side do before them, or that they replace: then they belong to these. */
function lookNear($from: ResolvedPos, isTypedOver: boolean): (words: PmNode) => boolean {
  const near = isTypedOver ? $from.nodeAfter : $from.nodeBefore
  const side = sideOfModel($from, isTypedOver)
  const styleOf = (node: PmNode) => node.marks.filter(({ type }) => type.name === 'textStyle')
  return words =>
    !!(near?.isText && words.isText) &&
    side === sideOf(words.text!) &&
    Mark.sameSet(styleOf(near), styleOf(words))
}

/** At the start of a line a figure has the look of the side on which the line runs, as in `turnedFigures.ts`. */
function sideOfFigure({ parent, parentOffset }: ResolvedPos, $to: ResolvedPos, text: string): Side | null {
  if (!/\p{N}/u.test(text) || sideOf(parent.textBetween(0, parentOffset))) return null
  return ownSide(parent.attrs.dir, parent.textBetween($to.parentOffset, parent.content.size))
}

/** Words of one side with what stands between them, and the vowel signs of the last letter. */
const SAME_SIDE = {
  ltr: /\p{Script=Latin}(?:[^\p{Script=Arabic}]*\p{Script=Latin})?\p{M}*/gu,
  rtl: /\p{Script=Arabic}(?:[^\p{Script=Latin}]*\p{Script=Arabic})?\p{M}*/gu,
}

/** Where a line's text is of that side: its figures and signs beside words of both are of the side on which it runs. */
function stretches(text: string, side: Side, lineSide: Side | null): [from: number, to: number][] {
  const wordsOf = (one: Side) =>
    [...text.matchAll(SAME_SIDE[one])].map(({ 0: words, index }) => [index, index + words.length] as const)
  if (lineSide !== side) return wordsOf(side).map(([from, to]) => [from, to])
  const ends = wordsOf(side === 'ltr' ? 'rtl' : 'ltr').flat()
  const all = [0, ...ends, text.length]
  return all.flatMap((from, i) => (i % 2 || from === all[i + 1] ? [] : [[from, all[i + 1]]]))
}

/** Where its words are of both sides, the one on which it runs. */
function sideOfLine(dir: unknown, text: string): Side | null {
  const letters = text.match(/[\p{Script=Arabic}\p{Script=Latin}]/gu) ?? []
  const first = sideOf(letters[0] ?? '')
  return letters.every(letter => sideOf(letter) === first) ? first : ownSide(dir, text)
}

/** `like` has the style of the line, which stands in the text of `around`. */
function dressedLine(editor: Editor, line: Fragment, like: PmNode, around = like): Fragment {
  const side = otherSide(editor)
  if (!side) return line
  let text = ''
  line.descendants(node => {
    text += node.text ?? ''
  })
  const own = stretches(text, side, sideOfLine(around.attrs.dir, around.textContent + text))
  let end = 0
  const dress = (part: Fragment): Fragment =>
    Fragment.from(
      part.content.flatMap(node => {
        if (node.type.name === 'citation' && sideOf(citationText(editor, node.attrs)) === side)
          return [node.mark(marksFor(editor, like, node.marks, side))]
        if (!node.isText) return [node.copy(dress(node.content))]
        const start = end
        end += node.text!.length
        const cuts = own.flat().filter(cut => cut > start && cut < end)
        return [start, ...cuts].map((from, i) => {
          const piece = node.cut(from - start, (cuts[i] ?? end) - start)
          const isOwn = own.some(([first, last]) => first <= from && from < last)
          return isOwn ? piece.mark(marksFor(editor, like, node.marks, side)) : piece
        })
      }),
    )
  return dress(line)
}

/** A pasted line becomes one with the line that goes on with it, such as a heading, unless it has a style of its own. */
const lineOf = (node: PmNode, parent: PmNode, goesOn: boolean) =>
  goesOn && node.type.name === 'paragraph' ? parent : node

/** Plain text comes in the look of the letters at the caret, which may be the other ones: as most text, so far. */
function asMostText(editor: Editor, content: Fragment, line: PmNode, isOpen: boolean): Fragment {
  const side = otherSide(editor) === 'rtl' ? 'ltr' : 'rtl'
  return Fragment.from(
    content.content.map((node, i) => {
      if (node.isText) return node.mark(marksFor(editor, line, node.marks, side))
      const goesOn = isOpen && i === 0
      const like = node.isTextblock ? lineOf(node, line, goesOn) : line
      return node.copy(asMostText(editor, node.content, like, goesOn))
    }),
  )
}

/** The first line goes on with the words at which it is pasted: those that `line` has left. */
function dressed(editor: Editor, content: Fragment, line: PmNode, isOpen: boolean): Fragment {
  if (content.firstChild?.isInline) return dressedLine(editor, content, line)
  return Fragment.from(
    content.content.map((node, i) => {
      const goesOn = isOpen && i === 0
      if (!node.isTextblock) return node.copy(dressed(editor, node.content, line, goesOn))
      const around = goesOn ? line : node.copy(Fragment.empty)
      return node.copy(dressedLine(editor, node.content, lineOf(node, line, goesOn), around))
    }),
  )
}

/** The line in which a selection begins, without what is pasted over. */
function lineLeft({ $from, $to }: Selection): PmNode {
  const { parent } = $from
  const before = parent.content.cut(0, $from.parentOffset)
  return parent.copy($to.parent === parent ? before.append(parent.content.cut($to.parentOffset)) : before)
}

/** Figures and signs at the start of a line belong to the first letter that is typed behind them. */
function dressStart(editor: Editor, $at: ResolvedPos, side: Side): void {
  const { parent } = $at
  if (!parent.childCount || sideOf(parent.textContent)) return
  const { tr } = editor.state
  const { textStyle } = editor.schema.marks
  parent.forEach((node, offset) => {
    const marks = marksFor(editor, parent, node.marks, side)
    if (!node.isText || marks === node.marks) return
    const [from, to] = [offset, offset + node.nodeSize].map(at => $at.start() + at)
    tr.removeMark(from, to, textStyle)
    const look = marks.find(({ type }) => type === textStyle)
    if (look) tr.addMark(from, to, look)
  })
  if (tr.docChanged) editor.view.dispatch(tr)
}

/** Letters typed into a line have their look already, and pasted ones too. */
const isByCommand = (tr: Transaction) =>
  tr.docChanged &&
  !isFromSync(tr) &&
  !['paste', 'composition'].some(name => tr.getMeta(name) !== undefined) &&
  tr.steps.some(step => {
    if (!(step instanceof ReplaceStep)) return false
    if (tr.getMeta(TYPED_OVER)) return true
    const first = step.slice.content.firstChild
    return step.slice.size > 1 || (!!first && first.isAtom && !first.isText)
  })

/** What a command has put in, such as a citation or a list of sources. */
function dressAdded(editor: Editor, transactions: readonly Transaction[], { doc, tr }: EditorState) {
  const { textStyle } = doc.type.schema.marks
  transactions.forEach((one, i) => {
    if (!isByCommand(one)) return
    one.steps.forEach((step, at) => {
      if (!(step instanceof ReplaceStep) || !step.slice.size) return
      const after = [
        ...one.mapping.maps.slice(at + 1),
        ...transactions.slice(i + 1).flatMap(next => next.mapping.maps),
      ]
      const now = new Mapping(after)
      const [from, to] = [now.map(step.from, 1), now.map(step.from + step.slice.size, -1)]
      if (from >= to) return
      const goesOn = lookNear(one.docs[at].resolve(step.from), step.from !== step.to)
      doc.nodesBetween(from, to, (line, pos) => {
        if (!line.isTextblock) return true
        const [start, end] = [Math.max(0, from - pos - 1), Math.min(line.content.size, to - pos - 1)]
        let place = pos + 1 + start
        dressedLine(editor, line.content.cut(start, end), line.copy(Fragment.empty)).forEach(piece => {
          const next = place + piece.nodeSize
          const look = piece.marks.find(({ type }) => type === textStyle)
          const there = doc.nodeAt(place)!
          if (look && !there.marks.includes(look) && !goesOn(there)) tr.addMark(place, next, look)
          place = next
        })
        return false
      })
    })
  })
  return tr.docChanged ? tr.setMeta(TRACK_SKIP, true) : null
}

export const OtherLetters = Extension.create({
  name: 'otherLetters',
  addProseMirrorPlugins() {
    const { editor } = this
    let isPlain = false
    const hasOthers = () => otherSide(editor) !== undefined
    return [
      new Plugin({
        appendTransaction: (transactions, before, state) =>
          hasOthers() ? dressTurned(editor, transactions, before, state) : null,
      }),
      new Plugin({
        appendTransaction: (transactions, _before, state) =>
          hasOthers() ? dressAdded(editor, transactions, state) : null,
        props: {
          // The framework asks it for text without a look alone, and then goes on with what it made of that.
          transformPastedText(text) {
            isPlain = true
            return text
          },
          handleTextInput(view, from, to, text) {
            const { state } = view
            const [$from, $to] = [from, to].map(pos => state.doc.resolve(pos))
            if ($from.parent.type.spec.code) return false
            const marks = state.storedMarks ?? (from === to ? $from.marks() : marksOver($from, $to)) ?? []
            const letter = sideOf(text)
            if (letter && !state.storedMarks && letter === sideOfModel($from, from !== to)) return false
            const side = letter ?? sideOfOpening($from, text) ?? sideOfFigure($from, $to, text)
            const own = marksFor(editor, $from.parent, marks, side)
            if (letter && from === to) dressStart(editor, $from, letter)
            if (own === marks) return false
            const tr = view.state.tr.setStoredMarks(own)
            // Only a caret keeps the look for what is typed next.
            const isTypedOver = from !== to
            if (isTypedOver) {
              insertTyped(tr, text, from, to)
              // A whole text would stay selected.
              tr.setSelection(Selection.near(tr.doc.resolve(tr.mapping.map(to)), -1)).scrollIntoView()
            }
            view.dispatch(tr)
            return isTypedOver
          },
          transformPasted: (slice, { state }) => {
            const wasPlain = isPlain
            isPlain = false
            if (!hasOthers()) return slice
            const line = lineLeft(state.selection)
            const isOpen = slice.openStart > 0
            const given = wasPlain ? asMostText(editor, slice.content, line, isOpen) : slice.content
            const content = dressed(editor, given, line, isOpen)
            return new Slice(content, slice.openStart, slice.openEnd)
          },
        },
      }),
    ]
  },
})
