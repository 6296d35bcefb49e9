// The outline view: the same document with every top-level block shown by its level. Its state is the editor's own.
import { type Editor, Extension } from '@tiptap/core'
import { type EditorState, Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import { mappingOf } from '../positions'
import { BODY_TEXT, sectionEnd, selectedBlocks, type TopBlock, topBlocks } from './model/outline'

/**
 * Treated as immutable: a change makes a new object, and an unchanged one is passed on as it is.
 * The cache of decorations relies on that identity.
 */
export interface OutlineState {
  on: boolean
  showLevel: number // headings up to this level; 7 shows all, and body text
  firstLineOnly: boolean
  formatting: boolean
  /**
   * Each is the place right before a top-level heading, in the document of the same editor state.
   */
  collapsed: readonly number[] // positions of collapsed headings
}

const ALL_LEVELS = 7
const INITIAL: OutlineState = {
  on: false,
  showLevel: ALL_LEVELS,
  firstLineOnly: false,
  formatting: true,
  collapsed: [],
}

export const outlineKey = new PluginKey<OutlineState>('outline')

/**
 * Returns the very same object when a transaction brings no patch and cannot have moved a
 * collapsed heading, so typing with nothing collapsed makes no new state.
 */
function nextState(tr: Transaction, state: OutlineState): OutlineState {
  const patch: Partial<OutlineState> | undefined = tr.getMeta(outlineKey)
  if (!patch && !(tr.docChanged && state.collapsed.length)) return state
  // Positions in a patch are not mapped, so they must already fit the document after the
  // transaction. Without them, the known ones move along with the edit.
  const collapsed = patch?.collapsed ?? moveCollapsed(tr, state.collapsed)
  // Drops positions where no top-level heading starts any more, for instance when a collapsed
  // heading was turned into a paragraph.
  return { ...state, ...patch, collapsed: collapsed.filter(pos => startsHeading(tr, pos)) }
}

/**
 * Mapping to the right keeps a position with its heading when something is put directly before it:
 * with a heading at 10 and a block of size 5 inserted there, it becomes 15.
 */
function moveCollapsed(tr: Transaction, collapsed: readonly number[]): number[] {
  const mapping = mappingOf(tr)
  // A heading is gone when the place inside it is; a new level or new words leave it where it is.
  return collapsed.filter(pos => !mapping.mapResult(pos + 1).deletedAcross).map(pos => mapping.map(pos, 1))
}

function startsHeading({ doc }: Transaction, pos: number): boolean {
  // The bound is checked first, because `resolve` throws past the end. Depth 0 rules out headings
  // nested in other blocks.
  return pos < doc.content.size && doc.resolve(pos).depth === 0 && doc.nodeAt(pos)?.type.name === 'heading'
}

export const OutlineView = Extension.create({
  name: 'outlineView',
  addProseMirrorPlugins: () => [
    new Plugin<OutlineState>({
      key: outlineKey,
      state: { init: () => INITIAL, apply: nextState },
      props: { decorations, handleDOMEvents: { mousedown: pressSymbol } },
      view: () => ({ update: numberSymbols }),
    }),
  ],
})

/** Whether body text is left out everywhere. */
export const hidesText = ({ showLevel }: OutlineState): boolean => showLevel < ALL_LEVELS

export function outlineState(editor: Editor): OutlineState {
  return outlineKey.getState(editor.state) ?? INITIAL
}

/**
 * Merges a patch into the state, outside the undo history, then mirrors two of its settings as
 * classes on the shell around the editor.
 */
export function setOutline(editor: Editor, patch: Partial<OutlineState>): void {
  if (editor.isDestroyed) return
  editor.view.dispatch(editor.state.tr.setMeta(outlineKey, patch).setMeta('addToHistory', false))
  // Read after the dispatch, so the classes follow the merged state and not only the patch.
  const { on, firstLineOnly, formatting } = outlineState(editor)
  const shell = editor.view.dom.closest('.editor-shell')
  shell?.classList.toggle('ol-first-line', on && firstLineOnly)
  shell?.classList.toggle('ol-plain', on && !formatting)
}

/** Without a wanted state the heading's state flips. */
export function toggleCollapsed(
  state: EditorState,
  dispatch: (tr: Transaction) => void,
  pos: number,
  wanted?: boolean,
): void {
  const collapsed = outlineKey.getState(state)?.collapsed ?? []
  const isCollapsed = collapsed.includes(pos)
  // Without a wanted state this compares a value with its opposite, so it never returns here. With
  // one, nothing is dispatched if the heading is already so.
  if (isCollapsed === (wanted ?? !isCollapsed)) return
  const next = isCollapsed ? collapsed.filter(other => other !== pos) : [...collapsed, pos]
  dispatch(state.tr.setMeta(outlineKey, { collapsed: next }).setMeta('addToHistory', false))
}

/** The heading of the first block that the selection touches, or the nearest one above it. */
export function headingAtCursor(state: EditorState): TopBlock | undefined {
  const blocks = topBlocks(state.doc)
  const first = selectedBlocks(blocks, state.selection)[0]
  // The slice includes the touched block itself, so a heading under the cursor wins over those
  // above it. Body text before the first heading gives undefined.
  return first && blocks.slice(0, first.index + 1).findLast(({ level }) => level !== BODY_TEXT)
}

export function expandCollapse(editor: Editor, collapse: boolean): void {
  const heading = headingAtCursor(editor.state)
  if (heading) toggleCollapsed(editor.state, editor.view.dispatch, heading.pos, collapse)
}

/**
 * One set per state object, good only for the document it was drawn for. Moving the cursor changes
 * neither, so the set is reused.
 */
const drawn = new WeakMap<OutlineState, { doc: EditorState['doc']; set: DecorationSet }>()

function decorations(state: EditorState): DecorationSet | null {
  const outline = outlineKey.getState(state)
  if (!outline?.on) return null
  const known = drawn.get(outline)
  if (known?.doc === state.doc) return known.set
  const set = DecorationSet.create(state.doc, outlineDecorations(topBlocks(state.doc), outline))
  drawn.set(outline, { doc: state.doc, set })
  return set
}

/** Indexes of the blocks that are left out: under collapsed headings, or deeper than the levels shown. */
export function hiddenBlocks(blocks: readonly TopBlock[], outline: OutlineState): ReadonlySet<number> {
  const { collapsed, showLevel } = outline
  const isCut = hidesText(outline)
  const hidden = new Set<number>()
  const closed = new Set(collapsed)
  // Nested sections need the maximum: if block 0 hides up to 5 and a collapsed heading at 2 ends
  // at 4, block 4 must stay hidden.
  let hiddenUpTo = 0 // index past the last block under a collapsed heading
  for (const { pos, level, index } of blocks) {
    const tooDeep = isCut && (level === BODY_TEXT || level > showLevel)
    // Tested before this block's own section is added, so a collapsed heading stays visible
    // itself.
    if (index < hiddenUpTo || tooDeep) hidden.add(index)
    if (closed.has(pos)) hiddenUpTo = Math.max(hiddenUpTo, sectionEnd(blocks, index))
  }
  return hidden
}

function outlineDecorations(blocks: readonly TopBlock[], outline: OutlineState): Decoration[] {
  const result: Decoration[] = []
  const collapsed = new Set(outline.collapsed)
  const hidden = hiddenBlocks(blocks, outline)
  let lastLevel = 0
  for (const block of blocks) {
    const { node, pos, level, index } = block
    const isHeading = level !== BODY_TEXT
    const end = isHeading ? sectionEnd(blocks, index) : index + 1
    const isParent = end > index + 1
    const isCollapsed = isHeading && collapsed.has(pos)
    if (isHeading) lastLevel = level
    const classes = ['ol-block', isHeading ? `ol-h${level}` : 'ol-body']
    if (isParent) classes.push('ol-parent')
    if (isCollapsed) classes.push('ol-collapsed')
    if (hidden.has(index)) classes.push('ol-hidden')
    // Body text sits one step deeper than its heading: under level 2 the heading gets 1 and its
    // text 2. Before any heading it gets 0.
    const indent = isHeading ? level - 1 : lastLevel
    result.push(
      Decoration.node(pos, pos + node.nodeSize, {
        class: classes.join(' '),
        style: `--ol-indent: ${indent}`,
      }),
    )
    // Hidden text blocks get a symbol too, so symbols and text blocks match one to one in order,
    // which `numberSymbols` needs.
    if (!node.isTextblock) continue
    const kind = isParent ? 'parent' : isHeading ? 'heading' : 'body'
    result.push(
      Decoration.widget(pos + 1, () => symbol(kind, pos), {
        side: -1,
        key: `outline-${level}-${isParent}-${isCollapsed}`,
        ignoreSelection: true,
      }),
    )
  }
  return result
}

function symbol(kind: string, pos: number): HTMLElement {
  const element = document.createElement('span')
  element.className = `ol-symbol ol-sym-${kind}`
  element.dataset.pos = String(pos)
  element.setAttribute('aria-hidden', 'true')
  return element
}

/** Symbols stay on screen while blocks above them grow: their positions follow. */
function numberSymbols(view: EditorView, before: EditorState): void {
  if (!outlineKey.getState(view.state)?.on || view.state.doc === before.doc) return
  const symbols = view.dom.querySelectorAll<HTMLElement>('.ol-symbol')
  topBlocks(view.state.doc)
    .filter(({ node }) => node.isTextblock)
    .forEach(({ pos }, i) => {
      // Written only where it differs, to leave the other elements untouched.
      if (symbols[i] && symbols[i].dataset.pos !== String(pos)) symbols[i].dataset.pos = String(pos)
    })
}

function pressSymbol(view: EditorView, event: MouseEvent): boolean {
  const pressed = (event.target as Element | null)?.closest?.<HTMLElement>('.ol-sym-parent')
  if (!pressed) return false
  // Keeps the press from placing the cursor; returning true also stops the editor's own handling.
  event.preventDefault()
  toggleCollapsed(view.state, view.dispatch, Number(pressed.dataset.pos))
  return true
}
