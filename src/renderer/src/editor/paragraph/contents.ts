// The table of contents: one marker in the document, its lines worked out from the headings.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Selection, TextSelection } from '@tiptap/pm/state'
import type { NodeView } from '@tiptap/pm/view'
import { tr } from '../../i18n'
import { afterTransactions, REDRAWN } from '../insert/liveView'
import { pagesOf } from '../positions'
import { documentAt } from '../positions/documents'
import { printedTextAt } from '../references/context'
import { beginsDocument, commentsOn, liveText, revisionAttributes, TableOfContents } from '../schema'
import { LineNumbers } from '../schema/lineNumbers'
import { contentsSide, ownSide, type Side } from '../schema/sides'

/**
 * Works out the lines of a table of contents from the headings and draws them as a node view. The
 * headings are collected once for each state of text and pages and shared by the views of an
 * editor. Each view then keeps those of its own joined document down to its deepest level, and
 * touches the DOM only when what it shows has changed. A click on a row puts the caret into its
 * heading.
 */
export interface TocEntry {
  document?: number // that it stands in, where several were joined and it is not the first
  level: number // 1 to 6
  text: string
  pos: number
  page: string
  side: Side | null
}

/** How far each level stands in from the one above, in px. */
const LEVEL_INDENT = 18

const collected = new WeakMap<Editor, { doc: PmNode; pages: unknown; entries: TocEntry[] }>()

/** Every heading with words in it, at any depth, in order. */
export function collectHeadings(editor: Editor): readonly TocEntry[] {
  const { doc } = editor.state
  const pages = pagesOf(editor)?.pageByPos
  const known = collected.get(editor)
  // Both are compared by identity: a document node is immutable, so an edit brings a new one.
  // While no pages are known nothing is reused, as the page texts may still change under the same
  // document.
  if (pages && known?.doc === doc && known.pages === pages) return known.entries
  const entries = headingsIn(editor)
  collected.set(editor, { doc, pages, entries })
  return entries
}

/** Those that contents at a place list: of their own document. */
export function listedAt(editor: Editor, pos: () => number): readonly TocEntry[] {
  const all = collectHeadings(editor)
  if (!all.some(({ document }) => document)) return all
  const own = documentAt(editor.state.doc, pos())
  // An entry without a number belongs to the first document and counts as 0.
  return all.filter(({ document = 0 }) => document === own)
}

function headingsIn(editor: Editor): TocEntry[] {
  const entries: TocEntry[] = []
  const numbers = new LineNumbers()
  let document = 0
  editor.state.doc.descendants((node, pos) => {
    const { level, numbered } = node.attrs
    // Counted before the heading is handled, so a heading that itself begins a document belongs to
    // the new one.
    if (beginsDocument(node)) document++
    numbers.pass(node.attrs)
    // Numbered nodes that are no headings, and headings without words, draw their number here too,
    // although they are not listed.
    const number = numbered ? `${numbers.next(node.attrs)} ` : ''
    if (node.type.name === 'heading') {
      const text = liveText(node).trim()
      const side = ownSide(node.attrs.dir, text)
      const own = document ? { document } : {}
      if (text)
        entries.push({ ...own, level, text: number + text, pos, page: printedTextAt(editor, pos), side })
    }
    // Goes into containers at any depth, but not into the inline content of a text block.
    return !node.isTextblock
  })
  return entries
}

function element(className: string, text = ''): HTMLElement {
  const dom = document.createElement('span')
  dom.className = className
  dom.textContent = text
  return dom
}

function goTo(editor: Editor, pos: number): void {
  const { state, view } = editor
  // One step past `pos` is inside the heading. The limit is there because resolve throws beyond
  // the end of the document.
  const selection = Selection.near(state.doc.resolve(Math.min(pos + 1, state.doc.content.size)), 1)
  view.dispatch(state.tr.setSelection(selection).scrollIntoView())
  view.focus()
}

function newRow({ showPages, rightAlign, leader }: PmNode['attrs'], open: () => void): HTMLElement {
  const row = document.createElement('div')
  row.append(element('toc-text'))
  if (showPages !== false) {
    if (rightAlign !== false) row.append(element(`toc-leader ${leader}`))
    row.append(element('toc-page'))
  }
  row.addEventListener('click', open)
  return row
}

function write(row: HTMLElement, { level, text, page }: TocEntry, { boldFirst }: PmNode['attrs']): void {
  row.className = boldFirst && level === 1 ? 'toc-row bold' : 'toc-row'
  // Level 3 stands in by (3 - 1) * 18 = 36px, on the side where the line starts.
  row.style.paddingInlineStart = `${(level - 1) * LEVEL_INDENT}px`
  const [words, end] = [row.firstElementChild!, row.lastElementChild!]
  words.textContent = text
  // In a row without page numbers the text is both first and last child, and the page would
  // overwrite it.
  if (end !== words) end.textContent = page
}

function contentsView(editor: Editor, node: PmNode, getPos: () => number | undefined): NodeView {
  const dom = document.createElement('div')
  dom.className = 'toc'
  const revision = revisionAttributes(node.attrs.trackBlock)
  for (const name in revision) dom.setAttribute(name, revision[name])
  dom.contentEditable = 'false'
  const title = node.attrs.title ? element('toc-title', node.attrs.title) : undefined
  if (title) dom.append(title)
  const [comment] = commentsOn(node)
  if (comment) {
    // Without a title the whole block carries the mark; only the first comment is used.
    const marked = title ?? dom
    marked.classList.add('comment-mark')
    marked.dataset.commentId = comment
  }
  let drawn = ''
  let entries: TocEntry[] = []
  const rows: HTMLElement[] = []
  let empty: HTMLElement | undefined
  const draw = () => {
    // Levels that are missing or 0 mean 3.
    const deepest = Number(node.attrs.levels) || 3
    entries = listedAt(editor, () => getPos() ?? 0).filter(({ level }) => level <= deepest)
    // Without their positions, which move with every key.
    const hint = tr('أضف عناوين للمستند لتظهر هنا.')
    const side = contentsSide(entries.length ? entries : [{ text: node.attrs.title || hint }])
    const lines = entries.map(({ level, page, text }) => `${level} ${page} ${text}`)
    // The side is part of the comparison, since it can change while the lines stay the same.
    const next = [side, ...lines].join('\n')
    if (next === drawn) return
    drawn = next
    dom.dir = side
    empty?.remove()
    empty = entries.length ? undefined : element('toc-empty', hint)
    if (empty) {
      empty.dataset.ui = ''
      empty.dir = 'auto'
      dom.append(empty)
    }
    // Rows stay the same elements: between them stand the ends of pages, without which all that follows would jump.
    for (const row of rows.splice(entries.length)) row.remove()
    for (const [i, entry] of entries.entries()) {
      // The handler reads `entries[i]` when clicked, not when the row is made. `draw` replaces
      // `entries` even when it returns early, so a kept row still leads to where its heading
      // stands now.
      rows[i] ??= dom.appendChild(newRow(node.attrs, () => goTo(editor, entries[i].pos)))
      write(rows[i], entry, node.attrs)
    }
    dom.dispatchEvent(new Event(REDRAWN, { bubbles: true }))
  }
  draw()
  return {
    dom,
    // The editor leaves events in here to the rows' own handlers, and does not read redrawn rows
    // as edits of the document.
    stopEvent: () => true,
    ignoreMutation: () => true,
    destroy: afterTransactions(editor, draw),
  }
}

/** The browser leaves the caret where it is when the document begins with what holds none. */
function toStart({ view }: Editor, isExtended: boolean): boolean {
  const { doc, selection, tr } = view.state
  // The first place from the start that can hold a text caret, which is below the contents; null
  // if there is none, and then the key is left to others.
  const first = Selection.findFrom(doc.resolve(0), 1, true)
  if (doc.firstChild?.type.name !== 'tableOfContents' || !first) return false
  // Extending keeps the anchor, so the selection reaches from there back to the first text;
  // otherwise both ends meet in a caret.
  const anchor = isExtended ? selection.anchor : first.head
  view.dispatch(tr.setSelection(TextSelection.create(doc, anchor, first.head)))
  // Scrolls to the first element, not to the caret, which would leave the contents above it out of
  // view.
  view.dom.firstElementChild?.scrollIntoView()
  return true
}

export const LiveTableOfContents = TableOfContents.extend({
  addKeyboardShortcuts() {
    return {
      'Mod-Home': ({ editor }) => toStart(editor, false),
      'Shift-Mod-Home': ({ editor }) => toStart(editor, true),
    }
  },
  addNodeView:
    () =>
    ({ editor, node, getPos }) =>
      contentsView(editor, node, getPos),
})
