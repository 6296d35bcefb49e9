// The References tab: contents, notes, citations, captions, the index and the table of authorities.

import { useState } from 'react'
import { Btn, ControlsOff, Group, Icon, type IconName } from '../../../ui'
import { type EditorContext, type RibbonTab, useFollow } from '../../actions'
import { ActionMenu } from '../../actions/ActionMenu'
import { CommandBtn } from '../../actions/CommandBtn'
import { hasNotes, hasTable, insertNote, type TableKind } from '../../references'
import { lettersEditor } from '../notes/openNote'
import { CitationsGroup } from './CitationsGroup'
import { insertCaption } from './captions'
import { levelMenu, tocHere, tocMenu, updateToc } from './contents'
import { CROSS_REFERENCE } from './crossReference'
import { MarkCitationDialog, MarkEntryDialog } from './MarkDialogs'
import { jumpMenu, noteOptions } from './notes'
import { insertAuthorities, insertFigures, insertIndex, update } from './tables'
import './references.css'

/**
 * `run` may answer anything, a promise or a boolean included, because `Tool` drops the result. An
 * action has to tell the user of its outcome by itself.
 */
interface ToolProps {
  icon: IconName
  label: string
  large?: boolean
  shortcut?: string
  disabled?: boolean
  run: () => unknown
}

/**
 * Takes out `icon` and `run`, which `Btn` wants in another form, and hands on the rest. `void`
 * means that nobody waits for an action such as `insertCaption`, which goes on after the click
 * while its dialog is open.
 */
const Tool = ({ icon, run, ...button }: ToolProps) => (
  <Btn showLabel icon={<Icon name={icon} />} onClick={() => void run()} {...button} />
)

interface UpdateProps {
  context: EditorContext
  kind: TableKind
  label: string
  done: string
}

/**
 * The same `kind` decides whether the button is enabled and which tables are updated, so the two
 * can't drift apart. `done` is handed to `update` along with it.
 */
function Update({ context, kind, label, done }: UpdateProps) {
  const exists = useFollow(context.editor, editor => hasTable(editor, kind))
  return <Tool icon="refresh" label={label} disabled={!exists} run={() => update(context, kind, done)} />
}

/**
 * The menus get functions instead of finished rows, so that what is checked or disabled in them
 * comes from the editor's state at the time of the call, not from the last render of this group.
 */
function ContentsGroup(context: EditorContext) {
  // Only whether there is a table matters here, so the place that was found is reduced to a
  // boolean.
  const exists = useFollow(context.editor, editor => !!tocHere(editor))
  return (
    <Group title="جدول المحتويات">
      <ActionMenu large icon="toc" label="جدول المحتويات" rows={() => tocMenu(context)} />
      <div className="rb-col">
        <ActionMenu icon="heading" label="إضافة نص" rows={() => levelMenu(context.editor)} />
        <Tool icon="refresh" label="تحديث الجدول" disabled={!exists} run={() => updateToc(context)} />
      </div>
    </Group>
  )
}

/**
 * The inner `ControlsOff` with `false` lifts the outer one of `ReferencesPanel` for the two
 * controls inside it: going to the next note and showing notes are still of use while a note is
 * open. Inserting a note stays outside it and is off there. Both inner controls still need a note
 * in the document.
 */
function NotesGroup(context: EditorContext) {
  const { editor, actions } = context
  const exists = useFollow(editor, ({ state }) => hasNotes(state.doc))
  return (
    <Group title="حواشٍ سفلية" onMore={() => noteOptions(context)}>
      <Tool
        large
        icon="footnote"
        label="إدراج حاشية سفلية"
        shortcut="Alt+Ctrl+F"
        run={() => insertNote(editor, 'footnote')}
      />
      <div className="rb-col">
        <Tool
          icon="endnote"
          label="إدراج حاشية ختامية"
          shortcut="Alt+Ctrl+D"
          run={() => insertNote(editor, 'endnote')}
        />
        <ControlsOff value={false}>
          <ActionMenu icon="down" label="الحاشية التالية" disabled={!exists} rows={() => jumpMenu(context)} />
          <Tool icon="eye" label="إظهار الحواشي" disabled={!exists} run={actions.showNote} />
        </ControlsOff>
      </div>
    </Group>
  )
}

/**
 * The table of figures has its own buttons for insertion and update, while the cross-reference is
 * a command object that brings its own label and action, hence `CommandBtn` instead of `Tool`.
 */
function CaptionsGroup(context: EditorContext) {
  return (
    <Group title="تسميات توضيحية">
      <Tool large icon="caption" label="إدراج تسمية توضيحية" run={() => insertCaption(context)} />
      <div className="rb-col">
        <Tool icon="file-image" label="إدراج جدول الأشكال" run={() => insertFigures(context)} />
        <Update context={context} kind="figures" label="تحديث جدول الأشكال" done="تم تحديث جدول الأشكال" />
        <CommandBtn showLabel command={CROSS_REFERENCE} context={context} />
      </div>
    </Group>
  )
}

/**
 * The dialog is mounted only while `isMarking` is true. Closing it drops its state, so each
 * opening starts with empty options and with the text that is selected at that time.
 */
function IndexGroup(context: EditorContext) {
  const [isMarking, setMarking] = useState(false)
  return (
    <Group title="فهرس">
      <Tool large icon="tag" label="تعليم إدخال" run={() => setMarking(true)} />
      <div className="rb-col">
        <Tool icon="index" label="إدراج فهرس" run={() => insertIndex(context)} />
        <Update context={context} kind="index" label="تحديث الفهرس" done="تم تحديث الفهرس" />
      </div>
      {isMarking && <MarkEntryDialog {...context} onClose={() => setMarking(false)} />}
    </Group>
  )
}

/**
 * Holds a flag of its own, apart from that of `IndexGroup`: opening this dialog neither closes nor
 * resets the other. Here too, unmounting is what clears the fields.
 */
function AuthoritiesGroup(context: EditorContext) {
  const [isMarking, setMarking] = useState(false)
  return (
    <Group title="جدول المرجعيات">
      <Tool large icon="flag" label="تعليم استشهاد" run={() => setMarking(true)} />
      <div className="rb-col">
        <Tool icon="text-lines" label="إدراج جدول المرجعيات" run={() => insertAuthorities(context)} />
        <Update
          context={context}
          kind="authorities"
          label="تحديث جدول المرجعيات"
          done="تم تحديث جدول المرجعيات"
        />
      </div>
      {isMarking && <MarkCitationDialog {...context} onClose={() => setMarking(false)} />}
    </Group>
  )
}

/** An open note takes none of these. */
function ReferencesPanel(context: EditorContext) {
  // `lettersEditor` answers the editor that takes the typing. Where that is not the main one, a
  // note is open, and the whole panel is turned off except for what `NotesGroup` turns on again.
  const isInNote = useFollow(context.editor, editor => lettersEditor(editor) !== editor)
  return (
    <ControlsOff value={isInNote}>
      <ContentsGroup {...context} />
      <NotesGroup {...context} />
      <CitationsGroup {...context} />
      <CaptionsGroup {...context} />
      <IndexGroup {...context} />
      <AuthoritiesGroup {...context} />
    </ControlsOff>
  )
}

/**
 * The panel is given as a component, not as an element, so it gets the editor context as its props
 * and passes it on to each group by spreading.
 */
export const referencesTab: RibbonTab = { label: 'مراجع', Panel: ReferencesPanel }
