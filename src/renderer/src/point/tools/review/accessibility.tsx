// The accessibility pane, and its count in the status bar.

import { tr, trWith } from '../../../i18n'
import { Icon, LongList, PaneHead } from '../../../ui'
import type { PaneProps, PointProps } from '../../commands'
import { accessIssues, FIX } from '../../review'
import { StatusButton } from '../status'
import './review.css'

/**
 * Shows the result of `accessIssues` in two places: as rows in a pane, and as a count on the
 * status bar button that opens it. Both work it out from the slides at each render, so nothing
 * stored can fall behind the deck.
 */
const ROW_HEIGHT = 64 // px

/**
 * An issue names its slide by index, so the row looks up the id that `reveal` needs. Such an index
 * holds only for the `slides` array that was checked, and both are therefore read in the same
 * render.
 */
export function AccessPane({ controller, onClose }: PaneProps) {
  const { slides } = controller
  const issues = accessIssues(slides)
  return (
    <aside className="side-pane" aria-label={tr('إمكانية الوصول')}>
      <PaneHead title="إمكانية الوصول" icon="accessibility" onClose={onClose} />
      <div className="pane-body">
        {issues.length ? (
          <p className="hint">{trWith('{0} مشكلة', issues.length)}</p>
        ) : (
          <p className="access-clear">
            <Icon name="success" size={32} />
            {tr('لم نجد مشكلات. يسهل على الجميع قراءة هذا العرض.')}
          </p>
        )}
        <LongList items={issues} rowHeight={ROW_HEIGHT}>
          {({ slide, el, kind, text }) => (
            <button
              key={`${slides[slide].id} ${el}`}
              type="button"
              className="pane-row review-row"
              onClick={() => controller.reveal(slides[slide].id, el)}
            >
              <b>{text}</b>
              <small>{tr(FIX[kind])}</small>
            </button>
          )}
        </LongList>
      </div>
    </aside>
  )
}

/**
 * Zero counts as false and gives the wording without a number; three issues put (3) at the end of
 * the label.
 */
export function AccessItem({ controller, cmd }: PointProps) {
  const count = accessIssues(controller.slides).length
  return (
    <StatusButton
      showLabel
      icon="accessibility"
      label={count ? `إمكانية الوصول: تحقق (${count})` : 'إمكانية الوصول: جيد'}
      isOpen={cmd.panel === 'access'}
      onClick={() => cmd.showPanel('access')}
    />
  )
}
