// The Review tab.

import { Group } from '../../../ui'
import type { EditorContext, RibbonTab } from '../../actions'
import { ActionMenu } from '../../actions/ActionMenu'
import { edit } from '../../actions/edit'
import { deleteAllInk } from '../../draw'
import { strokesOf } from '../../draw/strokes'
import { LanguageGroup, ProofingGroup } from '../proofing/groups'
import { ReadAloudButton } from '../readAloud/ReadAloudBar'
import { CommentsGroup } from './CommentsGroup'
import { MarkupGroup } from './MarkupGroup'
import { ProtectGroup } from './RestrictPane'
import { TrackingGroup } from './TrackingGroup'

/**
 * Lays out the Review tab from groups defined elsewhere and from three menus of its own, for
 * accessibility, comparison and ink. The menus get functions that build their rows, so labels,
 * check marks and disabled states are worked out when a function is called. Most rows open a panel
 * or dialog or flip an option; only the one that deletes ink changes the document.
 */
function ReviewPanel(context: EditorContext) {
  const { editor, actions } = context
  const { showPanel, openDialog, a11yLive, setA11yLive, review, setReview } = actions
  // The live check is a switch: its mark shows the present value and a press sets the opposite.
  const checks = () => [
    { label: 'فحص إمكانية الوصول', run: () => showPanel('accessibility') },
    { label: 'إبقاء الفحص يعمل أثناء الكتابة', checked: a11yLive, run: () => setA11yLive(!a11yLive) },
  ]
  const comparisons = () => [
    { label: 'مقارنة…', run: () => openDialog('compare') },
    { label: 'دمج…', run: () => openDialog('combine') },
  ]
  // The mark means hidden, the reverse of review.ink: while ink is true the row is unticked, and a
  // press sets it to false. That changes the view and leaves the strokes in the document.
  const ink = () => [
    { label: 'إخفاء الحبر', checked: !review.ink, run: () => setReview({ ink: !review.ink }) },
    {
      label: 'حذف كل الحبر في المستند',
      disabled: !strokesOf(editor.state.doc).length,
      // The strokes are counted in the editor's state when the rows are built, so no subscription
      // to the document is needed here. The deletion itself goes through edit.
      run: () => edit(editor, () => deleteAllInk(editor)),
    },
  ]
  return (
    <>
      <ProofingGroup {...context} />
      <Group title="الكلام">
        <ReadAloudButton actions={actions} />
      </Group>
      <Group title="إمكانية الوصول">
        <ActionMenu large icon="accessibility" label="فحص الوصول" rows={checks} />
      </Group>
      <LanguageGroup {...context} />
      <CommentsGroup {...context} />
      <MarkupGroup {...context} />
      <TrackingGroup {...context} />
      <Group title="مقارنة">
        <ActionMenu large icon="compare" label="مقارنة" rows={comparisons} />
      </Group>
      <ProtectGroup {...context} />
      <Group title="الحبر">
        <ActionMenu large icon="pen" label="إخفاء الحبر" rows={ink} />
      </Group>
    </>
  )
}

export const reviewTab: RibbonTab = { label: 'مراجعة', Panel: ReviewPanel }
