// The text of a web page, written node by node.

import { type Mark, Node as PmNode } from '@tiptap/pm/model'
import type { Design } from '../../design'
import { type DocumentJson, documentSchema, type NodeJson } from '../../schema'
import { beginningPage, column, MARKS, NODES, type Place } from './blocks'
import { type Content, type Element, elementOf, isElement, withAttributes } from './elements'
import { withStandIns } from './fonts'

/**
 * The tree and its JSON are walked side by side, child i of a node with entry i of its content,
 * since some adapters read attributes that the schema drops. Nothing may reorder, merge or remove
 * children of one without the other.
 */
export function bodyOf(json: DocumentJson, design: Design): Content[] {
  const doc = PmNode.fromJSON(documentSchema(), json)
  return blocksOf(doc, json, { design, endsLists: true })
}

function blocksOf(parent: PmNode, json: NodeJson, place: Place): Content[] {
  // Starts anew for each parent, so a break touches only the sibling right behind it.
  let isAfterBreak = false
  return parent.children.map((node, i) => {
    const own = elementFor(node, json.content![i], placeIn(parent, i, place))
    const shown = isAfterBreak && isElement(own) ? beginningPage(own) : own
    isAfterBreak = node.type.name === 'pageBreak'
    return shown
  })
}

const isList = ({ type }: PmNode) => /List$/.test(type.name)

/** Where the children of a node stand. */
function placeIn(parent: PmNode, at: number, { design, holder, endsLists }: Place): Place {
  // The last line of a list's last item keeps its room below: endsLists is true for the document's
  // blocks, then for the list, its last item and that item's last child. A line in an earlier item
  // gets false, and `line` closes it up.
  const isLast = at === parent.childCount - 1
  switch (parent.type.name) {
    case 'tableCell':
    case 'tableHeader':
      return { design, holder: 'cell', endsLists: false }
    case 'listItem':
      return { design, holder: 'item', endsLists: endsLists && isLast }
    case 'taskItem':
      return { design, holder: 'item', endsLists: false }
    case 'blockquote':
      return { design, endsLists: false }
    default:
      // Being last matters only among a list's items; under the document itself, blocks keep the
      // flag wherever they stand.
      return { design, holder, endsLists: endsLists && (isLast || !isList(parent)) }
  }
}

function elementFor(node: PmNode, json: NodeJson, place: Place): Content {
  // Marks are left to inlineOf, which has already opened them around this text.
  if (node.isText) return node.text ?? ''
  const content = node.inlineContent ? inlineOf(node, json, place) : blocksOf(node, json, place)
  // Columns come before the table's adapter, which reckons shares from the width attributes set
  // here.
  const own = withColumns(elementOf(node.type.spec.toDOM!(node), content))
  // Fonts come last, so that styles from the adapters are covered as well.
  return withStandIns(NODES[node.type.name]?.(own, node, place, json) ?? own)
}

/** The framework gives every table a list of its columns. */
const withColumns = (own: Element): Element =>
  own.tag === 'table'
    ? {
        ...own,
        content: own.content.map(part =>
          isElement(part) && part.tag === 'colgroup'
            ? { ...part, content: part.content.map(each => (isElement(each) ? column(each) : each)) }
            : part,
        ),
      }
    : own

/** Marks that several nodes share stand around all of them. */
function inlineOf(parent: PmNode, json: NodeJson, place: Place): Content[] {
  const line: Content[] = []
  const open: { mark: Mark; content: Content[] }[] = []
  parent.children.forEach((node, i) => {
    // The first open mark that this node lacks, or that may not span nodes, closes with all those
    // inside it. Bold "a" before bold italic "b" gives -1: bold stays open and only italic is
    // added.
    const kept = open.findIndex(
      ({ mark }, at) => !node.marks[at]?.eq(mark) || mark.type.spec.spanning === false,
    )
    if (kept >= 0) open.length = kept
    for (const mark of node.marks.slice(open.length)) {
      // The element is placed while this list is still empty, and later nodes are pushed into the
      // same array. An adapter that copied it would lose their words.
      const content: Content[] = []
      const own = elementOf(mark.type.spec.toDOM!(mark, true), content)
      const around = open.at(-1)?.content ?? line
      around.push(withStandIns(MARKS[mark.type.name]?.(own, mark) ?? own))
      open.push({ mark, content })
    }
    const { mark, content } = open.at(-1) ?? { content: line }
    const own = elementFor(node, json.content![i], place)
    const isFirstInLink = mark?.type.name === 'link' && !content.length
    const isPicture = isElement(own) && own.tag === 'img'
    content.push(isFirstInLink && isPicture ? withAttributes(own, { border: 0 }) : own)
  })
  return line
}
