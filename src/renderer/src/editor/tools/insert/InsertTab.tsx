// The Insert tab: what is put into the text at the selection.

import type { ReactNode } from 'react'
import { defaultShape } from '../../../drawing'
import { tr } from '../../../i18n'
import { ShapeGallery } from '../../../insertDialogs'
import { ControlsOff, Group, Icon, type MenuRow, Popover, TablePicker } from '../../../ui'
import { type EditorContext, type RibbonTab, useFollow } from '../../actions'
import { ActionMenu } from '../../actions/ActionMenu'
import { CommandBtn } from '../../actions/CommandBtn'
import { COVER_PAGES, coverEnd, insertCover, removeCover } from '../../cover'
import { effectiveLayout, pageBox } from '../../pageLayout/model'
import { INSERT_COMMENT } from '../comments/commands'
import { FOR_LETTERS, lettersEditor } from '../notes/openNote'
import { CROSS_REFERENCE } from '../references/crossReference'
import { bandMenu, pageNumberMenu } from './bands'
import { bookmarkMenu } from './bookmarks'
import { INSERT_COMMANDS } from './commands'
import { objectMenu } from './files'
import { placeDrawing } from './insertion'
import { ModelButton, ScreenshotButton, SymbolButton } from './PickerButtons'
import { pictureMenu } from './pictures'
import { quickPartMenu } from './quickParts'
import { signatureFieldMenu } from './signatureFields'
import { insertTable, tableMenu } from './table'
import { dropCapMenu, textBoxMenu } from './text'

/**
 * Builds the Insert tab of the ribbon from groups of menus, commands and dialog buttons.
 * InsertPanel keeps two contexts: the one it was given, and a copy whose editor is that of the
 * open note, if there is one. While the two editors differ, the whole panel is switched off and
 * ForNotes switches single controls on again, which then get the copy. Columns that hold such
 * controls also carry this attribute. Menu rows are made by functions, so they are read from the
 * document and layout of that moment.
 */
const FOR_LETTERS_TOO = { [FOR_LETTERS]: '' }

/**
 * The row for removal comes only where coverEnd finds a cover at the start of the document;
 * otherwise the entry is false and shows nothing.
 */
const coverMenu = ({ editor, actions }: EditorContext): MenuRow[] => [
  ...COVER_PAGES.map(({ id, label, hint }) => ({
    label: `${label}: ${hint}`,
    en: `${tr(label)}: ${tr(hint)}`,
    // The height is worked out on the click, so a cover fits the page size and margins in force
    // then.
    run: () => insertCover(editor, id, pageBox(effectiveLayout(actions.layout)).contentH),
  })),
  coverEnd(editor.state.doc) > 0 && { label: 'إزالة صفحة الغلاف', run: () => removeCover(editor) },
]

function TablesGroup(context: EditorContext) {
  // The grid is a row of its own above the rows of tableMenu. It has no run function that the menu
  // could call, so it gets close by way of pick.
  const menu = (close: () => void): MenuRow[] => {
    const pick = (rows: number, columns: number) => {
      close()
      // A pick of 3 rows and 4 columns gives a table of that size without a header row.
      insertTable(context.editor, { rows, columns, header: false })
    }
    return [{ node: <TablePicker onPick={pick} /> }, ...tableMenu(context)]
  }
  return (
    <Group title="جداول">
      <ActionMenu large icon="table" label="جدول" rows={menu} />
    </Group>
  )
}

/**
 * Everything here works on the given context, never on the note's editor, so the group stays off
 * while a note is open. The shapes need a Popover in place of a menu, since they are shown as a
 * gallery.
 */
function IllustrationsGroup(context: EditorContext) {
  return (
    <Group title="رسومات">
      <ActionMenu large icon="image" label="صور" rows={() => pictureMenu(context)} />
      <Popover large icon={<Icon name="shapes" />} label="أشكال">
        {close => (
          <ShapeGallery
            onPick={id => {
              // The popover closes first, then the shape goes in with the default look for its id.
              close()
              placeDrawing(context.editor, defaultShape(id))
            }}
          />
        )}
      </Popover>
      <CommandBtn large command={INSERT_COMMANDS.icon} context={context} />
      <div className="rb-col">
        <ModelButton {...context} />
        <CommandBtn showLabel command={INSERT_COMMANDS.smartArt} context={context} />
      </div>
      <div className="rb-col">
        <CommandBtn showLabel command={INSERT_COMMANDS.chart} context={context} />
        <ScreenshotButton {...context} />
      </div>
    </Group>
  )
}

/** What an open note takes too. */
function ForNotes({ children }: { children: ReactNode }) {
  // The inner value counts for what is inside it, whatever the panel around it says.
  return <ControlsOff value={false}>{children}</ControlsOff>
}

/**
 * Groups that mix both kinds of control need both contexts. A control inside ForNotes must get
 * letters: with context it would be enabled but write into the main text behind the note.
 */
interface WithLetters {
  context: EditorContext
  /** With the editor of the open note, if there is one. */
  letters: EditorContext
}

/**
 * Only the date and time goes into notes; the signature line and the objects beside it share its
 * column but stay with the main text.
 */
function TextGroup({ context, letters }: WithLetters) {
  return (
    <Group title="نص">
      <ActionMenu large icon="text-box" label="مربع نص" rows={() => textBoxMenu(context)} />
      <div className="rb-col">
        <ActionMenu icon="field" label="أجزاء سريعة" rows={() => quickPartMenu(context)} />
        <CommandBtn showLabel command={INSERT_COMMANDS.wordArt} context={context} />
        <ActionMenu icon="drop-cap" label="حرف استهلالي" rows={() => dropCapMenu(context)} />
      </div>
      <div className="rb-col" {...FOR_LETTERS_TOO}>
        <CommandBtn showLabel command={INSERT_COMMANDS.signatureLine} context={context} />
        <ForNotes>
          <CommandBtn showLabel command={INSERT_COMMANDS.dateTime} context={letters} />
        </ForNotes>
        <ActionMenu icon="attachment" label="كائن" rows={() => objectMenu(context)} />
      </div>
    </Group>
  )
}

/**
 * Whoever adds a control here chooses by its context: one for the main text gets context and
 * stands bare, one that notes take as well gets letters and stands in ForNotes.
 */
function InsertPanel(context: EditorContext) {
  // useFollow renders the panel again when the answer of lettersEditor changes, so opening or
  // closing a note switches the controls at once.
  const editor = useFollow(context.editor, lettersEditor)
  const letters = { ...context, editor }
  return (
    <ControlsOff value={editor !== context.editor}>
      <Group title="صفحات">
        <div className="rb-col">
          <ActionMenu icon="cover-page" label="صفحة غلاف" rows={() => coverMenu(context)} />
          <CommandBtn showLabel command={INSERT_COMMANDS.blankPage} context={context} />
          <CommandBtn showLabel command={INSERT_COMMANDS.pageBreak} context={context} />
        </div>
      </Group>
      <TablesGroup {...context} />
      <IllustrationsGroup {...context} />
      <Group title="وسائط">
        <CommandBtn large command={INSERT_COMMANDS.onlineVideo} context={context} />
      </Group>
      <Group title="ارتباطات">
        <div className="rb-col" {...FOR_LETTERS_TOO}>
          <ForNotes>
            <CommandBtn showLabel command={INSERT_COMMANDS.link} context={letters} />
          </ForNotes>
          <ActionMenu icon="bookmark" label="إشارة مرجعية" rows={() => bookmarkMenu(context)} />
          <CommandBtn showLabel command={CROSS_REFERENCE} context={context} />
        </div>
      </Group>
      <Group title="تعليقات">
        <CommandBtn large command={INSERT_COMMENT} context={context} />
      </Group>
      <Group title="الرأس والتذييل">
        <div className="rb-col">
          <ActionMenu icon="header" label="رأس" rows={() => bandMenu(context, 'header')} />
          <ActionMenu icon="footer" label="تذييل" rows={() => bandMenu(context, 'footer')} />
          <ActionMenu icon="page-number" label="رقم الصفحة" rows={() => pageNumberMenu(context)} />
        </div>
      </Group>
      <TextGroup context={context} letters={letters} />
      <Group title="رموز">
        <div className="rb-col" {...FOR_LETTERS_TOO}>
          <ForNotes>
            <CommandBtn showLabel command={INSERT_COMMANDS.equation} context={letters} />
            <SymbolButton {...letters} />
          </ForNotes>
        </div>
      </Group>
      <Group title="توقيع إلكتروني">
        <ActionMenu large icon="signature" label="حقول التوقيع" rows={() => signatureFieldMenu(context)} />
      </Group>
    </ControlsOff>
  )
}

export const insertTab: RibbonTab = { label: 'إدراج', Panel: InsertPanel }
