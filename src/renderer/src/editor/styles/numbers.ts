// The numbers that a Word file gives its headings, and paragraphs outside lists. A heading's belongs to its level: text
// has none, and what becomes a heading is numbered like the others of its level.
import { type Editor, Extension } from '@tiptap/core'
import type { Attrs, Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { selectedParagraphs } from '../../lib/selectedParagraphs'
import { layoutOf } from '../references/context'
import { countsOn, listOfLine } from '../schema/lineNumbers'
import { cleanHeadingNumbers, cleanNumberLevels, type NumberLevel } from './model'

/** What has text begin where a number in front of it does, or did. */
export const withoutRoom = ({ indent, textIndent }: Attrs): Attrs =>
  textIndent < 0 ? { indent: Math.max(0, Number(indent) + textIndent) || null, textIndent: null } : {}

/** What takes the number off a paragraph with these attributes. */
export const withoutNumber = (attrs: Attrs): Attrs =>
  attrs.numbered
    ? { numbered: null, numberList: null, numberFrom: null, numberLook: null, ...withoutRoom(attrs) }
    : {}

const numbersOfFile = (editor: Editor): Attrs[] => cleanHeadingNumbers(layoutOf(editor)?.headingNumbers) ?? []

/** The last such line above a place, or else the first below it. */
export function nearestLine(
  doc: PmNode,
  place: number,
  isLike: (line: PmNode) => boolean,
): PmNode | undefined {
  const found: { above?: PmNode; below?: PmNode } = {}
  doc.descendants((node, pos) => {
    if (pos !== place && node.isTextblock && isLike(node)) {
      if (pos < place) found.above = node
      else found.below ??= node
    }
    return !node.isTextblock && !found.below
  })
  return found.above ?? found.below
}

/** Where several lists have such a level, as those of merged letters and of schedules: that of the list which counts at a place. */
export function levelNear(
  doc: PmNode,
  place: number,
  levels: readonly NumberLevel[],
): NumberLevel | undefined {
  const lists = new Set(levels.map(listOfLine))
  if (lists.size < 2) return undefined
  const line = nearestLine(doc, place, ({ attrs }) => attrs.numbered && lists.has(listOfLine(attrs)))
  return line && levels.find(level => listOfLine(level) === listOfLine(line.attrs))
}

/**
 * What numbers a new heading as the one of its level above this place is, or else the one below. The first of its level
 * is numbered as its style in the opened file says.
 */
export function headingNumber(editor: Editor, doc: PmNode, place: number, level: number): Attrs {
  const levels = cleanNumberLevels(layoutOf(editor)?.numberLevels)?.filter(({ heading }) => heading === level)
  const own = levels && levelNear(doc, place, levels)
  const isOther = ({ numbered, ...attrs }: Attrs) => own && numbered && listOfLine(attrs) !== listOfLine(own)
  const found: { above?: PmNode; below?: PmNode } = {}
  doc.descendants((node, pos) => {
    const { type, attrs } = node
    if (type.name === 'heading' && attrs.level === level && !attrs.gen && !isOther(attrs)) {
      if (pos < place) found.above = node
      else if (pos > place) found.below ??= node
    }
    return !node.isTextblock
  })
  const all = [found.above, found.below].flatMap(node => node?.attrs ?? [])
  const ofFile = own ? [own] : numbersOfFile(editor).filter(one => one.level === level)
  const given: Attrs[] = all.length ? all : ofFile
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

/** Before the first letter, Backspace takes the number away, as it does in lists. */
export const NumberKeys = Extension.create({
  name: 'numberKeys',
  priority: 110,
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
