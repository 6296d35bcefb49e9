// The two ways to the comments pane that are there on every tab.

import { tr } from '../../../i18n'
import { Btn, Icon, stop } from '../../../ui'
import { type GridLayer, useCommands, useController, useWatch } from '../../commands'
import { openComments } from './commands'

/** At the end of the ribbon's strip. */
export function CommentsButton() {
  const cmd = useCommands()
  const isOpen = useWatch(() => cmd.commentsOpen)
  return (
    <Btn
      icon={<Icon name="comment" size={16} />}
      label="تعليقات"
      showLabel
      isOpen={isOpen}
      onClick={() => cmd.ins.comment()}
    />
  )
}

/** Over the grid's corner. It asks nothing of protection: anybody may read the threads. */
export const ThreadCount: GridLayer = () => {
  const ctl = useController()
  const count = useWatch(({ cmd, sheet }) => !cmd.commentsOpen && sheet.peek('comments')?.size)
  if (!count) return null
  return (
    <button
      type="button"
      className="thread-count"
      dir={document.dir}
      title={tr('التعليقات')}
      aria-label={tr('التعليقات')}
      onPointerDown={event => event.stopPropagation()}
      onMouseDown={stop}
      onClick={() => openComments(ctl)}
    >
      <Icon name="comment" size={16} />
      {count}
    </button>
  )
}
