// The groups of the Insert tab.

import type { ChartMenu } from '../../../drawing/charts'
import { ShapeGallery } from '../../../insertDialogs'
import {
  Btn,
  type BtnProps,
  CommandMenu,
  Group,
  Icon,
  type IconName,
  type MenuRow,
  Popover,
  Split,
} from '../../../ui'
import { type InsertCommands, type RibbonTab, useCommands } from '../../commands'
import { kindsInMenu } from '../charts'
import { MenuButton } from '../parts'

/**
 * Callers give an icon by its name; Large and Labelled turn it into the element that Btn takes.
 */
type Props = Omit<BtnProps, 'icon'> & { icon: IconName }

/**
 * The remaining props are spread last, so a caller's own `large` would win over the one set here.
 */
const Large = ({ icon, ...button }: Props) => <Btn icon={<Icon name={icon} />} large {...button} />
const Labelled = ({ icon, ...button }: Props) => <Btn icon={<Icon name={icon} />} showLabel {...button} />

/**
 * Each row wraps its command in a function, so building the rows runs nothing.
 */
const pivotRows = (ins: InsertCommands): MenuRow[] => [
  { label: 'من جدول/نطاق', run: () => ins.pivot() },
  { label: 'تحديث كل جداول PivotTable', run: () => ins.refreshPivots() },
]

/**
 * The face of the split button starts a pivot table at once. Its menu offers the same command
 * again, next to the one that refreshes those already there.
 */
function TablesGroup() {
  const { ins } = useCommands()
  return (
    <Group title="الجداول">
      <Split
        label="PivotTable"
        button={<Large icon="pivot" label="PivotTable" onClick={() => ins.pivot()} />}
      >
        {close => <CommandMenu rows={pivotRows(ins)} close={close} />}
      </Split>
      <Large icon="wand" label="PivotTables موصى بها" onClick={() => ins.recPivots()} />
      <Large icon="table" label="جدول" shortcut="Ctrl+T" onClick={() => ins.table()} />
      <Large icon="text-field" label="نموذج إدخال" onClick={() => ins.form()} />
    </Group>
  )
}

/**
 * One pass for each place a picture can go. With `true` come a title and two rows for pictures in
 * the cell, then with `false` the same three for pictures above the cells, six entries in all.
 * Each row keeps the `inCell` of its own pass.
 */
const pictureRows = (ins: InsertCommands): MenuRow[] =>
  [true, false].flatMap(inCell => [
    { title: inCell ? 'ضع في الخلية' : 'ضع فوق الخلايا' },
    { label: 'هذا الجهاز…', run: () => ins.pictureFile(inCell) },
    { label: 'صورة من الإنترنت…', run: () => ins.pictureWeb(inCell) },
  ])

/**
 * Pictures and shapes open something of their own first, a menu or a gallery, and the other
 * buttons call their command directly.
 */
function IllustrationsGroup() {
  const { ins } = useCommands()
  return (
    <Group title="الرسومات التوضيحية">
      <div className="rb-col">
        <MenuButton icon="image" label="صور" showLabel rows={() => pictureRows(ins)} />
        <Popover icon={<Icon name="shapes" />} label="أشكال" showLabel>
          {close => (
            <ShapeGallery
              onPick={id => {
                // The gallery closes before the shape is inserted, so it does not stay open over
                // the new object.
                close()
                ins.shape(id)
              }}
            />
          )}
        </Popover>
        <Labelled icon="icons" label="أيقونات" onClick={() => ins.icons()} />
      </div>
      <div className="rb-col">
        <Labelled icon="cube" label="نماذج ثلاثية الأبعاد" onClick={() => ins.model3d()} />
        <Labelled icon="smartart" label="SmartArt" onClick={() => ins.smartArt()} />
        <Labelled icon="screenshot" label="لقطة شاشة" onClick={() => ins.screenshot()} />
      </div>
    </Group>
  )
}

function ControlsGroup() {
  const { ins } = useCommands()
  return (
    <Group title="عناصر التحكم">
      <Large icon="checkbox" label="خانة اختيار" onClick={() => ins.checkbox()} />
    </Group>
  )
}

/**
 * The Record type makes a ChartMenu without an entry here a type error. The order of the keys
 * matters too: ChartsGroup lays its buttons out in this order, three in the first row and the
 * others in the second.
 */
const CHART_MENUS: Readonly<Record<ChartMenu, { icon: IconName; label: string; en?: string }>> = {
  bars: { icon: 'chart', label: 'عمودي أو شريطي' },
  lines: { icon: 'chart-line', label: 'خطي أو مساحي' },
  pies: { icon: 'chart-pie', label: 'دائري', en: 'Pie' },
  points: { icon: 'chart-scatter', label: 'مبعثر' },
  steps: { icon: 'chart-waterfall', label: 'شلال ومختلط' },
}

/**
 * The kinds come from kindsInMenu, so a kind added to a menu there shows up here without a change.
 * The last row leads to the dialog with all charts, whichever menu it is opened from.
 */
const chartRows = (ins: InsertCommands, menu: ChartMenu): MenuRow[] => [
  ...kindsInMenu(menu).map(({ id, label, en }) => ({ label, en, run: () => ins.chart(id) })),
  'line',
  { label: 'مخططات أخرى…', run: () => ins.allCharts() },
]

/**
 * The dialog with all charts can be reached from the corner of the group, from the button that
 * ends the second row and from the last row of each menu; all of them call the same command.
 */
function ChartsGroup() {
  const { ins } = useCommands()
  // Object.keys answers plain strings, hence the cast. The rows are passed as a function, so a
  // menu's kinds are looked up when it asks for them.
  const menus = (Object.keys(CHART_MENUS) as ChartMenu[]).map(menu => (
    <MenuButton key={menu} {...CHART_MENUS[menu]} rows={() => chartRows(ins, menu)} />
  ))
  // With the five menus of CHART_MENUS, the first slice holds bars, lines and pies, and the second
  // holds points and steps. A sixth menu would join the second row, before the button for all
  // charts.
  return (
    <Group title="المخططات" onMore={() => ins.allCharts()}>
      <Large icon="chart" label="مخططات موصى بها" onClick={() => ins.recCharts()} />
      <div className="rb-rows">
        <div className="rb-row">{menus.slice(0, 3)}</div>
        <div className="rb-row">
          {menus.slice(3)}
          <Btn icon={<Icon name="more" />} label="كل المخططات" onClick={() => ins.allCharts()} />
        </div>
      </div>
      <Large icon="map" label="خرائط" onClick={() => ins.chart('map')} />
      <Large icon="chart-combo" label="PivotChart" onClick={() => ins.pivotChart()} />
    </Group>
  )
}

/**
 * One command serves the three buttons, and the string tells it which sparkline to make.
 */
function SparklinesGroup() {
  const { ins } = useCommands()
  return (
    <Group title="خطوط المؤشر">
      <Large icon="sparkline" label="خط" en="Line" onClick={() => ins.sparkline('line')} />
      <Large icon="chart" label="عمود" en="Column" onClick={() => ins.sparkline('column')} />
      <Large icon="objects-middle" label="ربح/خسارة" onClick={() => ins.sparkline('winloss')} />
    </Group>
  )
}

/**
 * Both buttons run the same command; the flag is true for the timeline and false for the ordinary
 * slicer.
 */
function FiltersGroup() {
  const { ins } = useCommands()
  return (
    <Group title="عوامل التصفية">
      <Large icon="slicer" label="أداة تقسيم البيانات" onClick={() => ins.slicer(false)} />
      <Large icon="timeline" label="مخطط زمني" onClick={() => ins.slicer(true)} />
    </Group>
  )
}

/**
 * The link command sits on the commands themselves and not under `ins`, so the whole object is
 * taken here.
 */
function LinksGroup() {
  const cmd = useCommands()
  return (
    <Group title="الارتباطات">
      <Large icon="link" label="ارتباط" shortcut="Ctrl+K" onClick={() => cmd.link()} />
    </Group>
  )
}

/**
 * The two buttons draw on different groups of commands: the comment is under `ins`, the note is
 * not.
 */
function CommentsGroup() {
  const cmd = useCommands()
  return (
    <Group title="التعليقات">
      <Large icon="comment-add" label="تعليق" onClick={() => cmd.ins.comment()} />
      <Large icon="notes" label="ملاحظة" onClick={() => cmd.note()} />
    </Group>
  )
}

/**
 * None of these rows inserts anything straight away. The text box and WordArt open the drawing
 * dialog with a first draft, and the header and footer open a form.
 */
const textRows = (ins: InsertCommands): MenuRow[] => [
  { label: 'مربع نص', run: () => ins.textBox() },
  { label: 'رأس وتذييل', run: () => ins.headerFooter() },
  { label: 'WordArt', run: () => ins.wordArt() },
]

function TextGroup() {
  const { ins } = useCommands()
  return (
    <Group title="نص">
      <MenuButton icon="text-box" label="نص" large rows={() => textRows(ins)} />
    </Group>
  )
}

/**
 * The symbol button also works while a cell is being typed in, as its dialog then adds to that
 * entry. The function button opens a dialog that does not belong to `ins`.
 */
function SymbolsGroup() {
  const cmd = useCommands()
  return (
    <Group title="الرموز">
      <div className="rb-col">
        <Labelled icon="equation" label="معادلة" onClick={() => cmd.ins.equation()} />
        <Labelled icon="symbol" label="رمز" onClick={() => cmd.ins.symbol()} />
        <Labelled icon="function" label="دالة" onClick={() => cmd.openFunctionDialog()} />
      </div>
    </Group>
  )
}

/**
 * The groups are listed as components, not as elements, so each calls useCommands when it is
 * rendered itself.
 */
export const INSERT_TAB: RibbonTab = {
  label: 'إدراج',
  groups: [
    TablesGroup,
    IllustrationsGroup,
    ControlsGroup,
    ChartsGroup,
    SparklinesGroup,
    FiltersGroup,
    LinksGroup,
    CommentsGroup,
    TextGroup,
    SymbolsGroup,
  ],
}
