// The Formulas tab's groups for names, auditing and calculation.

import { tr } from '../../../i18n'
import { Btn, CommandMenu, Group, Icon, type IconName, type MenuRow, Popover, Split } from '../../../ui'
import { useCommands, useWatch } from '../../commands'
import { namesOf } from '../../model/names'
import { MenuButton } from '../parts'
import { NameList } from './NameList'

/**
 * A ribbon button with its label showing. Callers hand over commands as bare references, so a
 * command used here has to work without its `this`. The wrapper around `run` keeps the click event
 * from reaching the command as an argument.
 */
const labelled = (icon: IconName, label: string, run: () => void, shortcut?: string) => (
  <Btn icon={<Icon name={icon} />} label={label} shortcut={shortcut} showLabel onClick={() => run()} />
)

export function NamesGroup() {
  const { formulas } = useCommands()
  // Called inside a callback under its own name, `useName` would look like a hook to React's lint
  // rules, though it is a plain command.
  const insertName = formulas.useName
  // The watched value is a boolean, the same for one name as for fifty: it changes only when the
  // first name appears or the last one goes.
  const hasNames = useWatch(({ book }) => Object.keys(namesOf(book)).length > 0)
  return (
    <Group title="الأسماء المعرّفة">
      <Btn
        icon={<Icon name="name-tag" />}
        label="إدارة الأسماء"
        shortcut="Ctrl+F3"
        large
        onClick={() => formulas.nameManager()}
      />
      <div className="rb-col">
        {labelled('tag', 'تعريف اسم', formulas.defineName)}
        <Popover icon={<Icon name="field" />} label="استخدام في الصيغة" showLabel disabled={!hasNames}>
          {close => {
            // The list goes into the menu as a single row with its own content, so NameList does
            // the closing and the picking. The index it passes is dropped here, because the name
            // alone says what to insert.
            const node = <NameList names={formulas.names} close={close} onPick={name => insertName(name)} />
            return <CommandMenu rows={[{ node }]} close={close} />
          }}
        </Popover>
        {labelled('table', 'إنشاء من التحديد', formulas.createFromSelection)}
      </div>
    </Group>
  )
}

/**
 * A component of its own, so that its hook runs when the menu is drawn and `circular` is read
 * then, not when the ribbon is.
 */
function ErrorMenu({ close }: { close: () => void }) {
  const { formulas } = useCommands()
  const { circular } = formulas
  // The list shows only labels, and the picked index leads back to the entry in `circular`. Two
  // references with the same label therefore still go to their own cells. An empty list gives a
  // note in place of the names.
  const circles = circular.length ? (
    <NameList names={circular.map(({ label }) => label)} close={close} onPick={(_, i) => circular[i].go()} />
  ) : (
    <p className="menu-note">{tr('لا توجد')}</p>
  )
  // The title and the node below it belong together: the node is either the list of circular
  // references or the note that there are none.
  const rows: MenuRow[] = [
    { label: 'تدقيق الأخطاء…', run: () => formulas.errorChecking() },
    { label: 'تتبع الخطأ', run: () => formulas.traceError() },
    'line',
    { title: 'مراجع دائرية' },
    { node: circles },
  ]
  return <CommandMenu rows={rows} close={close} />
}

export function AuditingGroup() {
  const cmd = useCommands()
  const { formulas } = cmd
  // Watched, so that the button looks pressed also when the mode is changed by its shortcut or
  // from elsewhere.
  const showFormulas = useWatch(() => cmd.showFormulas)
  // One command serves the three rows, and its argument says which arrows go: all of them, those
  // to precedents or those to dependents.
  const removeRows = (): MenuRow[] => [
    { label: 'إزالة الأسهم', run: () => formulas.removeArrows('all') },
    { label: 'إزالة أسهم السابقات', run: () => formulas.removeArrows('prec') },
    { label: 'إزالة أسهم التوابع', run: () => formulas.removeArrows('dep') },
  ]
  return (
    <Group title="تدقيق الصيغ">
      <div className="rb-col">
        {labelled('precedents', 'تتبع السابقات', formulas.tracePrecedents)}
        {labelled('dependents', 'تتبع التوابع', formulas.traceDependents)}
        <MenuButton icon="erase" label="إزالة الأسهم" showLabel rows={removeRows} />
      </div>
      <div className="rb-col">
        <Btn
          icon={<Icon name="code" />}
          label="إظهار الصيغ"
          shortcut="Ctrl+`"
          showLabel
          active={showFormulas}
          onClick={() => cmd.toggleFormulas()}
        />
        <Split label="تدقيق الأخطاء" button={labelled('warning', 'تدقيق الأخطاء', formulas.errorChecking)}>
          {close => <ErrorMenu close={close} />}
        </Split>
        {labelled('file-search', 'تقييم الصيغة', formulas.evaluate)}
      </div>
    </Group>
  )
}

export function WatchGroup() {
  const { formulas } = useCommands()
  // Keeps the button's open state in step with the watch window, however that was opened or
  // closed.
  const open = useWatch(() => formulas.watchOpen)
  return (
    <Group title="المراقبة">
      <Btn
        icon={<Icon name="eye" />}
        label="نافذة المراقبة"
        large
        isOpen={open}
        onClick={() => formulas.watchWindow()}
      />
    </Group>
  )
}

/**
 * The first item is the value that setCalcMode takes and calcMode returns. With `as const` it
 * stays the literal 'auto' or 'manual' and not just a string, which the command's type requires.
 */
const MODES = [
  ['auto', 'تلقائي', 'Automatic'],
  ['manual', 'يدوي', 'Manual'],
] as const

export function CalculationGroup() {
  const { formulas } = useCommands()
  // A function and not a ready array: this group doesn't watch calcMode, so the tick has to be
  // worked out when the rows are asked for.
  const modeRows = (): MenuRow[] =>
    MODES.map(([mode, label, en]) => ({
      label,
      en,
      checked: formulas.calcMode === mode,
      run: () => formulas.setCalcMode(mode),
    }))
  return (
    <Group title="الحساب" en="Calculation">
      <MenuButton icon="calculate" label="خيارات الحساب" large rows={modeRows} />
      <div className="rb-col">
        {labelled('calculate', 'احسب الآن', formulas.calculateNow, 'F9')}
        {labelled('file-sheet', 'احسب الورقة', formulas.calculateSheet, 'Shift+F9')}
      </div>
    </Group>
  )
}
