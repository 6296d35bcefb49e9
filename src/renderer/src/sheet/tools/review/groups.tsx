// The Review tab's groups for comments, notes, protection and ink.

import { Btn, type BtnProps, CommandMenu, Group, Icon, type IconName, type MenuRow, Split } from '../../../ui'
import { type ReviewCommands, useCommands, useWatch } from '../../commands'
import { MenuButton } from '../parts'

/**
 * Draws four groups of the Review tab, whose buttons and menu rows do nothing but call commands.
 * Where a button's label, icon or disabled state depends on the workbook, the group reads that
 * state through useWatch and so is drawn again when it changes. The notes menu is the exception:
 * it passes a function that builds its rows from the state at the time of the call.
 */
const Large = ({ icon, ...button }: Omit<BtnProps, 'icon'> & { icon: IconName }) => (
  <Btn icon={<Icon name={icon} />} large {...button} />
)

export function CommentsGroup() {
  const cmd = useCommands()
  const { review } = cmd
  // Deleting needs a comment at hand, while stepping to the previous or next needs only that there
  // be some comment; hence two separate flags.
  const [here, any, isOpen] = useWatch(() => [review.hasComment, review.anyComments, cmd.commentsOpen])
  return (
    <Group title="التعليقات">
      <Large icon="comment-add" label="تعليق جديد" onClick={() => review.newComment()} />
      <Large icon="comment-remove" label="حذف" disabled={!here} onClick={() => review.deleteComment()} />
      <Large
        icon="chevron-up"
        label="التعليق السابق"
        disabled={!any}
        onClick={() => review.stepComment(false)}
      />
      <Large
        icon="chevron-down"
        label="التعليق التالي"
        disabled={!any}
        onClick={() => review.stepComment(true)}
      />
      <Large icon="comments" label="إظهار التعليقات" isOpen={isOpen} onClick={() => cmd.ins.comment()} />
    </Group>
  )
}

/**
 * One command serves both labels of the first row: newNote also opens an existing note for
 * editing. The flags are read once per call, so rows held for later would show an old state.
 */
function noteRows(review: ReviewCommands): MenuRow[] {
  const { hasNote, anyNotes, notePinned, allNotes } = review
  return [
    { label: hasNote ? 'تعديل الملاحظة' : 'ملاحظة جديدة', run: () => review.newNote() },
    { label: 'الملاحظة السابقة', disabled: !anyNotes, run: () => review.stepNote(false) },
    { label: 'الملاحظة التالية', disabled: !anyNotes, run: () => review.stepNote(true) },
    {
      label: 'إظهار/إخفاء الملاحظة',
      checked: notePinned,
      disabled: !hasNote,
      // Disabled without a note, as there is then nothing to pin or unpin; the check mark follows
      // notePinned.
      run: () => review.toggleNote(),
    },
    { label: 'إظهار كل الملاحظات', checked: allNotes, run: () => review.showAllNotes() },
    { label: 'تحويل إلى تعليقات', disabled: !anyNotes, run: () => review.convertNotes() },
  ]
}

/**
 * No watch is needed here: the button itself looks the same in every state, and noteRows reads the
 * flags when it is called.
 */
export function NotesGroup() {
  const { review } = useCommands()
  return (
    <Group title="الملاحظات" en="Notes">
      <MenuButton icon="notes" label="ملاحظات" en="Notes" large rows={() => noteRows(review)} />
    </Group>
  )
}

export function ProtectGroup() {
  const { review } = useCommands()
  // Each flag turns its button into the opposite action, yet the click calls the same command
  // either way. protectSheet and protectBook must therefore handle both protecting and lifting
  // protection.
  const [sheet, book] = useWatch(() => [review.sheetProtected, review.bookProtected])
  return (
    <Group title="حماية">
      <Large
        icon={sheet ? 'unlock' : 'lock'}
        label={sheet ? 'إلغاء حماية الورقة' : 'حماية الورقة'}
        active={sheet}
        onClick={() => review.protectSheet()}
      />
      <Large
        icon="shield"
        label={book ? 'إلغاء حماية المصنف' : 'حماية المصنف'}
        active={book}
        onClick={() => review.protectBook()}
      />
      <Large icon="key" label="السماح بتحرير النطاقات" onClick={() => review.editRanges()} />
    </Group>
  )
}

export function InkGroup() {
  const { review } = useCommands()
  // Both the large button and the first menu row call hideInk, which switches the flag to its
  // other state, so the labels have to name what the next click will do.
  const isHidden = useWatch(() => review.inkHidden)
  const label = isHidden ? 'إظهار الحبر' : 'إخفاء الحبر'
  // Deleting is offered even on a sheet without ink; the command answers that case itself with a
  // toast.
  const rows = [
    { label: isHidden ? 'إظهار كل الحبر' : 'إخفاء كل الحبر', run: () => review.hideInk() },
    { label: 'حذف كل الحبر', run: () => review.deleteInk() },
  ]
  return (
    <Group title="الحبر">
      <Split
        label={label}
        button={<Large icon="pen" label={label} active={isHidden} onClick={() => review.hideInk()} />}
      >
        {close => <CommandMenu rows={rows} close={close} />}
      </Split>
    </Group>
  )
}
