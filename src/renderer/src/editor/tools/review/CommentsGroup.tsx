// The Review tab's group for comments.

import { Btn, CommandMenu, Group, Icon, type IconName, Split } from '../../../ui'
import { type EditorContext, useFollow } from '../../actions'
import { ActionMenu } from '../../actions/ActionMenu'
import { CommandBtn } from '../../actions/CommandBtn'
import { placedThreads } from '../../review/threads'
import {
  deleteAllComments,
  deleteCommentHere,
  deleteShownComments,
  goToComment,
  NEW_COMMENT,
} from '../comments/commands'
import { useThreads } from '../comments/useThreads'

const VIEWS = [
  { value: 'contextual', label: 'عرض بجانب النص' },
  { value: 'list', label: 'عرض قائمة' },
] as const

export function CommentsGroup(context: EditorContext) {
  const { ydoc, review, commentsView, setCommentsView } = context.actions
  const threads = useThreads(ydoc)
  // `threads` comes from the shared document, not from the editor's state, so it has to be a
  // dependency. The answer is true only if at least one thread has a place in the text.
  const isCommented = useFollow(context.editor, ({ state }) => placedThreads(state.doc, threads).length > 0, [
    threads,
  ])
  const step = (icon: IconName, label: string, forward: boolean) => (
    <Btn
      showLabel
      icon={<Icon name={icon} />}
      label={label}
      disabled={!isCommented}
      onClick={() => goToComment(context, forward)}
    />
  )
  // The conditions differ on purpose of scope: the first two rows need a thread placed in the
  // text, and the second also needs comments to be shown. The last has no condition of its own,
  // since the menu is disabled only when there are no threads at all. Threads without a place in
  // the text can thus still be removed.
  const deletions = () => [
    { label: 'حذف', disabled: !isCommented, run: () => deleteCommentHere(context) },
    {
      label: 'حذف كل التعليقات المعروضة',
      disabled: !isCommented || !review.comments,
      run: () => deleteShownComments(context),
    },
    { label: 'حذف كل التعليقات في المستند', run: () => deleteAllComments(context) },
  ]
  // While comments are off, neither row is checked. A row sets its view directly, whereas the
  // button beside the menu only switches: from `list` it goes to `off`, and from there to
  // `contextual`, not back to `list`.
  const views = VIEWS.map(({ value, label }) => ({
    label,
    checked: value === commentsView,
    run: () => setCommentsView(value),
  }))
  return (
    <Group title="التعليقات">
      <CommandBtn large command={NEW_COMMENT} context={context} />
      <ActionMenu large icon="comment-remove" label="حذف التعليق" disabled={!threads.size} rows={deletions} />
      <div className="rb-col">
        {step('chevron-up', 'التعليق السابق', false)}
        {step('chevron-down', 'التعليق التالي', true)}
        <Split
          label="إظهار التعليقات"
          button={
            <Btn
              showLabel
              icon={<Icon name="comments" />}
              label="إظهار التعليقات"
              active={commentsView !== 'off'}
              onClick={() => setCommentsView(commentsView === 'off' ? 'contextual' : 'off')}
            />
          }
        >
          {close => <CommandMenu rows={views} close={close} />}
        </Split>
      </div>
    </Group>
  )
}
