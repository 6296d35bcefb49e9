// The findings of the accessibility check: their pane, and their count in the status bar.

import { tr, trWith } from '../../../i18n'
import { LongList, stop } from '../../../ui'
import { type EditorContext, type PaneProps, type StatusItem, useFollow } from '../../actions'
import { askAbout } from '../../actions/askAbout'
import { edit } from '../../actions/edit'
import { useEditable } from '../../actions/useEditable'
import { setImageAttrsAt } from '../../insert/pictures'
import { checkAccessibility, LEVELS } from '../../review/accessibility'
import { ReviewPane } from '../reviewPane/ReviewPane'
import { showRange } from '../reviewPane/show'

const LEVEL_NAMES = { error: 'أخطاء', warning: 'تحذيرات', tip: 'نصائح' }
const ROW_HEIGHT = 72 // px, roughly

/**
 * `pos` must be that of a node that can be selected. Selecting it and scrolling to it first lets
 * the user see which picture the form asks about.
 */
async function describePicture(context: EditorContext, pos: number): Promise<void> {
  const { editor, actions } = context
  editor.chain().focus().setNodeSelection(pos).scrollIntoView().run()
  const field = { name: 'alt', label: 'وصف الصورة لمن لا يراها' }
  const asked = await askAbout(context, pos, () => actions.dialogs.form('نص بديل', [field], 'تطبيق'))
  const alt = asked?.answer.alt.trim()
  // A cancelled form and a blank answer both end here without a change. A non-empty `alt` proves
  // that `asked` exists, hence the `!`. The edit goes to the position that came back with the
  // answer, not to the `pos` passed in.
  if (alt) edit(editor, () => setImageAttrsAt(editor, asked!.pos, { alt }))
}

export function AccessibilityPane({ onClose, ...context }: PaneProps) {
  const { editor, actions } = context
  // Documents in ProseMirror are immutable: an edit yields a new object, while a mere move of the
  // selection keeps the old one. Following `doc` is therefore enough to keep the findings current.
  const doc = useFollow(editor, ({ state }) => state.doc)
  const findings = checkAccessibility(doc, actions.title, actions.layout.pageColor)
  const editable = useEditable(editor)
  // A level without findings gives no section, so that no heading shows a zero. The button for a
  // description needs both a finding marked with `fix` and an editor that may be edited; the row
  // itself leads to the place in either case.
  const section = (level: (typeof LEVELS)[number]) => {
    const own = findings.filter(finding => finding.level === level)
    if (!own.length) return null
    return (
      <section key={level} data-level={level}>
        <h3>{`${tr(LEVEL_NAMES[level])} (${own.length})`}</h3>
        <LongList items={own} rowHeight={ROW_HEIGHT}>
          {({ title, detail, pos, fix }, index) => (
            <div key={index} className="finding">
              <button
                type="button"
                className="pane-row"
                onMouseDown={stop}
                onClick={() => showRange(editor, { from: pos, to: pos })}
              >
                <b>{tr(title)}</b>
                <span className="hint">{tr(detail)}</span>
              </button>
              {fix && editable && (
                <button type="button" className="btn" onClick={() => describePicture(context, pos)}>
                  {tr('إضافة وصف')}
                </button>
              )}
            </div>
          )}
        </LongList>
      </section>
    )
  }
  // The reassuring line depends on all findings, tips included, so it can be absent while the
  // status bar already says that things are well.
  return (
    <ReviewPane title="إمكانية الوصول" icon="accessibility" onClose={onClose}>
      <div className="pane-body">
        {!findings.length && (
          <p className="hint">{tr('لا توجد مشكلات. سيسهل على الجميع قراءة هذا المستند.')}</p>
        )}
        {LEVELS.map(section)}
      </div>
    </ReviewPane>
  )
}

function Count({ editor, actions: { title, layout, openPanel } }: EditorContext) {
  // Tips are left out of the number: one error, two warnings and three tips show 3, and three tips
  // alone give 0, for which the label has a word instead. The title and the page colour are not
  // part of the editor's state, so they are listed as dependencies; without them a change of
  // either could leave an old count.
  const count = useFollow(
    editor,
    ({ state }) =>
      checkAccessibility(state.doc, title, layout.pageColor).filter(({ level }) => level !== 'tip').length,
    [title, layout.pageColor],
  )
  return (
    <button
      type="button"
      className="status-findings"
      onMouseDown={stop}
      onClick={() => openPanel('accessibility')}
    >
      {trWith('إمكانية الوصول: {0}', count || tr('جيد'))}
    </button>
  )
}

export const accessibilityItem: StatusItem = {
  name: 'accessibility',
  // The condition stands outside `Count`, so that with the live check off the component is not
  // mounted, and the document is not checked at each change for the status bar.
  Item: context => (context.actions.a11yLive ? <Count {...context} /> : null),
}
