// The accessibility checker: findings by level, the way to each, and a description for objects that lack one.

import { memo } from 'react'
import { tr, trAs } from '../../../i18n'
import { LongList, stop } from '../../../ui'
import { type AccessibilityIssue, accessibilityIssues } from '../../checks'
import { type SheetController, useController, visitSheet } from '../../commands'
import { changeObjects, isShown, objectOf } from '../../objects'
import { selectObjects } from '../objects'
import { reviewPane } from './reviewPanes'
import { useScan } from './useScan'

/**
 * The sections stand in the pane in this order. `as const` keeps each level a literal, so that its
 * comparison with `issue.level` is checked by type.
 */
const LEVELS = [
  { level: 'error', label: 'أخطاء', en: 'Errors' },
  { level: 'warning', label: 'تحذيرات', en: 'Warnings' },
  { level: 'tip', label: 'تلميحات', en: 'Tips' },
] as const
const ROW_HEIGHT = 48 // px

/**
 * Kept outside the component because useScan has the function among its effect's dependencies: one
 * made anew in each render would start the reading again after every result.
 */
const findings = ({ book }: SheetController) => accessibilityIssues(book)

/**
 * The sheet has to be visited first, since the selection and the lookup of the object both work on
 * the sheet that the controller then shows.
 */
function goTo(ctl: SheetController, { sheetId, at, object: id = '' }: AccessibilityIssue): void {
  if (!visitSheet(ctl, sheetId)) return
  if (at) ctl.selectCell(at.r, at.c)
  const object = objectOf(ctl.sheet, id)
  // A hidden object is not selected, but the cell of the finding still is, and the grid gets the
  // focus either way.
  if (object && isShown(object, ctl.sheet)) selectObjects(ctl, [id])
  ctl.focusGrid()
}

/**
 * Changes the object on its own sheet without going there. The finding comes from an earlier
 * reading, so sheet and object are looked up again by id; if either is gone, or protection forbids
 * changing objects, no form opens.
 */
async function describe(
  ctl: SheetController,
  { sheetId, object: id = '' }: AccessibilityIssue,
): Promise<void> {
  const { book } = ctl
  const sheet = book.sheet(sheetId)
  const object = sheet && objectOf(sheet, id)
  if (!object || !ctl.protection.can('objects', sheet)) return
  const field = { name: 'alt', label: 'صف هذا الكائن لمن لا يراه', value: object.alt ?? '' }
  const answer = await ctl.dialogs.form('النص البديل', [field], 'حفظ')
  if (answer) {
    // A description of nothing but spaces is passed on as undefined, not as an empty text.
    const alt = answer.alt.trim() || undefined
    // The sheet is named because it need not be the one shown.
    ctl.apply('objects', () => changeObjects(book, sheet, [[id, { alt }]]), sheet)
  }
  // Also reached when the form gives no answer, so the focus goes back after a cancelled form too.
  ctl.returnFocus()
}

function Finding({ issue }: { issue: AccessibilityIssue }) {
  const ctl = useController()
  return (
    <div className="pane-line ruled">
      <button type="button" className="pane-row finding" translate="no" onClick={() => goTo(ctl, issue)}>
        <b>{issue.title}</b> <small>{issue.detail}</small>
      </button>
      {issue.object && (
        <button type="button" className="btn" onMouseDown={stop} onClick={() => void describe(ctl, issue)}>
          {tr('إضافة وصف')}
        </button>
      )}
    </div>
  )
}

/**
 * The pane renders again with each new version, but useScan hands out the same array until a later
 * reading ends. With memo, the lists are not filtered and built again in between.
 */
const Levels = memo(({ issues }: { issues: readonly AccessibilityIssue[] }) =>
  LEVELS.map(({ level, label, en }) => {
    const own = issues.filter(issue => issue.level === level)
    // A level without findings gets no heading either.
    return own.length ? (
      <section key={level} data-level={level}>
        <h3>
          {trAs(label, en)} ({own.length})
        </h3>
        <LongList items={own} rowHeight={ROW_HEIGHT}>
          {(issue, index) => <Finding key={index} issue={issue} />}
        </LongList>
      </section>
    ) : null
  }),
)

function Accessibility() {
  // Undefined means not read yet, which is different from an empty list: only the latter may show
  // the message that nothing was found.
  const issues = useScan(findings)
  return (
    <div className="pane-body review-findings" aria-busy={!issues}>
      {issues?.length === 0 && (
        <p role="status">{tr('لم نجد مشكلات. سيتمكن ذوو الإعاقة من قراءة هذا المصنف.')}</p>
      )}
      {issues && <Levels issues={issues} />}
    </div>
  )
}

export const ACCESSIBILITY_PANE = reviewPane(
  'accessibility',
  'مدقق إمكانية الوصول',
  'accessibility',
  Accessibility,
)
