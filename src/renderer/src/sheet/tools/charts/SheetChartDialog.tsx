// Change Chart: a chart's kind, title, range and looks, beside its preview.

import { useDeferredValue } from 'react'
import {
  asKind,
  chartKind,
  hasLabels,
  kindLabel,
  PALETTE_LABELS,
  PALETTES,
  takesLabels,
} from '../../../drawing/charts'
import { CheckBox, type Choice, ChoiceBox } from '../../../ui'
import { guessChart, shownTitle, withoutCells } from '../../charts'
import { type Hosted, type HostedProps, useController } from '../../commands'
import type { ChartDef } from '../../model/records'
import type { StackEntry } from '../../objects'
import { putChart, useAskedObject } from '../objects'
import { OkDialog, TextBox } from '../parts'
import { RangeBox } from '../picking'
import { useChartDraft } from './chartDraft'
import { FamilyList } from './FamilyList'
import { FAMILIES, type Family, familyOf } from './families'
import { Option, Options, Preview, Tile } from './Preview'
import { RolesBox } from './RolesBox'

/**
 * Edits a draft of a chart's definition beside a live preview and puts it on the sheet when
 * confirmed. The controls change the draft through updater functions, and the family is read off
 * its kind. The title field and the large preview follow the draft directly, while the thumbnails
 * and the box of roles use a deferred copy. Closing without confirming drops the draft.
 */
export interface ChartArgs {
  def: ChartDef
  /** The chart that is changed. */
  asked?: StackEntry
}

export const CHART_DIALOG: Hosted<ChartArgs> = { slot: 'dialog', View: SheetChartDialog }

/**
 * The box works with strings, and the definition with a flag: 'rows' stands for a true byRow,
 * 'cols' for a false or absent one.
 */
const LINES: readonly Choice<string>[] = [
  { value: 'cols', label: 'الأعمدة' },
  { value: 'rows', label: 'الصفوف' },
]

const LEGENDS: readonly Choice<NonNullable<ChartDef['legend']> | ''>[] = [
  { value: '', label: 'تلقائي' },
  { value: 'bottom', label: 'أسفل' },
  { value: 'top', label: 'أعلى' },
  { value: 'right', label: 'جانب' },
  { value: 'none', label: 'بلا' },
]

/**
 * A palette without a label of its own is listed under its key, so a new one appears here even
 * before it is named.
 */
const COLORS: readonly Choice<string>[] = [
  { value: '', label: 'ألوان النسق' },
  ...Object.keys(PALETTES).map(value => ({ value, label: PALETTE_LABELS[value] ?? value })),
]

function SheetChartDialog({ args: { def: start, asked }, onClose }: HostedProps<ChartArgs>) {
  const ctl = useController()
  const object = useAskedObject(asked)
  const { book, calc, sheet } = ctl
  const { def, setDef, seen } = useChartDraft(start)
  // Keys in the range field do not wait for a thumbnail of every kind.
  const settled = useDeferredValue(def)
  // Works on the newest draft and not on the one of this render, so two changes in quick
  // succession both hold.
  const set = (fields: Partial<ChartDef>) => setDef(now => ({ ...now, ...fields }))
  // Rest is a fresh object without the field, so deleting from it leaves the earlier draft
  // untouched. A value is then laid over it; without one the key stays absent. With legend 'top'
  // and colors in the draft, choosing a palette keeps the legend, drops the colors and adds the
  // palette.
  const setOrRemove = (field: 'legend' | 'palette') => (value: string) =>
    setDef(({ [field]: _old, ...rest }) => {
      // A palette that is chosen is meant for all series.
      if (field === 'palette') delete rest.colors
      return value ? { ...rest, [field]: value } : rest
    })
  // The draft passes through withoutCells before the guess for the new range is laid over it.
  // Where both have a field, the guess wins; the rest of what withoutCells leaves is kept.
  const setRange = (range: string) =>
    setDef(now => ({ ...withoutCells(now), ...guessChart(book, calc, sheet, range) }))
  // Derived and not stored, so the marked family cannot disagree with the kind, also when a new
  // range brings another kind.
  const family = familyOf(def.type)
  const choose = (type: string) => setDef(now => asKind(now, type))
  // A family has no state of its own here: choosing one means choosing its first kind.
  const chooseFamily = ({ kinds }: Family) => choose(kinds[0])
  const apply = () => {
    onClose()
    // Hands on the draft itself, not the deferred copy, which may still lag behind the last key.
    putChart(ctl, seen, def, object)
  }
  return (
    <OkDialog title={asked ? 'تغيير المخطط' : 'إدراج مخطط'} wide onSubmit={apply} onClose={onClose}>
      <div className="chart-picker">
        <FamilyList families={FAMILIES} family={family} onChoose={chooseFamily} />
        <section>
          <Options label="نوع المخطط" className="chart-tiles">
            {family.kinds.map(type => (
              <Option
                key={type}
                tip={kindLabel(type)}
                selected={type === def.type}
                onChoose={() => choose(type)}
              >
                <Tile def={settled} type={type} w={90} h={62} />
              </Option>
            ))}
          </Options>
          <div className="chart-form">
            <div>
              <TextBox
                label="العنوان"
                autoFocus
                value={shownTitle(book, calc, sheet, def)}
                onChange={title => set({ title })}
              />
              <RangeBox
                several
                isFollowed
                label="نطاق البيانات"
                dir="ltr"
                value={def.range}
                onChange={setRange}
              />
              <div className="field-pair">
                <ChoiceBox
                  label="السلاسل في"
                  options={LINES}
                  value={def.byRow ? 'rows' : 'cols'}
                  onChange={lines => set({ byRow: lines === 'rows' })}
                />
                <ChoiceBox
                  label="وسيلة الإيضاح"
                  options={LEGENDS}
                  disabled={!chartKind(def.type).drawn.legend}
                  value={def.legend ?? ''}
                  onChange={setOrRemove('legend')}
                />
              </div>
              <ChoiceBox
                label="الألوان"
                options={COLORS}
                value={def.palette ?? ''}
                onChange={setOrRemove('palette')}
              />
              <CheckBox
                label="تسميات البيانات"
                value={hasLabels(def)}
                disabled={!takesLabels(def.type)}
                onChange={labels => set({ labels })}
              />
            </div>
            <Preview def={def} w={420} h={240} alt="معاينة" />
            <RolesBox def={settled} onChange={set} />
          </div>
        </section>
      </div>
    </OkDialog>
  )
}
