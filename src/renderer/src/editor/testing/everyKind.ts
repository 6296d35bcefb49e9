// For tests: a short text for each kind of node that a document can hold, and ways to take it out or put it in. A kind that the
// schema gains is among them by itself.
import type { Editor } from '@tiptap/core'
import type { Fragment, NodeType, Node as PmNode } from '@tiptap/pm/model'
import { withoutSelection } from '../input/clipboard'
import { type DocumentJson, documentSchema } from '../schema'
import { select, type } from './edits'

const schema = documentSchema()
const { doc, paragraph, tableCell } = schema.nodes

export const EVERY_KIND = Object.keys(schema.nodes).filter(name => name !== 'doc')

/** What a node needs to be seen. */
const ATTRIBUTES: Record<string, object> = {
  image: { src: 'data:image/gif;base64,R0lGODlhAQABAAAAACw=', width: 20, height: 20 },
  noteRef: { id: 'n', content: '{"type":"doc","content":[{"type":"paragraph"}]}' },
  bookmark: { name: 'place' },
  citation: { tag: 'book' },
  mergeField: { name: 'name' },
  seqField: { label: 'Figure' },
  indexEntry: { main: 'word' },
  authorityEntry: { long: 'law', short: 'law' },
  sectionBreak: { kind: 'continuous', columns: '{"count":2}' },
}

const line = (words: string) => paragraph.create(null, schema.text(words))
const made = (kind: NodeType, content?: Fragment | PmNode[]) => kind.create(ATTRIBUTES[kind.name], content)

/** With words in each of its lines. */
function filled(kind: NodeType): PmNode {
  if (kind.isTextblock) return made(kind, line(kind.spec.code ? 'two\nlines' : 'inner').content)
  if (kind.name === 'tableRow') return made(kind, [filled(tableCell), filled(tableCell)])
  return made(
    kind,
    kind.createAndFill()!.children.map(child => filled(child.type)),
  )
}

function blocksWith(kind: NodeType): PmNode[] {
  if (kind.isInline) {
    const node = kind.isText ? schema.text('b') : made(kind)
    return [paragraph.create(null, [schema.text('a'), node, schema.text('c')])]
  }
  const holders = doc.contentMatch.findWrapping(kind)!
  const inner = holders.length ? [filled(kind), filled(kind)] : [filled(kind)]
  return holders.reduceRight((content, holder) => [holder.create(null, content)], inner)
}

export const docWith = (kind: string): DocumentJson =>
  doc
    .create(null, [
      line('first'),
      ...blocksWith(schema.nodes[kind]),
      line('last'),
      line('target'),
      line('end'),
    ])
    .toJSON()

function placeOf({ state }: Editor, words: string): number {
  let place = -1
  state.doc.descendants((node, pos) => {
    if (node.isText && node.text === words) place = pos
  })
  return place
}

/** Selects the node with half of the lines around it, and gives it as it is copied. */
function copied(editor: Editor): string {
  select(editor, placeOf(editor, 'first') + 2, placeOf(editor, 'last') + 2)
  return editor.view.serializeForClipboard(editor.state.selection.content()).dom.innerHTML
}

function paste(editor: Editor, html: string, from: number, to = from): void {
  const target = placeOf(editor, 'target')
  select(editor, target + from, target + to)
  editor.view.pasteHTML(html)
}

export const EDITS: Record<string, (editor: Editor) => void> = {
  deleted: editor => {
    copied(editor)
    editor.commands.deleteSelection()
  },
  'typed over': editor => {
    copied(editor)
    type(editor, 'x')
  },
  pasted: editor => paste(editor, copied(editor), 3),
  'pasted over words': editor => paste(editor, copied(editor), 1, 4),
  moved: editor => {
    const html = copied(editor)
    editor.view.dispatch(withoutSelection(editor))
    paste(editor, html, 6)
  },
}
