// Up and Down keep to the column in which they began. The browser forgets it when a script selects anything, be it what is
// selected already: so the framework does where a line begins with an underlined word, whose start it takes for another
// place than that of the line.
import { Extension } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

type Ends = Pick<Selection, 'anchorNode' | 'anchorOffset' | 'focusNode' | 'focusOffset'>

/** What the framework compares its selection with, and then writes it. */
interface ScreenSelection {
  sync(force?: boolean): void
  readRange(): Ends
}

/** In front of the underlined word that begins there. */
function inFront(node: Node | null, offset: number): [Node | null, number] {
  let around = node?.nodeType === Node.TEXT_NODE && !offset ? node.parentElement : null
  // What was drawn before and is gone keeps the name, without a value.
  while (around && !Reflect.get(around, 'pmViewDesc')) around = around.parentElement
  const drawn: PmNode | undefined = around && Reflect.get(around, 'pmViewDesc').node
  const parent = drawn?.isText && around?.parentNode
  return parent ? [parent, [...parent.childNodes].indexOf(around!)] : [node, offset]
}

/** Gives the function that ends it. */
function keepColumn(view: EditorView): () => void {
  const screen: ScreenSelection = Reflect.get(view, 'domSel')
  const { sync, readRange } = screen
  const readAsBefore = () => Reflect.deleteProperty(screen, 'readRange')
  screen.sync = force => {
    // Only for the comparison, which comes first.
    screen.readRange = () => {
      readAsBefore()
      const range = readRange.call(screen)
      const [anchorNode, anchorOffset] = inFront(range.anchorNode, range.anchorOffset)
      const [focusNode, focusOffset] = inFront(range.focusNode, range.focusOffset)
      return { anchorNode, anchorOffset, focusNode, focusOffset }
    }
    sync.call(screen, force)
    readAsBefore()
  }
  return () => Reflect.deleteProperty(screen, 'sync')
}

export const KeptColumn = Extension.create({
  name: 'keptColumn',
  addProseMirrorPlugins: () => [new Plugin({ view: view => ({ destroy: keepColumn(view) }) })],
})
