// The groups of the Page Layout tab that set how the sheet prints.

import { tr, trAs, trWith } from '../../../i18n'
import { Btn, ChoiceInput, Group, Icon, type MenuRow } from '../../../ui'
import { type SheetCommands, useCommands, useController, useWatch } from '../../commands'
import { fitOf } from '../../model/pages'
import { PAPER } from '../../model/paper'
import { ORIENTATIONS } from '../pageSetup'
import { MenuButton } from '../parts'

type Layout = SheetCommands['layout']

const MARGIN_PRESETS = [
  { value: 'normal', label: 'عادية' },
  { value: 'wide', label: 'عريضة' },
  { value: 'narrow', label: 'ضيقة' },
] as const

/**
 * Settings without margins count as 'normal', so that row is ticked on a fresh sheet. The last row
 * opens the dialog on its margins tab instead of writing a value.
 */
const marginRows = ({ page: { margins = 'normal' }, setPage, customMargins }: Layout): MenuRow[] => [
  ...MARGIN_PRESETS.map(({ value, label }) => ({
    label,
    checked: value === margins,
    // Only the name changes: setPage merges, so custom distances stored earlier remain in the
    // record.
    run: () => setPage({ margins: value }),
  })),
  { label: 'هوامش مخصصة…', checked: margins === 'custom', run: customMargins },
]

/**
 * The rest pattern passes the label and its English form on to the row, leaving out the value,
 * which only the tick and the write need.
 */
const orientationRows = ({ page: { orientation = 'portrait' }, setPage }: Layout): MenuRow[] =>
  ORIENTATIONS.map(({ value, ...words }) => ({
    ...words,
    checked: value === orientation,
    run: () => setPage({ orientation: value }),
  }))

/**
 * The sizes come from the keys of PAPER. A sheet with no size ticks A4, the same default that
 * formOf puts into the dialog.
 */
const sizeRows = ({ page, setPage }: Layout): MenuRow[] =>
  Object.keys(PAPER).map(size => ({
    label: size,
    checked: size === (page.size ?? 'A4'),
    run: () => setPage({ size }),
  }))

const areaRows = ({ printArea }: Layout): MenuRow[] => [
  { label: 'تعيين ناحية الطباعة', run: () => printArea('set') },
  { label: 'إضافة إلى ناحية الطباعة', run: () => printArea('add') },
  { label: 'مسح ناحية الطباعة', run: () => printArea('clear') },
]

/**
 * 'insert' and 'remove' act at the active cell, on its row and its column together; 'reset' clears
 * both lists wherever the cell is.
 */
const breakRows = ({ breaks }: Layout): MenuRow[] => [
  { label: 'إدراج فاصل صفحات', run: () => breaks('insert') },
  { label: 'إزالة فاصل الصفحات', run: () => breaks('remove') },
  { label: 'إعادة تعيين كل فواصل الصفحات', run: () => breaks('reset') },
]

export function PageSetupGroup() {
  const { layout } = useCommands()
  // One flag drives both the label and the argument of the click: with a background the button
  // removes it, without one it opens the file picker.
  const hasBackground = useWatch(({ sheet }) => !!sheet.field('background'))
  return (
    <Group title="إعداد الصفحة" onMore={() => layout.pageSetup()}>
      <MenuButton icon="margins" label="الهوامش" large rows={() => marginRows(layout)} />
      <MenuButton icon="orientation" label="الاتجاه" large rows={() => orientationRows(layout)} />
      <MenuButton icon="page-size" label="الحجم" large rows={() => sizeRows(layout)} />
      <MenuButton icon="print" label="ناحية الطباعة" large rows={() => areaRows(layout)} />
      <MenuButton icon="page-break" label="فواصل" large rows={() => breakRows(layout)} />
      <Btn
        icon={<Icon name="image" />}
        label={hasBackground ? 'حذف الخلفية' : 'الخلفية'}
        large
        onClick={() => layout.background(hasBackground)}
      />
      <Btn icon={<Icon name="table" />} label="طباعة العناوين" large onClick={() => layout.printTitles()} />
    </Group>
  )
}

/**
 * Values 0 to 9, where 0 reads as automatic. The boxes below turn 0 into undefined, so choosing it
 * removes the limit.
 */
const pageCounts = () =>
  Array.from({ length: 10 }, (_, value) => ({
    value,
    label: value ? trWith('{0} صفحة', value) : tr('تلقائي'),
    own: true,
  }))

export function ScaleGroup() {
  const ctl = useController()
  const { layout } = ctl.cmd
  // The sheet is read together with its settings, so that setScale writes to the sheet whose scale
  // the box was showing.
  const { page, sheet } = useWatch(({ sheet }) => ({ page: layout.page, sheet }))
  // An older record may hold fitWidth, which fitOf reads as one page wide. Choosing a width
  // therefore clears it too; otherwise "automatic" would go on reading as 1.
  const { fitW, fitH } = fitOf(page)
  // The scale box is uncontrolled, so typing is not disturbed by renders. Its key contains the
  // sheet id and this value, and a change in either mounts a new input with the right default.
  const scale = page.scale ?? 100
  // Runs on blur. Text that is empty, zero or no number becomes 100, and the result is held within
  // 10 to 400: 5 gives 10, 900 gives 400. The box is rewritten by hand because an unchanged scale
  // brings no new input to show it.
  const setScale = (field: HTMLInputElement) => {
    const typed = Math.min(400, Math.max(10, Number(field.value) || 100))
    field.value = String(typed)
    // The sheet is passed explicitly, since the blur may come from moving to another sheet. Merely
    // passing through the box writes nothing.
    if (typed !== scale) layout.setPage({ scale: typed }, sheet)
  }
  return (
    <Group title="احتواء الحجم" onMore={() => layout.pageSetup()}>
      <div className="scale-fields">
        <span>{trAs('العرض', 'Width')}</span>
        <ChoiceInput
          label="العرض"
          en="Width"
          value={fitW}
          options={pageCounts()}
          onChange={count => layout.setPage({ fitW: count || undefined, fitWidth: undefined })}
        />
        <span>{tr('الارتفاع')}</span>
        <ChoiceInput
          label="الارتفاع"
          value={fitH}
          options={pageCounts()}
          onChange={count => layout.setPage({ fitH: count || undefined })}
        />
        <span>{tr('تغيير الحجم')}</span>
        <input
          key={`${sheet.id} ${scale}`}
          type="number"
          aria-label={tr('تغيير الحجم')}
          min={10}
          max={400}
          step={5}
          defaultValue={scale}
          disabled={!!(fitW || fitH)}
          onBlur={({ target }) => setScale(target)}
          onKeyDown={event => {
            // Enter does not save by itself: focusGrid moves the focus away, and the blur that
            // follows calls setScale.
            if (event.key !== 'Enter') return
            event.preventDefault() // or the key goes on to write a line break over the active cell
            ctl.focusGrid()
          }}
        />
      </div>
    </Group>
  )
}

export function SheetOptionsGroup() {
  const { layout, setSheet } = useCommands()
  const page = useWatch(() => layout.page)
  // Gridlines and headings are shown unless the field is exactly false, so a sheet with nothing
  // stored shows both. Right-to-left is off unless set.
  const shown = useWatch(({ sheet }) => ({
    rtl: !!sheet.field('rtl'),
    gridlines: sheet.field('gridlines') !== false,
    headings: sheet.field('headings') !== false,
  }))
  // The checkbox is controlled: the tick changes only after the toggle has altered the watched
  // settings.
  const tick = (label: string, checked: boolean, toggle: () => void, en?: string) => (
    <input type="checkbox" aria-label={trAs(label, en)} data-ar={label} checked={checked} onChange={toggle} />
  )
  // On screen the usual state is shown, so hiding stores false and showing again stores null
  // rather than true.
  const onScreen = (label: string, field: 'gridlines' | 'headings') =>
    tick(label, shown[field], () => setSheet({ [field]: shown[field] ? false : null }))
  // In print the usual state is off, the reverse of the screen: ticking stores true, and unticking
  // passes undefined so that setPage removes the field.
  const onPaper = (label: string, field: 'gridlines' | 'headings', en?: string) =>
    tick(label, !!page[field], () => layout.setPage({ [field]: page[field] ? undefined : true }), en)
  return (
    <Group title="خيارات الورقة" onMore={() => layout.pageSetup('sheet')}>
      <Btn
        icon={<Icon name="rtl" />}
        label="الورقة من اليمين لليسار"
        large
        active={shown.rtl}
        onClick={() => setSheet({ rtl: !shown.rtl })}
      />
      <div className="sheet-options">
        <span />
        <span>{tr('خطوط الشبكة')}</span>
        <span>{tr('العناوين')}</span>
        <span>{tr('عرض')}</span>
        {onScreen('عرض خطوط الشبكة', 'gridlines')}
        {onScreen('عرض العناوين', 'headings')}
        <span>{tr('طباعة')}</span>
        {onPaper('طباعة خطوط الشبكة', 'gridlines')}
        {onPaper('طباعة العناوين', 'headings', 'Print Headings')}
      </div>
    </Group>
  )
}
