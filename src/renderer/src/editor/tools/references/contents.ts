// The table of contents: placed, changed and removed. It draws its own rows from the headings.

import type { Editor } from '@tiptap/core'
import { dialogResult } from '../../../../../common/bothChanges'
import { type DialogField, IS_GONE, type MenuRow, untouched } from '../../../ui'
import type { EditorContext } from '../../actions'
import { edit, insert } from '../../actions/edit'
import { withPages } from '../../actions/withPages'
import { lineBelow } from '../../paragraph'
import { placesOf } from '../../positions/objectPositions'
import { newTableId } from '../../references'
import { mainSide, type OwnWord, ownWord } from '../../references/model/ownWords'
import { applyNamedStyle } from '../../styles'
import { alignField, countOf, leaderField, pagesField } from './fields'
import { insertRows, updateAll } from './tables'

/**
 * `TocAttrs` takes its type from this object, so a key added here becomes required wherever a
 * table is placed. `customToc` also falls back to these values.
 */
const STANDARD = {
  levels: 3,
  showPages: true,
  rightAlign: true,
  leader: 'dot',
}
type TocAttrs = typeof STANDARD & { title: string }

const titled = ({ state }: Editor, title: OwnWord): TocAttrs => ({
  ...STANDARD,
  title: ownWord(title, mainSide(state.doc)),
})

/**
 * Answers the first match or undefined. The menu, the buttons and all changes below work on this
 * one table, so a second in the document is left alone.
 */
export const tocHere = ({ state }: Editor) =>
  placesOf(state.doc, 'tableOfContents').find(({ node, parent }) => node === parent)

// Arabic data: what writers call their contents.
const TITLE = /^(?:(?:table of )?contents|(?:(?:جدول|فهرس|قائمة) )?المحتويات|الفهرس)$/i

/** In files of other programs the title is a line of its own. */
function titleAbove({ state }: Editor, pos: number): { from: number; to: number } | null {
  const line = state.doc.resolve(pos).nodeBefore
  const isTitle = line?.type.name === 'paragraph' && TITLE.test(line.textContent.trim())
  // The range lies inside the paragraph, without its two borders. A line "Contents" at the start
  // has 8 letters and a size of 10, so the table is at 10 and the range is 1 to 9.
  return isTitle ? { from: pos - line.nodeSize + 1, to: pos - 1 } : null
}

/**
 * Changes the table that is there instead of adding a second. Only where there is none does it
 * insert one, with a line below it.
 */
export function placeToc(editor: Editor, attrs: TocAttrs): void {
  if (editor.isDestroyed) return
  const toc = tocHere(editor)
  if (!toc) {
    insert(editor, [{ type: 'tableOfContents', attrs }, lineBelow(editor)])
    return
  }
  // The line above is used only if a title was given and the table has none of its own. Otherwise
  // the title would show twice, in the line and in the table.
  const above = attrs.title && !toc.node.attrs.title ? titleAbove(editor, toc.pos) : null
  edit(editor, () => {
    const { tr } = editor.state
    // The order of spreading matters: attributes not given here are kept, the given ones win over
    // them, and the title is emptied last if it goes into the line above.
    tr.setNodeMarkup(toc.pos, undefined, { ...toc.node.attrs, ...attrs, ...(above && { title: '' }) })
    // This line lies before the table, whose own change doesn't shift it, so its positions still
    // hold.
    if (above) tr.insertText(attrs.title, above.from, above.to)
    editor.view.dispatch(tr)
  })
}

function removeToc(editor: Editor): void {
  const toc = tocHere(editor)
  if (toc) edit(editor, () => editor.commands.deleteRange({ from: toc.pos, to: toc.pos + toc.node.nodeSize }))
}

async function customToc({ editor, actions }: EditorContext): Promise<void> {
  // A function because it is read twice, on opening and again after the answer. The values of an
  // existing table win over the standard ones.
  const fieldsNow = (): DialogField[] => {
    const now = { ...titled(editor, 'جدول المحتويات'), ...tocHere(editor)?.node.attrs }
    return [
      { name: 'title', label: 'العنوان', value: now.title ?? '' },
      { name: 'levels', label: 'إظهار المستويات', type: 'number', value: String(now.levels ?? 3) },
      pagesField(now.showPages !== false),
      alignField(now.rightAlign !== false),
      leaderField(now.leader),
    ]
  }
  const [fields, isThere] = [fieldsNow(), !!tocHere(editor)]
  const typed = await actions.dialogs.form('جدول محتويات مخصص', fields)
  if (!typed || editor.isDestroyed) return
  // If the table being edited was removed meanwhile, nothing is inserted in its place. Where there
  // was none on opening, `isThere` is false and a new one is made.
  if (isThere && !tocHere(editor)) return actions.toast(IS_GONE)
  const answer = dialogResult(untouched(fields), typed, untouched(fieldsNow()))
  placeToc(editor, {
    title: answer.title.trim(),
    levels: countOf(answer.levels, 3, 6),
    showPages: answer.pages === 'yes',
    rightAlign: answer.align === 'yes',
    leader: answer.leader,
  })
}

export function updateToc(context: EditorContext): void {
  const { editor, actions } = context
  // Its rows are drawn anew at a transaction. Lists of figures and the like have the same pages.
  withPages(context, () => editor.view.dispatch(editor.state.tr))
  updateAll(context)
  actions.toast('تم تحديث جدول المحتويات')
}

/**
 * The two automatic rows differ only in their title. On an existing table they also bring back the
 * standard options: one with 5 levels has 3 again. The manual table goes through `insertRows` with
 * a new id instead of `placeToc`.
 */
export function tocMenu(context: EditorContext): MenuRow[] {
  const { editor } = context
  return [
    { label: 'جدول تلقائي 1', run: () => placeToc(editor, titled(editor, 'المحتويات')) },
    { label: 'جدول تلقائي 2', run: () => placeToc(editor, titled(editor, 'جدول المحتويات')) },
    { label: 'جدول يدوي', run: () => insertRows(context, { kind: 'manualToc', id: newTableId() }) },
    'line',
    { label: 'جدول محتويات مخصص…', run: () => customToc(context) },
    { label: 'إزالة جدول المحتويات', disabled: !tocHere(editor), run: () => removeToc(editor) },
  ]
}

export function levelMenu(editor: Editor): MenuRow[] {
  const { type, attrs } = editor.state.selection.$from.parent
  // 0 stands for any line that is no heading. A heading of level 4 or deeper checks none of the
  // rows, but can still be changed by each of them.
  const current = type.name === 'heading' ? attrs.level : 0
  return [
    { label: 'لا يظهر في الجدول', checked: !current, run: () => current && applyNamedStyle(editor, 'p') },
    ...([1, 2, 3] as const).map(level => ({
      label: `المستوى ${level}`,
      checked: level === current,
      // Choosing the level that the line already has does nothing, so its style isn't applied
      // anew.
      run: () => level !== current && applyNamedStyle(editor, `h${level}`),
    })),
  ]
}
