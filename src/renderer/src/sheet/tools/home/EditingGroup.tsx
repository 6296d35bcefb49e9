// The Editing group: AutoSum, Fill, Clear, sorting and filtering, finding and selecting.

import { Btn, CommandMenu, Group, Icon, type MenuRow, Split } from '../../../ui'
import { type SheetCommands, useCommands } from '../../commands'
import { MenuButton, sumRows } from '../parts'

/**
 * The menus are functions of the commands and stand outside the component. A label that depends on
 * the sheet is settled when the function is called.
 */
type Menu = (cmd: SheetCommands) => MenuRow[]

/**
 * The common functions come from sumRows, which lives with the shared parts; only the way to the
 * full function dialog is added here.
 */
const autoSumRows: Menu = cmd => [
  ...sumRows(cmd),
  { label: 'دوال أخرى…', run: () => cmd.openFunctionDialog() },
]

/**
 * 'right' is worded as to the side and 'left' as to the other side. The series is the one row that
 * doesn't fill at once but goes to the `editing` commands, as its label with dots suggests.
 */
const fillRows: Menu = cmd => [
  { label: 'لأسفل (Ctrl+D)', run: () => cmd.fill('down') },
  { label: 'للجانب (Ctrl+R)', run: () => cmd.fill('right') },
  { label: 'لأعلى', run: () => cmd.fill('up') },
  { label: 'للجانب الآخر', run: () => cmd.fill('left') },
  { label: 'سلسلة…', run: () => cmd.editing.series() },
]

/**
 * One command with five kinds. All but 'all' take away a single aspect of the cells: clearing the
 * formats, for example, is a separate row from clearing the contents.
 */
const clearRows: Menu = cmd => [
  { label: 'مسح الكل', run: () => cmd.clear('all') },
  { label: 'مسح التنسيقات', run: () => cmd.clear('formats') },
  { label: 'مسح المحتويات', run: () => cmd.clear('contents') },
  { label: 'مسح التعليقات والملاحظات', run: () => cmd.clear('notes') },
  { label: 'مسح الارتباطات', run: () => cmd.clear('links') },
]

/**
 * The argument of `sort` says whether the order is descending: false sorts from smallest to
 * largest. Turning the filter on and off is one command, and the label follows whether the sheet
 * has a 'filter' field. Clearing is a command of its own.
 */
const sortRows: Menu = cmd => [
  { label: 'فرز من الأصغر إلى الأكبر', run: () => cmd.sort(false) },
  { label: 'فرز من الأكبر إلى الأصغر', run: () => cmd.sort(true) },
  { label: 'فرز مخصص…', run: () => cmd.sortDialog() },
  'line',
  { label: cmd.sheet.field('filter') ? 'إيقاف التصفية' : 'تصفية', run: () => cmd.toggleFilter() },
  { label: 'مسح التصفية', run: () => cmd.clearFilters() },
]

/**
 * Find and replace are called on the commands directly, while the two Go To rows sit under
 * `cmd.editing`. The keys named in the labels are only text: the binding for Ctrl+G is made with
 * the Go To tool, so a change there has to be repeated here.
 */
const findRows: Menu = cmd => [
  { label: 'بحث… (Ctrl+F)', run: () => cmd.find() },
  { label: 'استبدال… (Ctrl+H)', run: () => cmd.replace() },
  { label: 'انتقال إلى… (Ctrl+G)', run: () => cmd.editing.goTo() },
  { label: 'انتقال خاص…', run: () => cmd.editing.goSpecial() },
]

/**
 * The main part of the AutoSum button sums at once and its arrow opens the menu. That menu gets
 * its rows as a ready array, made when the content is drawn, whereas MenuButton takes a function
 * and asks for the rows itself. Only filling and clearing are marked `isOnCells`; sorting and
 * finding are not.
 */
export function EditingGroup() {
  const cmd = useCommands()
  return (
    <Group title="تحرير">
      <div className="rb-col sheet-editing">
        <Split
          label="جمع تلقائي"
          button={
            <Btn
              icon={<Icon name="sum" />}
              label="جمع تلقائي"
              shortcut="Alt+="
              showLabel
              onClick={() => cmd.autoSum()}
            />
          }
        >
          {close => <CommandMenu rows={autoSumRows(cmd)} close={close} />}
        </Split>
        <MenuButton icon="fill-down" label="تعبئة" showLabel isOnCells rows={() => fillRows(cmd)} />
        <MenuButton icon="erase" label="مسح" showLabel isOnCells rows={() => clearRows(cmd)} />
      </div>
      <MenuButton icon="filter" label="فرز وتصفية" large rows={() => sortRows(cmd)} />
      <MenuButton icon="find" label="بحث وتحديد" large rows={() => findRows(cmd)} />
    </Group>
  )
}
