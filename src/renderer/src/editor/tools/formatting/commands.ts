// The commands of text and paragraph formatting, as ribbon, keys and menus share them.

import type { ChainedCommands } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, Selection, type Transaction } from '@tiptap/pm/state'
import { highlighted, selectedParagraphs } from '../../../lib/selectedParagraphs'
import type { Command, EditorContext } from '../../actions'
import type { DocLayout } from '../../pageLayout/model/settings'
import {
  emptySideAt,
  followItems,
  INDENT_STEP,
  letteredSide,
  lettersOf,
  type Side,
  setBlockAttributes,
  sideOfLine,
} from '../../paragraph'
import { isSide, isSublist } from '../../schema/sides'
import { styleIdOf } from '../../styles/apply'
import { formattingMarksOn, selectParagraph, toggleFormattingMarks } from '../../text'
import { asOneStep } from '../../undo/steps'
import { type ListName, selectionLook } from './look'
import { deepenRows } from './rowNumbers'
import {
  alignIn,
  type Flag,
  setShown,
  shownLetters,
  shownLook,
  shows,
  stepSizes,
  styleLook,
} from './selectionLook'
import { clearFormatting, isPainting, nextSize, setSize, togglePainter } from './text'

/**
 * selectAll and selectParagraph go without this condition, as they only move the selection.
 */
const canEdit = ({ editor }: EditorContext) => editor.isEditable

/** A command that is one chain of the editor's own, with the focus back in the text. */
const chain = (steps: (chain: ChainedCommands, context: EditorContext) => ChainedCommands) => ({
  allowed: canEdit,
  // The steps receive the context when the command runs, not when it is defined, so they work with
  // the layout of that moment. One chain makes one transaction, and asOneStep keeps it apart from
  // the typing around it in the undo history.
  run: (context: EditorContext) =>
    asOneStep(context.editor, () => steps(context.editor.chain().focus(), context).run()),
})

/**
 * Only the presence of the key counts. The look lists a mark when all of the selected text has it,
 * so partly struck text does not light the button.
 */
const hasMark =
  (name: string) =>
  ({ editor }: EditorContext) =>
    name in selectionLook(editor.state).marks

/**
 * Gives changeIndent a function to ask about a single paragraph, since the selected ones may have
 * different styles. A style without an indent counts as 0.
 */
const indentIn = (layout: DocLayout) => (paragraph: PmNode) =>
  styleLook(styleIdOf(paragraph), layout).indent ?? 0

/** Bold, italic and underline belong to the style as much as to the text. */
const flag = (name: Flag) => ({
  allowed: canEdit,
  active: ({ editor, actions }: EditorContext) => shows(editor.state, actions.layout, name),
  run: ({ editor, actions }: EditorContext) => {
    // Decided before the chain runs, from what is shown and not from the marks alone: text that is
    // bold through its style is switched off by the first press.
    const on = !shows(editor.state, actions.layout, name)
    const set = ({ tr }: { tr: Transaction }) => setShown(tr, actions.layout, name, on)
    // Editor states are immutable and replaced by each applied transaction, so comparing the
    // reference later is enough to tell whether anything went through.
    const before = editor.state
    asOneStep(editor, () => editor.chain().focus().command(set).run())
    const isRefused = editor.state === before // as by protection, which says so itself
    // Three things must hold: it was being switched off, the change was applied, and it still
    // shows. Then it comes from the paragraph style, and without the message the button would seem
    // to do nothing.
    if (!on && !isRefused && shows(editor.state, actions.layout, name))
      actions.toast('الخط السفلي من نمط الفقرة. غيّره في جزء الأنماط.')
  },
})

/**
 * The mark named by `without` is removed in the same chain before the toggle, so subscript
 * replaces superscript in a single undo step and the two do not end up on the same text.
 */
const mark = (name: string, without?: string) => ({
  ...chain(steps => (without ? steps.unsetMark(without) : steps).toggleMark(name)),
  active: hasMark(name),
})

/** Items of lists move by a level. */
const indentBy = (by: 1 | -1) => {
  // Both steps run in one chain, whether or not the selection is in a list. A plain paragraph
  // moves by INDENT_STEP, counted with the indent of its style; the sign of `by` gives the
  // direction for both.
  const { allowed, run } = chain((steps, { actions }) =>
    steps.changeIndent(by * INDENT_STEP, indentIn(actions.layout)).changeItemLevel(by),
  )
  return {
    allowed,
    // Only deepening asks deepenRows first. When that answers true the command is done and just
    // the focus is returned; running the chain as well would indent a second time.
    run: (context: EditorContext) =>
      by > 0 && deepenRows(context) ? context.editor.view.focus() : run(context),
  }
}

/** By its first letter. Not by all of its text: that of a long list would be put together at every key. */
function listSide({ attrs, children }: PmNode): Side | null {
  // Items whose letters give no side, such as one holding only digits, are passed over. The first
  // that gives one decides for the whole list, and null is left for a list where none does.
  for (const item of children) {
    const side = letteredSide(attrs.dir, lettersOf(item))
    if (side) return side
  }
  return null
}

/** Where a paragraph stands that nobody aligned: at the side where it starts, an item beside its bullet. */
function startSide({ doc, selection }: EditorState): 'left' | 'right' {
  const { $from: $start } = highlighted(selection)
  const $from = $start.parent.isTextblock ? $start : Selection.near($start).$from // all of the text is selected
  // The ancestors from the inside out, without the document itself. For a paragraph in an item of
  // a list at the top, the depth is 3 and the array holds paragraph, item, list.
  const around = Array.from({ length: $from.depth }, (_, i) => $from.node($from.depth - i))
  // The nearest list that can answer: one with a direction of its own, or one that is not a
  // sublist. A sublist without a direction is skipped, so that its outer list decides. The next
  // entry in `around` is the direct parent; a list at the top has none, hence the empty name.
  const list = around.find(
    ({ type, attrs }, i) =>
      /List$/.test(type.name) && (isSide(attrs.dir) || !isSublist(type.name, around[i + 1]?.type.name ?? '')),
  )
  const isLine = !list && $from.parent.isTextblock
  // A paragraph outside lists is judged as a line of the document. In a list the first letters
  // decide, and emptySideAt steps in only when there are none to go by.
  const side = isLine
    ? sideOfLine(doc, $from.before())
    : ((list && listSide(list)) ?? emptySideAt(doc, $from.pos))
  return side === 'rtl' ? 'right' : 'left'
}

const align = (side: string) => ({
  inNotes: true,
  ...chain(steps => steps.setTextAlign(side)),
  // An alignment that is set, by the paragraph or its style, goes before the side where the text
  // starts. As startSide gives only left or right, the buttons for centred and justified light up
  // only when that was really chosen.
  active: ({ editor: { state }, actions }: EditorContext) =>
    (shownLook(state, actions.layout).align ?? startSide(state)) === side,
})

const direction = (dir: 'rtl' | 'ltr') => {
  const active = ({ editor }: EditorContext) => selectionLook(editor.state).block.dir === dir
  // Stricter than what lights the button: each selected paragraph must have the direction before a
  // press takes it away. In a mixed selection the first press gives it to the rest, the second
  // returns them to "auto".
  const isTurned = ({ editor }: EditorContext) =>
    selectedParagraphs(editor.state.selection).every(({ node }) => node.attrs.dir === dir)
  const turned = (context: EditorContext) => ({ dir: isTurned(context) ? 'auto' : dir })
  return {
    ...chain((steps, context) =>
      steps.command(({ tr }) => setBlockAttributes(tr, turned(context), alignIn(context.actions.layout))),
    ),
    active,
  }
}

const inList =
  (name: string) =>
  ({ editor }: EditorContext) =>
    selectionLook(editor.state).list === name

/** After a list was made: says why the headings among the selected paragraphs are not in it. */
export function explainHeadings({ editor, actions }: EditorContext): void {
  const lines = selectedParagraphs(editor.state.selection)
  const headings = lines.filter(({ node }) => node.type.name === 'heading')
  // A numbered heading has its own advice and is asked for first, so a selection with both kinds
  // of heading brings one message, not two.
  if (headings.some(({ node }) => node.attrs.numbered))
    actions.toast('يبدأ ترقيم العناوين من الرقم الذي تكتبه مع نقطة ومسافة أمام أولها.')
  else if (headings.length) actions.toast('العناوين لا تدخل في القوائم، وإلا خرجت من جدول المحتويات.')
}

const list = (name: ListName, steps: (chain: ChainedCommands) => ChainedCommands) => {
  // followItems belongs to the same chain as the toggle, so it sees the list already made and is
  // undone together with it.
  const toggle = chain(start => steps(start).command(followItems))
  return {
    allowed: canEdit,
    active: inList(name),
    run: (context: EditorContext) => {
      toggle.run(context)
      explainHeadings(context)
    },
  }
}

const resize = (step: 1 | -1) => ({
  allowed: canEdit,
  run: ({ editor, actions }: EditorContext) => {
    const { size } = shownLetters(editor.state, actions.layout)
    // A null size, as with mixed sizes, passes through as null, so setSize is not called. At
    // either end of the sizes nextSize gives undefined and nothing changes either.
    const next = size && nextSize(size, step)
    if (next) setSize(editor, next)
    // One common size has been dealt with by now, even when there was no further step to take.
    // Only mixed sizes go on to stepSizes, where each piece of text moves from its own size.
    if (size !== null) return
    const set = ({ tr }: { tr: Transaction }) => stepSizes(tr, actions.layout, step)
    asOneStep(editor, () => editor.chain().focus().command(set).run())
  },
})

/**
 * The spread comes last in an entry and brings allowed, run and, where there is one, active. `as
 * const satisfies` checks the entries against Command yet keeps their exact keys and ids for those
 * who import them.
 */
export const TEXT_COMMANDS = {
  bold: { id: 'bold', label: 'عريض', icon: 'bold', keys: ['Ctrl+B'], ...flag('bold') },
  italic: { id: 'italic', label: 'مائل', icon: 'italic', keys: ['Ctrl+I'], ...flag('italic') },
  underline: { id: 'underline', label: 'تحته خط', icon: 'underline', keys: ['Ctrl+U'], ...flag('underline') },
  strike: { id: 'strike', label: 'يتوسطه خط', icon: 'strike', ...mark('strike') },
  subscript: {
    id: 'subscript',
    label: 'منخفض',
    en: 'Subscript',
    icon: 'subscript',
    ...mark('subscript', 'superscript'),
  },
  superscript: {
    id: 'superscript',
    label: 'مرتفع',
    en: 'Superscript',
    icon: 'superscript',
    ...mark('superscript', 'subscript'),
  },
  growFont: {
    id: 'growFont',
    label: 'تكبير الخط',
    icon: 'font-grow',
    keys: ['Ctrl+]'],
    inNotes: true,
    ...resize(1),
  },
  shrinkFont: {
    id: 'shrinkFont',
    label: 'تصغير الخط',
    icon: 'font-shrink',
    keys: ['Ctrl+['],
    inNotes: true,
    ...resize(-1),
  },
  clearFormatting: {
    id: 'clearFormatting',
    label: 'مسح التنسيق',
    icon: 'clear-format',
    allowed: canEdit,
    run: ({ editor }) => clearFormatting(editor),
  },
  formatPainter: {
    id: 'formatPainter',
    label: 'نسخ التنسيق',
    icon: 'painter',
    allowed: canEdit,
    active: ({ editor }) => isPainting(editor),
    run: ({ editor }) => togglePainter(editor),
  },
  fontDialog: {
    id: 'fontDialog',
    label: 'الخط…',
    icon: 'font',
    keys: ['Ctrl+D'],
    allowed: canEdit,
    run: ({ actions }) => actions.openDialog('font'),
  },
  selectAll: {
    id: 'selectAll',
    label: 'تحديد الكل',
    icon: 'select-all',
    run: ({ editor }) => editor.chain().focus().selectAll().run(),
  },
  selectParagraph: {
    id: 'selectParagraph',
    label: 'تحديد الفقرة',
    icon: 'select',
    // selectParagraph is not part of a chain here, so the focus has to be given back separately.
    run: ({ editor }) => {
      selectParagraph(editor)
      editor.view.focus()
    },
  },
} as const satisfies Record<string, Command>

export const PARAGRAPH_COMMANDS = {
  bullets: {
    id: 'bullets',
    label: 'تعداد نقطي',
    icon: 'bullets',
    ...list('bulletList', steps => steps.toggleBulletList()),
  },
  numbers: {
    id: 'numbers',
    label: 'تعداد رقمي',
    icon: 'numbers',
    ...list('orderedList', steps => steps.toggleOrderedList()),
  },
  tasks: {
    id: 'tasks',
    label: 'قائمة مهام',
    icon: 'checklist',
    ...list('taskList', steps => steps.toggleTaskList()),
  },
  outdent: {
    id: 'outdent',
    label: 'إنقاص المسافة البادئة',
    icon: 'outdent',
    ...indentBy(-1),
  },
  indent: {
    id: 'indent',
    label: 'زيادة المسافة البادئة',
    icon: 'indent',
    ...indentBy(1),
  },
  formattingMarks: {
    id: 'formattingMarks',
    label: 'إظهار علامات التنسيق',
    icon: 'marks',
    keys: ['Ctrl+Shift+8'],
    active: ({ editor }) => formattingMarksOn(editor),
    run: ({ editor }) => toggleFormattingMarks(editor),
  },
  alignRight: {
    id: 'alignRight',
    label: 'محاذاة لليمين',
    icon: 'align-right',
    keys: ['Ctrl+R'],
    ...align('right'),
  },
  alignCenter: {
    id: 'alignCenter',
    label: 'توسيط',
    icon: 'align-center',
    keys: ['Ctrl+E'],
    ...align('center'),
  },
  alignLeft: {
    id: 'alignLeft',
    label: 'محاذاة لليسار',
    icon: 'align-left',
    keys: ['Ctrl+L'],
    ...align('left'),
  },
  justify: { id: 'justify', label: 'ضبط', icon: 'justify', keys: ['Ctrl+J'], ...align('justify') },
  rightToLeft: { id: 'rightToLeft', label: 'من اليمين لليسار', icon: 'rtl', ...direction('rtl') },
  leftToRight: { id: 'leftToRight', label: 'من اليسار لليمين', icon: 'ltr', ...direction('ltr') },
  paragraphDialog: {
    id: 'paragraphDialog',
    label: 'فقرة…',
    icon: 'text-lines',
    allowed: canEdit,
    run: ({ actions }) => actions.openDialog('paragraph'),
  },
} as const satisfies Record<string, Command>

/**
 * In the order of declaration, which is all that is left of the two objects: the keys are dropped,
 * so whoever looks a command up in this list has to go by its id.
 */
export const FORMAT_COMMANDS: readonly Command[] = [
  ...Object.values(TEXT_COMMANDS),
  ...Object.values(PARAGRAPH_COMMANDS),
]
