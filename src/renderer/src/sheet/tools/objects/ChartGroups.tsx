// The groups of the object's tab that change a chart.

import { type AxisPart, chartKind, hasLabels, takesLabels } from '../../../drawing/charts'
import { Btn, CheckBox, Group, Icon, type MenuRow } from '../../../ui'
import { shownTitle, valuesFormat } from '../../charts'
import { useCommands, useController } from '../../commands'
import type { ChartDef } from '../../model/records'
import { cellToEntry, decimalUnder, entryToCell } from '../../model/text/entry'
import { MenuButton } from '../parts'
import { RibbonField } from './RibbonField'

/**
 * The fields that are chosen from a menu; the others have check boxes or text fields.
 */
type Chosen = 'legend' | 'trendline' | 'errorBars'

/**
 * The mapped type holds each value to what ChartDef allows for that very field, so a misspelt
 * value does not compile. For trendline and error bars "none" is undefined, meaning the field is
 * absent. The legend needs a 'none' of its own, because an absent legend counts as one at the
 * bottom.
 */
const CHOICES: { [Field in Chosen]: readonly { value: ChartDef[Field]; label: string; en?: string }[] } = {
  legend: [
    { value: 'bottom', label: 'أسفل', en: 'Bottom' },
    { value: 'top', label: 'أعلى', en: 'Top' },
    { value: 'right', label: 'جانب' },
    { value: 'none', label: 'بلا' },
  ],
  trendline: [
    { value: undefined, label: 'بلا' },
    { value: 'linear', label: 'خطي', en: 'Linear' },
    { value: 'exp', label: 'أسي' },
    { value: 'log', label: 'لوغاريتمي' },
    { value: 'power', label: 'قوة' },
    { value: 'poly2', label: 'متعدد الحدود' },
    { value: 'movavg', label: 'متوسط متحرك' },
  ],
  errorBars: [
    { value: undefined, label: 'بلا' },
    { value: 'stderr', label: 'خطأ معياري' },
    { value: 'percent', label: '5%' },
    { value: 'stdev', label: 'انحراف معياري', en: 'Standard Deviation' },
  ],
}

/**
 * Keeps no state: every value shown is read from `chart` or worked out from the book, and every
 * change goes out through the insert commands with the chart's id.
 */
export function ChartGroups({ id, chart }: { id: string; chart: ChartDef }) {
  const { ins } = useCommands()
  const { book, calc, sheet } = useController()
  // Only the given fields are passed. One given as undefined is there to be taken off, which is
  // how several controls below go back to the default.
  const change = (fields: Partial<ChartDef>) => ins.chartChange(fields, id)
  // Fills in the legend's default so that its menu ticks "bottom" for a chart that stores none.
  // The other two need no default, as undefined is itself one of their choices.
  const current = { ...chart, legend: chart.legend ?? 'bottom' }
  const { axes, drawn } = chartKind(chart.type)
  /** What this kind does not draw can only be taken away. */
  const isIdle = (field: Chosen) => !drawn.takesFits && !chart[field]
  // Returns a function, so the rows are built when the menu asks for them. If a chart has an 'exp'
  // trendline but its kind takes no fits, the menu still opens, with 'exp' ticked and every choice
  // but "none" disabled.
  const rows = (field: Chosen) => (): MenuRow[] =>
    CHOICES[field].map(({ value, ...words }) => ({
      ...words,
      checked: value === current[field],
      disabled: field !== 'legend' && !drawn.takesFits && !!value,
      // The computed key lets one function serve all three menus: choosing 'linear' under
      // trendline passes { trendline: 'linear' }.
      run: () => change({ [field]: value }),
    }))
  // Says whether this kind of chart has no such axis part. It disables the fields for gridlines,
  // axis titles and bounds below.
  const lacks = (part: AxisPart) => !axes.includes(part)
  // The ends of an axis are typed as its cells are: an axis of days has days. As text they would be no numbers.
  const s = { fmt: valuesFormat(book, calc, sheet, chart)?.replace('@', 'General') }
  // Gives the properties that the two fields for the axis ends share; they are spread into each
  // RibbonField, which adds only its label.
  const endField = (end: 'axisMin' | 'axisMax') => ({
    dir: 'ltr',
    inputMode: 'decimal' as const,
    value: cellToEntry({ v: chart[end], s }),
    disabled: lacks('bounds'),
    onCommit: (text: string) => {
      // Read with the same format that the value is shown in, and with that format's decimal sign,
      // so that what the field shows can be typed back.
      const { v } = entryToCell(text, { s }, { isNumber: true, decimal: decimalUnder(s.fmt) })
      // Text that doesn't come out as a number takes the end off again: "12" stores 12, while
      // "abc" passes undefined.
      change({ [end]: typeof v === 'number' ? v : undefined })
    },
  })
  // The controls store defaults by leaving them out. Gridlines turned on pass undefined and only
  // off is stored, as false; emptied axis titles pass undefined too. The chart's own title is
  // passed as typed, even when empty, since the field shows what shownTitle works out and not the
  // stored title. Ticking the legend puts it at the bottom, wherever it was before it was hidden.
  return (
    <>
      <Group title="النوع">
        <Btn
          icon={<Icon name="chart" />}
          label="تغيير نوع المخطط"
          large
          onClick={() => ins.changeChartType(id)}
        />
        <Btn
          icon={<Icon name="loop" />}
          label="تبديل الصف/العمود"
          large
          onClick={() => change({ byRow: !chart.byRow })}
        />
      </Group>
      <Group title="تخطيطات المخطط">
        <div className="rb-checks">
          <CheckBox
            label="تسميات البيانات"
            value={hasLabels(chart)}
            disabled={!takesLabels(chart.type)}
            onChange={labels => change({ labels })}
          />
          <CheckBox
            label="وسيلة الإيضاح"
            value={!!drawn.legend && chart.legend !== 'none'}
            disabled={!drawn.legend}
            onChange={on => change({ legend: on ? 'bottom' : 'none' })}
          />
          <div className="object-fields">
            <RibbonField
              label="العنوان"
              en="Title"
              value={shownTitle(book, calc, sheet, chart)}
              onCommit={title => change({ title })}
            />
          </div>
        </div>
      </Group>
      <Group title="عناصر المخطط">
        <div className="rb-col">
          <MenuButton
            icon="bullets"
            label="وسيلة الإيضاح في"
            showLabel
            disabled={!drawn.legend}
            rows={rows('legend')}
          />
          <MenuButton
            icon="chart-line"
            label="خط الاتجاه"
            showLabel
            disabled={isIdle('trendline')}
            rows={rows('trendline')}
          />
          <MenuButton
            icon="line-spacing"
            label="أشرطة الخطأ"
            showLabel
            disabled={isIdle('errorBars')}
            rows={rows('errorBars')}
          />
        </div>
        <div className="rb-checks">
          <CheckBox
            label="خطوط الشبكة"
            value={!lacks('gridlines') && chart.gridlines !== false}
            disabled={lacks('gridlines')}
            onChange={on => change({ gridlines: on ? undefined : false })}
          />
          <div className="object-fields">
            <RibbonField
              label="عنوان المحور الأفقي"
              value={chart.xTitle}
              disabled={lacks('titles')}
              onCommit={text => change({ xTitle: text || undefined })}
            />
            <RibbonField
              label="عنوان المحور العمودي"
              value={chart.yTitle}
              disabled={lacks('titles')}
              onCommit={text => change({ yTitle: text || undefined })}
            />
          </div>
        </div>
        <div className="object-fields">
          <RibbonField label="أدنى المحور" {...endField('axisMin')} />
          <RibbonField label="أقصى المحور" {...endField('axisMax')} />
        </div>
      </Group>
      <Group title="البيانات">
        <div className="object-fields stacked">
          <RibbonField
            label="نطاق البيانات"
            dir="ltr"
            value={chart.range}
            onCommit={range => change({ range })}
          />
        </div>
      </Group>
    </>
  )
}
