// What slide text can hold, as extensions of the editing framework. `cleanText` and `textHtml` know the same set.

import { Editor, Extension, type Extensions, Mark } from '@tiptap/core'
import Highlight from '@tiptap/extension-highlight'
import TextAlign from '@tiptap/extension-text-align'
import { Color, FontFamily, FontSize, TextStyle } from '@tiptap/extension-text-style'
import { Fragment, type Node, Slice } from '@tiptap/pm/model'
import { Plugin, Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { AddMarkStep, RemoveMarkStep } from '@tiptap/pm/transform'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import StarterKit from '@tiptap/starter-kit'
import { deleteEmptyItem } from '../../lib/listItems'
import { plainLines } from '../../lib/pastedLines'
import { pasteWords } from '../../lib/pasteWords'
import { ParagraphCommands, wholeParagraphs } from '../../lib/selectedParagraphs'
import { emptyText, isSlideTextLink, type RichText } from '../model'
import { BehindLinks } from './behindLinks'
import { capitalsStyle } from './capitals'
import { lineDirection } from './direction'
import { LooksOfLevels } from './levels'
import { paragraphStyle } from './lineSize'
import { isBlankItem, listMarkStyle } from './listMarks'
import { ListLines } from './lists'
import { joinBelow, MovedLines } from './movedLines'
import { raisedStyle, raisedTag } from './raised'

/** What the style sheet goes by, besides the framework's own attributes. */
function lineLooks(doc: Node): DecorationSet {
  const decorations: Decoration[] = []
  doc.descendants((node, at) => {
    const isItem = node.type.name === 'listItem'
    const json = (isItem || node.type.name === 'paragraph') && node.toJSON()
    const looks = json && {
      dir: lineDirection(json),
      style: isItem ? listMarkStyle(json) : paragraphStyle(json),
      ...(isBlankItem(json) && { 'data-blank': '' }),
    }
    if (looks) decorations.push(Decoration.node(at, at + node.nodeSize, looks))
    const numbers = node.type.name === 'orderedList' && node.attrs.type
    if (numbers) decorations.push(Decoration.node(at, at + node.nodeSize, { 'data-numbers': numbers }))
    return !node.isTextblock
  })
  return DecorationSet.create(doc, decorations)
}

/** Under a name of its own in the clipboard: what comes from other programs goes by its words. */
const ParagraphLooks = Extension.create({
  name: 'paragraphLooks',
  addGlobalAttributes: () => [
    {
      types: ['paragraph'],
      attributes: {
        dir: {
          default: null,
          parseHTML: element => element.dataset.dir,
          renderHTML: ({ dir }) => (dir ? { 'data-dir': dir } : {}),
        },
        bullet: {
          default: null,
          parseHTML: element => element.dataset.bullet || null,
          renderHTML: ({ bullet }) => ({ 'data-bullet': bullet ?? '' }),
        },
        room: {
          default: null,
          parseHTML: element => element.dataset.room,
          renderHTML: ({ room }) => (room ? { 'data-room': room } : {}),
        },
      },
    },
  ],
  addProseMirrorPlugins: () => [new Plugin({ props: { decorations: ({ doc }) => lineLooks(doc) } })],
})

/** The least important: so it stands inside the marks that give its letters their size. */
const Raised = Mark.create({
  name: 'raised',
  priority: 1,
  addAttributes: () => ({
    by: {
      default: 30,
      parseHTML: element => Number(element.dataset.raised) || (element.matches('sub') ? -25 : 30),
    },
  }),
  // The number of a note stays behind, as the note does.
  parseHTML: () => [
    { tag: '[data-note-ref]', ignore: true },
    { tag: 'sup' },
    { tag: 'sub' },
    { style: 'vertical-align=super', attrs: { by: 30 } },
    { style: 'vertical-align=sub', attrs: { by: -25 } },
  ],
  renderHTML: ({ mark: { attrs } }) => [
    raisedTag(attrs.by),
    { 'data-raised': attrs.by, style: raisedStyle(attrs.by) },
    0,
  ],
})

const Capitals = Mark.create({
  name: 'capitals',
  addAttributes: () => ({ kind: { default: 'small', parseHTML: element => element.dataset.capitals } }),
  parseHTML: () => [{ tag: 'span[data-capitals]' }],
  renderHTML: ({ mark: { attrs } }) => [
    'span',
    { 'data-capitals': attrs.kind, style: capitalsStyle(attrs.kind) },
    0,
  ],
})

/** There are no tables in slide text, and the cells of a pasted one would run together: "12" and "34" as 1234. */
const TablesAsText = Extension.create({
  name: 'tablesAsText',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handlePaste(view, { clipboardData }) {
          const text = clipboardData?.getData('text/plain')
          if (!text || !/<table\b/i.test(clipboardData!.getData('text/html'))) return false
          return view.pasteText(text.replace(/\r?\n$/, '')) // spreadsheets end the last row too
        },
      },
    }),
  ],
})

/** A line for each paragraph and item. */
const textIn = ({ content }: Slice) => content.textBetween(0, content.size, '\n', '\n')

const PlainPaste = Extension.create({
  name: 'plainPaste',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        clipboardTextParser: (text, $at, _isPlain, { state }) =>
          new Slice(Fragment.from(plainLines(text, $at, state)), 1, 1),
        clipboardTextSerializer: textIn,
        handlePaste: pasteWords(textIn),
      },
    }),
  ],
})

/** Heard after the lists' keys. The browser would take the keyboard out of the open box, and the next letters with it. */
const TabStays = Extension.create({
  name: 'tabStays',
  priority: 50,
  addKeyboardShortcuts: () => ({
    Tab: ({ editor }) =>
      editor.isActive('listItem') ||
      !editor.state.selection.$from.sameParent(editor.state.selection.$to) || // a tab in place of several lines
      editor.commands.command(({ tr }) => !!tr.insertText('\t')),
    'Shift-Tab': () => true,
  }),
})

/** Before the framework's own keys, which give the points below another level, and take a main one out of its list. */
const ItemKeys = Extension.create({
  name: 'itemKeys',
  priority: 110,
  addKeyboardShortcuts() {
    const leave = () => {
      const { state, view } = this.editor
      const left = deleteEmptyItem(state)
      if (left) view.dispatch(left.scrollIntoView())
      return left !== null
    }
    return {
      Backspace: leave,
      Delete: () => leave() || this.editor.commands.command(({ tr }) => joinBelow(tr)),
      'Shift-Tab': () => this.editor.commands.raiseItems() || this.editor.isActive('listItem'),
    }
  },
})

/** All the text, as a selection of letters: commands on lists find no list around a selection of the document itself. */
export const allOf = (doc: Node): Selection =>
  wholeParagraphs(Selection.atStart(doc).$from, Selection.atEnd(doc).$to)

/** The list that a text begins with, with nothing in it but the looks of its first line. */
function emptyList({ firstChild: list }: Node): Node | null {
  const [item, line] = [list?.firstChild, list?.firstChild?.firstChild]
  if (!list || !item || !line?.isTextblock) return null
  return list.type.create(list.attrs, item.type.create(item.attrs, line.type.create(line.attrs)))
}

const AllLines = Extension.create({
  name: 'allLines',
  addKeyboardShortcuts() {
    return {
      'Mod-a': ({ editor: { commands } }) => commands.command(({ tr }) => !!tr.setSelection(allOf(tr.doc))),
    }
  },
})

/**
 * What is typed over a whole list, or after it was emptied, is an item of it. The framework would begin a new text, and has done so by
 * now where the list had one item.
 */
const ListStays = Extension.create({
  name: 'listStays',
  priority: 50,
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, { doc: before }, { doc, tr }) {
        const isTakenOver = transactions.some(transaction => transaction.getMeta('preventUpdate'))
        const isEmptied = !!before.textContent && !doc.textContent && !!doc.firstChild?.isTextblock
        const list = isEmptied && !isTakenOver && emptyList(before)
        if (!list) return null
        tr.replaceWith(0, doc.content.size, list).setMeta('preventClearDocument', true)
        return tr.setSelection(TextSelection.atStart(tr.doc))
      },
    }),
  ],
})

const changesLooks = ({ steps, selectionSet, storedMarksSet }: Transaction) =>
  steps.length > 0 &&
  !selectionSet &&
  !storedMarksSet &&
  steps.every(step => step instanceof AddMarkStep || step instanceof RemoveMarkStep)

/** The next letters look as chosen, or as the line above, also when an address before them has just become a link. */
const LooksStay = Extension.create({
  name: 'looksStay',
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, before, { storedMarks, tr }) {
        const own = transactions.filter(transaction => !changesLooks(transaction))
        const chosen = own.length ? own.at(-1)!.storedMarks : before.storedMarks
        return !storedMarks && chosen ? tr.setStoredMarks(chosen) : null
      },
    }),
  ],
})

/** The link extension asks about a typed domain before it has put the scheme in front. */
const isBareAddress = (text: string) => /^[^\s:/#]+\.[^\s:/]+(:\d+)?([/?#]|$)/.test(text)

let extensions: Extensions | undefined

export function textExtensions(): Extensions {
  extensions ??= [
    StarterKit.configure({
      blockquote: false,
      code: false,
      codeBlock: false,
      heading: false,
      horizontalRule: false,
      trailingNode: false,
      undoRedo: false, // the deck's undo covers the letters too
      link: {
        openOnClick: false,
        autolink: true,
        defaultProtocol: 'https',
        HTMLAttributes: { target: null, rel: null },
        isAllowedUri: address => isSlideTextLink(address ?? '') || isBareAddress(address ?? ''),
      },
    }),
    TextStyle,
    Color,
    FontFamily,
    FontSize,
    Highlight.configure({ multicolor: true }),
    Raised,
    Capitals,
    TextAlign.configure({ types: ['paragraph'] }),
    ParagraphCommands,
    ListLines,
    MovedLines,
    ParagraphLooks,
    TablesAsText,
    PlainPaste,
    TabStays,
    ItemKeys,
    AllLines,
    ListStays,
    LooksStay,
    BehindLinks,
    LooksOfLevels,
  ]
  return extensions
}

/** Runs a command over the whole of a text that is not being typed in. */
export function changeAll(text: RichText | undefined, command: (editor: Editor) => unknown): RichText {
  const editor = new Editor({ extensions: textExtensions(), content: text ?? emptyText() })
  try {
    editor.view.dispatch(editor.state.tr.setSelection(allOf(editor.state.doc)))
    command(editor)
    return editor.getJSON() as RichText
  } finally {
    editor.destroy()
  }
}
