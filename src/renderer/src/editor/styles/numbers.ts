// The numbers that a Word file gives its headings, and paragraphs outside lists. A heading's belongs to its level: text
// has none, and what becomes a heading is numbered like the others of its level.
import { type Editor, Extension, InputRule } from '@tiptap/core'
import type { Attrs, Node as PmNode } from '@tiptap/pm/model'
import { Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { latinDigits } from '../../../../common/digits'
import { type PlacedParagraph, selectedParagraphs } from '../../lib/selectedParagraphs'
import { isFromSync } from '../positions'
import { layoutOf } from '../references/context'
import { countsOn, listOfLine, numberParts } from '../schema/lineNumbers'
import { cleanHeadingNumbers } from './model'

/** What has text begin where a number in front of it does, or did. */
export const withoutRoom = ({ indent, textIndent }: Attrs): Attrs =>
  textIndent < 0 ? { indent: Math.max(0, Number(indent) + textIndent) || null, textIndent: null } : {}

/** What takes the number off a paragraph with these attributes. */
export const withoutNumber = (attrs: Attrs): Attrs =>
  attrs.numbered
    ? { numbered: null, numberList: null, numberFrom: null, numberLook: null, ...withoutRoom(attrs) }
    : {}

const numbersOfFile = (editor: Editor): Attrs[] => cleanHeadingNumbers(layoutOf(editor)?.headingNumbers) ?? []

/**
 * What numbers a new heading as the one of its level above this place is, or else the one below. The first of its level
 * is numbered as its style in the opened file says.
 */
export function headingNumber(editor: Editor, doc: PmNode, place: number, level: number): Attrs {
  const found: { above?: PmNode; below?: PmNode } = {}
  doc.descendants((node, pos) => {
    if (node.type.name === 'heading' && node.attrs.level === level && !node.attrs.gen) {
      if (pos < place) found.above = node
      else if (pos > place) found.below ??= node
    }
    return !node.isTextblock
  })
  const all = [found.above, found.below].flatMap(node => node?.attrs ?? [])
  const given = all.length ? all : numbersOfFile(editor).filter(one => one.level === level)
  const like = given.find(attrs => countsOn(attrs.numbered))
  if (!like) return {}
  const { numbered, numberList = null, numberLook = null, indent, textIndent = 0 } = like
  return { numbered, numberList, numberLook, ...(textIndent < 0 && { indent, textIndent }) }
}

/** As a step of a chain: takes the numbers off the selected headings. */
export function dropNumbers({ tr }: { tr: Transaction }): boolean {
  for (const { node, pos } of selectedParagraphs(tr.selection))
    if (node.type.name === 'heading')
      for (const [name, value] of Object.entries(withoutNumber(node.attrs)))
        tr.setNodeAttribute(pos, name, value)
  return true
}

/** The first of the document's numbered headings. */
function firstNumbered(doc: PmNode): PlacedParagraph | undefined {
  let first: PlacedParagraph | undefined
  doc.descendants((node, pos) => {
    if (node.type.name === 'heading' && node.attrs.numbered && !listOfLine(node.attrs))
      first ??= { node, pos }
    return !first && !node.isTextblock
  })
  return first
}

const isTop = ({ numbered }: Attrs) => countsOn(numbered) && !numberParts(numbered).level

/** What lets the document's headings begin with that number, typed before the first of them; null elsewhere. */
function begunWith(editor: Editor, doc: PmNode, place: number, number: string): Attrs | null {
  const heading = doc.nodeAt(place)
  if (heading?.type.name !== 'heading' || heading.attrs.gen) return null
  const given = heading.attrs.numbered ? {} : headingNumber(editor, doc, place, heading.attrs.level)
  const attrs = { ...heading.attrs, ...given }
  const isFirst = (firstNumbered(doc)?.pos ?? place) >= place
  return isTop(attrs) && !listOfLine(attrs) && isFirst
    ? { ...given, numberFrom: String(Number(latinDigits(number))) }
    : null
}

/** The number that the headings begin with belongs to whichever comes first: the third chapter stays that without its old title. */
const firstNumber = () =>
  new Plugin({
    key: new PluginKey('firstNumber'),
    appendTransaction(transactions, { doc: before }, { doc, tr }) {
      if (before === doc || transactions.some(isFromSync)) return null
      const was = firstNumbered(before)
      const numberFrom = was?.node.attrs.numberFrom
      const is = numberFrom && firstNumbered(doc)
      if (!is || !isTop(is.node.attrs)) return null
      const place = transactions.reduce((pos, { mapping }) => mapping.map(pos), was.pos)
      if (!is.node.attrs.numberFrom) tr.setNodeAttribute(is.pos, 'numberFrom', numberFrom)
      if (place > is.pos && doc.nodeAt(place)?.attrs.numberFrom === numberFrom)
        tr.setNodeAttribute(place, 'numberFrom', null)
      return tr.docChanged ? tr : null
    },
  })

/**
 * Before the first letter, Backspace takes the number away, as it does in lists. As "3. " begins a list there, it lets the
 * headings begin with 3, as in the third chapter of a book.
 */
export const NumberKeys = Extension.create({
  name: 'numberKeys',
  priority: 110,
  addProseMirrorPlugins: () => [firstNumber()],
  addInputRules() {
    const { editor } = this
    return [
      new InputRule({
        find: /^([\d٠-٩۰-۹]{1,4})[.)]\s$/,
        handler({ state: { doc, tr }, range, match }) {
          const place = doc.resolve(range.from).before()
          const begun = begunWith(editor, doc, place, match[1])
          if (!begun) return null
          tr.delete(range.from, range.to)
          for (const [name, value] of Object.entries(begun)) tr.setNodeAttribute(place, name, value)
          return undefined
        },
      }),
    ]
  },
  addKeyboardShortcuts() {
    return {
      Backspace: () => {
        const { empty, $from } = this.editor.state.selection
        if (!empty || $from.parentOffset || !$from.parent.attrs.numbered) return false
        return this.editor.commands.setBlockAttr(withoutNumber($from.parent.attrs))
      },
    }
  },
})
