// The ways to the comments: in the ribbon, in the status bar and on the slide.

import { tr } from '../../../i18n'
import { Btn, Group, Icon, stop } from '../../../ui'
import type { PointProps } from '../../commands'
import { MenuDrop, MenuItem } from '../pickers'
import { StatusButton } from '../status'
import { COMMENTS_PANE } from './commands'

/**
 * `which` goes to `deleteComments` as it stands. `as const` keeps the three words as literal
 * types; as plain strings they would not fit its parameter.
 */
const DELETIONS = [
  { which: 'slide', label: 'حذف كل التعليقات في الشريحة الحالية' },
  { which: 'done', label: 'حذف التعليقات المحلولة في العرض التقديمي' },
  { which: 'all', label: 'حذف كل التعليقات في هذا العرض التقديمي' },
] as const

/**
 * `dir` is the step handed to `stepComment`: -1 goes back, 1 goes on.
 */
const STEPS = [
  { dir: -1, icon: 'chevron-up', label: 'السابق' },
  { dir: 1, icon: 'chevron-down', label: 'التالي' },
] as const

export function CommentsGroup({ cmd }: PointProps) {
  // Counted over the whole deck, since stepping and two of the deletions reach beyond the current
  // slide. The deletion for this slide has its own test: with 3 comments, all on other slides, the
  // menu opens but its first item is disabled.
  const disabled = !cmd.commentTotal
  return (
    <Group title="تعليقات">
      <Btn large icon={<Icon name="comment-add" />} label="تعليق جديد" onClick={cmd.newComment} />
      <MenuDrop large icon={<Icon name="comment-remove" />} label="حذف" disabled={disabled}>
        {close =>
          DELETIONS.map(({ which, label }) => (
            <MenuItem
              key={which}
              label={label}
              disabled={which === 'slide' && !cmd.slide?.comments?.length}
              close={close}
              onClick={() => cmd.deleteComments(which)}
            />
          ))
        }
      </MenuDrop>
      <div className="rb-col">
        {STEPS.map(({ dir, icon, label }) => (
          <Btn
            key={dir}
            showLabel
            icon={<Icon name={icon} />}
            label={label}
            disabled={disabled}
            onClick={() => cmd.stepComment(dir)}
          />
        ))}
      </div>
      <MenuDrop large icon={<Icon name="comments" />} label="إظهار التعليقات">
        {close => (
          <>
            <MenuItem
              label="جزء التعليقات"
              checked={cmd.panel === COMMENTS_PANE}
              close={close}
              onClick={() => cmd.showPanel(COMMENTS_PANE)}
            />
            <MenuItem label="إظهار العلامات" checked={cmd.markup} close={close} onClick={cmd.toggleMarkup} />
          </>
        )}
      </MenuDrop>
    </Group>
  )
}

/**
 * The same command as the first button of `CommentsGroup`. It needs no disabled state for the
 * master view, because `newComment` leaves that view by itself.
 */
export const InsertCommentGroup = ({ cmd }: PointProps) => (
  <Group title="تعليقات">
    <Btn large icon={<Icon name="comment-add" />} label="تعليق" onClick={cmd.newComment} />
  </Group>
)

/** At the end of the tab strip. */
export function CommentsButton({ cmd }: PointProps) {
  // Undefined without a slide or a list. That and 0 both give the bare label, while 3 comments add
  // "(3)" to it.
  const count = cmd.slide?.comments?.length
  // Read from the shared `panel`, not kept here, so this button, the status bar item and the
  // menu's check mark agree however the pane was opened.
  const isOpen = cmd.panel === COMMENTS_PANE
  return (
    <button
      type="button"
      className={isOpen ? 'rb active' : 'rb'}
      aria-expanded={isOpen}
      title={tr('تعليقات')}
      data-ar="تعليقات"
      onMouseDown={stop}
      onClick={() => cmd.showPanel(COMMENTS_PANE)}
    >
      <Icon name="comment" size={16} />
      <span className="rb-label">{count ? `${tr('تعليقات')} (${count})` : tr('تعليقات')}</span>
    </button>
  )
}

/**
 * Shows the pane's state but no count, unlike the button on the tab strip.
 */
export const CommentsItem = ({ cmd }: PointProps) => (
  <StatusButton
    showLabel
    icon="comment"
    label="تعليقات"
    isOpen={cmd.panel === COMMENTS_PANE}
    onClick={() => cmd.showPanel(COMMENTS_PANE)}
  />
)

/**
 * Stands on the slide, so a pointer press on it is kept from the handlers of the elements around
 * it; the click then opens the pane.
 */
export function CommentsMarker({ controller, cmd }: PointProps) {
  const count = cmd.slide?.comments?.length
  // Null also for a count of 0, which React would otherwise draw as a digit.
  if (!cmd.markup || !count) return null
  return (
    <button
      type="button"
      className="comments-marker"
      dir={controller.dir}
      aria-label={tr('تعليقات')}
      title={tr('تعليقات')}
      onPointerDown={event => event.stopPropagation()}
      onMouseDown={stop}
      onClick={() => cmd.showPanel(COMMENTS_PANE)}
    >
      <Icon name="comment" size={16} />
      {count}
    </button>
  )
}
