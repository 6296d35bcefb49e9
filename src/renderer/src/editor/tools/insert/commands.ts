// The commands of the Insert tab.

import { NEW_DRAWINGS, newWordArt } from '../../../insertDialogs'
import type { Command, EditorContext } from '../../actions'
import { breakPage } from '../../actions/pageBreak'
import { selectionLook } from '../formatting/look'
import { askLink } from './link'
import { dateTime } from './text'
import { askVideo } from './video'

const canEdit = ({ editor }: EditorContext) => editor.isEditable

/**
 * The part that the drawing commands share, spread into their entries below. `NEW_DRAWINGS[kind]`
 * is read when the command runs, and a kind that is no key there does not compile.
 */
const opens = (kind: keyof typeof NEW_DRAWINGS) => ({
  allowed: canEdit,
  run: ({ actions }: EditorContext) => actions.openDrawing(NEW_DRAWINGS[kind]),
})

/**
 * The selected words become the text to start from. Blocks are joined by a blank, so "one" and
 * "two" from two paragraphs give "one two"; objects without text add nothing, and a bare caret
 * gives an empty text.
 */
function openWordArt({ editor, actions }: EditorContext): void {
  const { doc, selection } = editor.state
  actions.openDrawing(newWordArt(doc.textBetween(selection.from, selection.to, ' ', '')))
}

/**
 * `satisfies` checks the entries against `Command`, while `as const` keeps their ids as literal
 * types, which an annotation would widen.
 */
export const INSERT_COMMANDS = {
  blankPage: {
    id: 'blankPage',
    label: 'صفحة فارغة',
    icon: 'blank-page',
    allowed: canEdit,
    // Differs from `pageBreak` in the second argument alone: 2 here, 1 there.
    run: context => breakPage(context, 2),
  },
  pageBreak: {
    id: 'pageBreak',
    label: 'فاصل صفحات',
    icon: 'page-break',
    keys: ['Ctrl+Enter'],
    allowed: canEdit,
    run: context => breakPage(context, 1),
  },
  link: {
    id: 'link',
    label: 'رابط',
    icon: 'link',
    keys: ['Ctrl+K'],
    inNotes: true,
    allowed: canEdit,
    // Asks whether the mark is there at all, whatever its value.
    active: ({ editor }) => 'link' in selectionLook(editor.state).marks,
    run: ({ editor, actions }) => askLink(editor, actions.dialogs),
  },
  icon: { id: 'icon', label: 'أيقونات', icon: 'icons', ...opens('icon') },
  smartArt: { id: 'smartArt', label: 'SmartArt', icon: 'smartart', ...opens('smartart') },
  chart: { id: 'chart', label: 'مخطط', icon: 'chart', ...opens('chart') },
  equation: { id: 'equation', label: 'معادلة', icon: 'equation', ...opens('equation') },
  signatureLine: { id: 'signatureLine', label: 'سطر توقيع', icon: 'signature', ...opens('signature') },
  wordArt: { id: 'wordArt', label: 'WordArt', icon: 'wordart', allowed: canEdit, run: openWordArt },
  onlineVideo: {
    id: 'onlineVideo',
    label: 'فيديو عبر الإنترنت',
    icon: 'video',
    allowed: canEdit,
    run: askVideo,
  },
  dateTime: { id: 'dateTime', label: 'التاريخ والوقت', icon: 'date', allowed: canEdit, run: dateTime },
} as const satisfies Record<string, Command>
