// Text input through the browser's EditContext: it hands over what was typed and leaves the page alone, which takes
// half the time of native editing. Where it is missing or switched off, native input stays.
import { type Editor, Extension } from '@tiptap/core'
import type { Node, ResolvedPos } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, type Selection, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { readCaret } from '../../lib/browserCaret'
import { bookmarksAt } from '../schema'
import { deleteForWords } from './acrossTables'
import { besideKept } from './breakKeys'
import { deleteAtCaret, deleteSelected } from './deletion'
import { emptiedCells } from './emptiedCells'
import { insertTyped } from './insertTyped'
import { makingRoom } from './typedOver'

declare module '@tiptap/core' {
  interface Storage {
    textInput: { viaContext: boolean }
  }
}

interface InputOptions {
  /** False for native input from the start. */
  viaContext: boolean
}

const key = new PluginKey('textInput')
const connections = new WeakMap<EditorView, Connection>()

export const TextInput = Extension.create<InputOptions, { viaContext: boolean }>({
  name: 'textInput',
  addOptions: () => ({ viaContext: true }),
  addStorage() {
    return { viaContext: this.options.viaContext }
  },
  addProseMirrorPlugins() {
    const { storage } = this
    return [
      new Plugin({
        key,
        view(view) {
          const update = () => {
            const connection = connections.get(view)
            if (!storage.viaContext || !view.editable || typeof EditContext === 'undefined')
              connection?.close()
            else if (connection) connection.sync()
            else connections.set(view, new Connection(view, new EditContext()))
          }
          update()
          return { update, destroy: () => connections.get(view)?.close() }
        },
        props: {
          handleKeyDown: (view, event) => connections.has(view) && goToLineEdge(view, event),
          handleDOMEvents: {
            keydown(view) {
              // A press or a key moves the browser's own caret, and word of it may come after the next letter.
              if (connections.has(view) && !isComposing(view)) readCaret(view)
              return false
            },
            beforeinput(view, event) {
              if (!connections.has(view) || !deleteAtCaret(view, event.inputType)) return false
              event.preventDefault()
              return true
            },
          },
        },
      }),
    ]
  },
})

/** Home and End at once: the framework, still busy with a press, would put the browser's caret back where that was. */
function goToLineEdge(view: EditorView, event: KeyboardEvent): boolean {
  const direction = { Home: 'backward', End: 'forward' }[event.key]
  const isPlain = !event.ctrlKey && !event.altKey && !event.metaKey
  const shown = view.dom.ownerDocument.getSelection()
  const { selection } = view.state
  if (!direction || !isPlain || !shown || !(selection instanceof TextSelection)) return false
  const { anchor, $head } = selection
  const letter = largeLetter($head.parent)
  const goTo = (offset: number) => {
    const head = $head.start() + offset
    const { tr } = view.state
    view.dispatch(tr.setSelection(TextSelection.create(tr.doc, event.shiftKey ? anchor : head, head)))
  }
  // For the browser the first line begins behind the letter, and the letter itself stands in the last one.
  if (direction === 'forward' && $head.parentOffset < letter) goTo(letter)
  else if (direction === 'forward' && event.shiftKey && startsLine(view)) goTo($head.parentOffset + 1)
  shown.modify(event.shiftKey ? 'extend' : 'move', direction, 'lineboundary')
  readCaret(view)
  const { $head: $edge } = view.state.selection
  if (direction === 'backward' && $edge.sameParent($head)) {
    // Where a line begins with letters that run against their paragraph, the browser takes the end of these for its start.
    const offset = lineStart(view, Math.min($edge.pos, $head.pos), $head.start())
    const start = offset <= letter ? 0 : offset
    if (start !== $edge.parentOffset) goTo(start)
  }
  if (direction === 'forward' && !event.shiftKey) {
    const blanks = blanksAtTurn($edge)
    if (blanks) goTo($edge.parentOffset - blanks)
  }
  view.dispatch(view.state.tr.scrollIntoView())
  if (direction === 'forward') lineEnds.set(view, view.state.selection)
  return true
}

/** Where End led last. */
const lineEnds = new WeakMap<EditorView, Selection>()

/**
 * The end of a line and the start of the next one are the same place in the text. Selected down to there, the browser takes
 * it for the end, and would stay; only after End it is.
 */
function startsLine(view: EditorView): boolean {
  const { selection } = view.state
  const { pos, parent, parentOffset } = selection.$head
  const isInside = parentOffset > 0 && parentOffset < parent.content.size
  return (
    isInside && lineEnds.get(view) !== selection && lineStart(view, pos, pos - parentOffset) === parentOffset
  )
}

/** A line that goes on below ends with a blank, behind which letters would be typed onto the next word. */
function blanksAtTurn({ parent, parentOffset }: ResolvedPos): number {
  const signOf = ({ type }: Node) => (type.spec.isPlace ? '' : type.name === 'hardBreak' ? '\n' : '\ufffc')
  const rest = parent.textBetween(parentOffset, parent.content.size, '', signOf)
  if (!rest || rest.startsWith('\n')) return 0
  return / *$/.exec(parent.textBetween(0, parentOffset, '', signOf))![0].length
}

type Sides = ReturnType<EditorView['coordsAtPos']>

/** Where the line that holds a position begins, counted from the start of its text block. */
function lineStart(view: EditorView, pos: number, blockStart: number): number {
  const here = view.coordsAtPos(pos, 1)
  const isIn = (a: Sides, b: Sides) => (a.top + a.bottom) / 2 > b.top && (a.top + a.bottom) / 2 < b.bottom
  let start = pos
  while (start > blockStart) {
    const before = view.coordsAtPos(start - 1, 1)
    if (!isIn(before, here) && !isIn(here, before)) break
    start--
  }
  return start - blockStart
}

/** How far the letter with which a text block begins reaches, where it stands as high as several lines; 0 without one. */
function largeLetter({ attrs, content }: Node): number {
  if (!attrs.dropCap) return 0
  const text = content.textBetween(0, content.size, '', '\ufffc')
  return /^\ufffc*\p{P}*[^\p{P}\s]\p{M}*\p{P}*/u.exec(text)?.[0].length ?? 0
}

/** Switches between the two ways of input while the editor is open. */
export function setInputViaContext(editor: Editor, viaContext: boolean): void {
  editor.storage.textInput.viaContext = viaContext
  if (!editor.isDestroyed) editor.view.dispatch(editor.state.tr.setMeta(key, viaContext))
}

/** Whether a word is being composed, by an input method or a dead key, whichever way input comes. */
export function isComposing(view: EditorView): boolean {
  return view.composing || (connections.get(view)?.composing ?? false)
}

/** One editor's context. It knows the text block around the caret and nothing else. */
class Connection {
  composing = false
  /** Where the context's text starts in the document. */
  private start = 0
  /** The caret as the context knows it. While composing, what others write moves only the editor's own. */
  private caret = 0
  /** The browser keeps a context alive that somebody listens to, and with it the whole screen. */
  private readonly listening = new AbortController()

  constructor(
    private readonly view: EditorView,
    private readonly context: EditContext,
  ) {
    const { signal } = this.listening
    context.addEventListener('textupdate', event => this.write(event), { signal })
    context.addEventListener(
      'compositionstart',
      () => {
        this.clearBlocks()
        this.composing = true
      },
      { signal },
    )
    context.addEventListener(
      'compositionend',
      () => {
        this.composing = false
        this.sync()
      },
      { signal },
    )
    context.addEventListener(
      'characterboundsupdate',
      ({ rangeStart, rangeEnd }) => this.showPlaces(rangeStart, rangeEnd),
      { signal },
    )
    view.dom.editContext = context
    this.sync()
  }

  close(): void {
    this.listening.abort()
    connections.delete(this.view)
    this.view.dom.editContext = null
  }

  sync(): void {
    if (this.composing) return
    const { context } = this
    const { text, start, from, to } = surroundings(this.view.state)
    this.start = start
    this.caret = to
    if (context.text !== text) context.updateText(0, context.text.length, text)
    if (context.selectionStart !== from || context.selectionEnd !== to) context.updateSelection(from, to)
  }

  /** The context knows one block alone, so the text that replaces more than that finds them gone. */
  private clearBlocks(): void {
    const { state } = this.view
    if (state.selection.empty || isInOneBlock(state)) return
    const { tr } = state
    const gone = () => (deleteForWords(tr) ? tr : deleteSelected(tr))
    this.view.dispatch(makingRoom(besideKept(state) ?? emptiedCells(state, true) ?? gone()))
    this.start = this.view.state.selection.from
  }

  private write(event: TextUpdateEvent): void {
    const { view } = this
    if (!this.composing && event.text) this.clearBlocks()
    const start = this.composing ? view.state.selection.to - this.caret : this.start
    const place = (offset: number, doc: Node) => Math.max(0, Math.min(start + offset, doc.content.size))
    const { doc } = view.state
    const [first, to] = [place(event.updateRangeStart, doc), place(event.updateRangeEnd, doc)]
    // Nobody means to type over bookmarks, and the first letter behind them gives its look.
    const kept = Math.min(bookmarksAt(doc.resolve(first)), to - first)
    const from = first + kept
    const insertion = () => {
      const tr = insertTyped(view.state.tr, event.text, from, to)
      const [anchor, head] = [event.selectionStart, event.selectionEnd].map(offset =>
        tr.doc.resolve(place(offset + kept, tr.doc)),
      )
      return tr.setSelection(TextSelection.between(anchor, head)).scrollIntoView()
    }
    this.caret = event.selectionEnd
    const isTaken =
      event.text !== '' &&
      !this.composing &&
      view.someProp('handleTextInput', handle => handle(view, from, to, event.text, insertion))
    if (!isTaken) view.dispatch(insertion())
    // An edit that was refused or changed on its way leaves the context with what the document says.
    this.sync()
  }

  /** Tells an input method where on screen the letters stand, so that its window opens beside them. */
  private showPlaces(from: number, to: number): void {
    const { view, context } = this
    const start = view.state.selection.to - this.caret
    const box = (pos: number) => {
      const { left, right, top, bottom } = view.coordsAtPos(Math.min(pos, view.state.doc.content.size))
      return new DOMRect(left, top, right - left, bottom - top)
    }
    context.updateControlBounds(view.dom.getBoundingClientRect())
    context.updateSelectionBounds(box(view.state.selection.to))
    context.updateCharacterBounds(
      from,
      Array.from({ length: to - from }, (_, i) => box(start + from + i)),
    )
  }
}

const isInOneBlock = ({ selection: { $from, $to } }: EditorState) =>
  $from.parent.isTextblock && $from.sameParent($to)

/** The text block of the caret, with one character for each object in it; nothing for any other selection. */
function surroundings(state: EditorState) {
  const { $from, from, to } = state.selection
  if (!isInOneBlock(state)) return { text: '', start: from, from: 0, to: 0 }
  const start = $from.start()
  return {
    text: $from.parent.textBetween(0, $from.parent.content.size, '', '\ufffc'),
    start,
    from: from - start,
    to: to - start,
  }
}
