// What references read beyond the text: the note settings, the citation style and the sources of a document.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import type * as Y from 'yjs'
import { numberedAt, pageAt, pagesOf } from '../positions/pages'
import { beginsDocument, type DocumentJson, type NodeJson } from '../schema'
import { type CitationStyleId, citeText, isNumeric, styleNamed } from './model/citationStyles'
import { sourceNumber } from './model/cited'
import { inOneCitation, worksOf } from './model/citedTogether'
import { cleanNotes, collectNotes, formatNumber, notesById } from './model/notes'
import { Sequences } from './model/sequences'
import type { CitationSource } from './model/sources'
import { readSources } from './sourceStore'

/** The part of the document's layout settings that its text reads. */
export interface ReferenceLayout {
  columns?: unknown
  notes?: unknown
  citationStyle?: unknown
  pageNumberStart?: number
  fullPages?: boolean
  headingNumbers?: unknown
  numberLevels?: unknown
  fileLooks?: unknown
  namedStyles?: unknown
}

export interface ReferenceContext {
  ydoc: Y.Doc
  layout: () => ReferenceLayout
}

const contexts = new WeakMap<Editor, ReferenceContext>()

/** Shows at the editor's next transaction. */
export function setReferenceContext(editor: Editor, context: ReferenceContext): void {
  contexts.set(editor, context)
}

export function layoutOf(editor: Editor): ReferenceLayout | undefined {
  return contexts.get(editor)?.layout()
}

/** The number that is printed on the page of a position. */
export function printedPageAt(editor: Editor, pos: number): number {
  const start = Number(layoutOf(editor)?.pageNumberStart ?? 1)
  return numberedAt(editor, pos).number + (Number.isInteger(start) ? start : 1) - 1
}

/** As it stands there: in the document's form of numbers, and as the sections of an opened file count. */
export function printedTextAt(editor: Editor, pos: number): string {
  return pagesOf(editor)?.printed?.(pageAt(editor, pos)) ?? String(printedPageAt(editor, pos))
}

export function sourcesOf(editor: Editor): readonly CitationSource[] {
  const context = contexts.get(editor)
  return context ? readSources(context.ydoc) : []
}

/** Where a document keeps its sources; undefined in an editor of another text. */
export const sourceKeeper = (editor: Editor): Y.Doc | undefined => contexts.get(editor)?.ydoc

export const citationStyleOf = (editor: Editor): CitationStyleId =>
  styleNamed(layoutOf(editor)?.citationStyle)

interface Labels {
  doc: PmNode
  pages: unknown
  settings: unknown
  byId: ReadonlyMap<string, string>
}
const labels = new WeakMap<Editor, Labels>()

/** The number of each note, by its id. */
export function noteLabels(editor: Editor): ReadonlyMap<string, string> {
  const { doc } = editor.state
  const settings = layoutOf(editor)?.notes
  const pages = pagesOf(editor)?.pageByPos
  const known = labels.get(editor)
  if (known?.doc === doc && known.pages === pages && known.settings === settings) return known.byId
  const notes = collectNotes(doc, cleanNotes(settings), pos => pageAt(editor, pos))
  const byId = new Map([...notesById(notes)].map(([id, { label }]) => [id, label]))
  labels.set(editor, { doc, pages, settings, byId })
  return byId
}

/** 0 in a style that does not number its sources. */
export function citationNumber(editor: Editor, tag: string, doc = editor.state.doc): number {
  return isNumeric(citationStyleOf(editor)) ? sourceNumber(doc, tag) : 0
}

export function citationText(editor: Editor, attrs: Record<string, any>, doc?: PmNode): string {
  const style = citationStyleOf(editor)
  const sources = sourcesOf(editor)
  const texts = worksOf(attrs).map(work =>
    citeText(
      style,
      sources.find(({ tag }) => tag === work.tag),
      citationNumber(editor, work.tag, doc),
      work,
    ),
  )
  return String(attrs.lead ?? '') + inOneCitation(texts)
}

/** A copy for saving, in which every note, citation and number also holds what it shows now. */
export function withReferenceValues(editor: Editor, doc: DocumentJson): DocumentJson {
  let sequences = new Sequences()
  const cachedText: Record<string, (attrs: Record<string, any>, isStruck: boolean) => string> = {
    noteRef: ({ id }) => noteLabels(editor).get(id) ?? '',
    // Its stop, which would go to the other end of the words in a line from right to left, keeps their side.
    citation: attrs => citationText(editor, attrs).replace('et al.)', 'et al.\u200e)'),
    seqField: (attrs, isStruck) => formatNumber(sequences.next(attrs, isStruck), attrs.format),
  }
  const copy = (node: NodeJson): NodeJson => {
    if (beginsDocument(node)) sequences = new Sequences()
    if (Object.hasOwn(cachedText, node.type)) {
      const attrs = node.attrs ?? {}
      const isStruck = Boolean(node.marks?.some(({ type }) => type === 'deletion'))
      return { ...node, attrs: { ...attrs, cached: cachedText[node.type](attrs, isStruck) } }
    }
    return node.content ? { ...node, content: node.content.map(copy) } : node
  }
  return {
    ...doc,
    content: doc.content.map(block => {
      if (block.type === 'heading') sequences.passHeading(block.attrs?.level)
      return copy(block)
    }),
  }
}
