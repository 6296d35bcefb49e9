// The menu of a filter column: sorting, colours, rules and the list of values to tick.

import { useLayoutEffect, useMemo, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { tr } from '../../../i18n'
import { CommandMenu, Icon, keepTabInside, type MenuRow, usePopoverLayer } from '../../../ui'
import { type Hosted, type HostedProps, useController, useWatch } from '../../commands'
import { columnKind } from '../../model/lists/filtering'
import { asOffered } from '../../model/lists/otherForms'
import type { SortKey } from '../../model/lists/sorting'
import type { Color, SheetFilter } from '../../model/records'
import { typingIn } from '../../model/text/entry'
import { CUSTOM_FILTER } from './CustomFilterDialog'
import { TickList } from './TickList'
import { type ColumnPlace, useColumn, useColumnPlace } from './useColumn'
import './filter.css'

interface Opening {
  col: number
  /** In the window. */
  x: number
  y: number
}

export const FILTER_MENU: Hosted<Opening> = { slot: 'filterMenu', View: HostedMenu }

const CUSTOM_LABELS = { number: 'مرشحات الأرقام…', date: 'مرشحات التاريخ…', text: 'مرشحات نصية…' }

function HostedMenu({ args: { col, x, y }, onClose }: HostedProps<Opening>) {
  const filter = useWatch(ctl => ctl.sheet.field('filter'))
  const place = useColumnPlace(col, onClose)
  useLayoutEffect(() => {
    if (!filter) onClose()
  })
  return filter && place.current !== null
    ? createPortal(<FilterMenu {...{ x, y, place, filter, onClose }} />, document.body)
    : null
}

interface MenuProps extends Omit<Opening, 'col'> {
  place: ColumnPlace
  filter: SheetFilter
  onClose: () => void
}

function FilterMenu({ place, x, y, filter, onClose }: MenuProps) {
  const ctl = useController()
  const { cmd, sheet, calc } = ctl
  const root = useFitOnScreen(x, y, !!sheet.field('rtl'))
  usePopoverLayer(true, root, onClose)
  const col = place.current!
  const { values, colors } = useColumn(filter.range, place)
  const [kind] = useState(() => columnKind(sheet, calc, filter.range, col))
  const checked = filter.criteria?.[col]
  const ticked = useMemo(() => checked && values && asOffered(checked, values.others), [checked, values])
  const hasColors = colors.fills.length + colors.fonts.length > 0

  const sort = (key: Omit<SortKey, 'col'>) => cmd.sortFiltered({ col, ...key })
  const swatch = (verb: string, color: Color | null, run: () => void, isFont = false) => (
    <button
      key={`${isFont} ${color}`}
      type="button"
      className={isFont ? 'font' : undefined}
      aria-label={`${tr(verb)} ${color ?? tr('بلا تعبئة')}`}
      dir={color ? 'ltr' : undefined} // of the tooltip
      title={color ?? tr('بلا تعبئة')}
      style={{ [isFont ? 'color' : 'background']: color ?? undefined }}
      onClick={() => {
        onClose()
        run()
      }}
    >
      {isFont && 'A'}
    </button>
  )
  const rows: MenuRow[] = [
    { label: 'فرز من الأصغر إلى الأكبر', icon: <Icon name="sort-up" size={16} />, run: () => sort({}) },
    {
      label: 'فرز من الأكبر إلى الأصغر',
      icon: <Icon name="sort-down" size={16} />,
      run: () => sort({ desc: true }),
    },
    colors.fills.length > 0 && { title: 'فرز حسب اللون' },
    {
      node: (
        <div className="filter-colors">
          {colors.fills.map(color => swatch('فرز', color, () => sort({ color })))}
        </div>
      ),
    },
    {
      label: 'مسح التصفية من هذا العمود',
      icon: <Icon name="filter-clear" size={16} />,
      disabled: !checked?.length && !filter.rules?.[col],
      run: () => cmd.setFilterValues(col, null),
    },
    hasColors && { title: 'تصفية حسب اللون' },
    {
      node: (
        <div className="filter-colors">
          {colors.fills.map(color =>
            swatch('تصفية', color, () => cmd.setFilterRule(col, { kind: 'color', color })),
          )}
          {colors.fonts.map(color =>
            swatch('تصفية', color, () => cmd.setFilterRule(col, { kind: 'color', color, font: true }), true),
          )}
        </div>
      ),
    },
    {
      label: CUSTOM_LABELS[kind],
      run: () => {
        const { order, decimal } = typingIn(sheet, { ...filter.range, left: col })
        ctl.show(CUSTOM_FILTER, { col, kind, order, decimal })
      },
    },
    kind === 'number' && { label: 'أعلى 10…', run: () => cmd.askTopFilter(col) },
    kind === 'number' && {
      label: 'أعلى من المتوسط',
      run: () => cmd.setFilterRule(col, { kind: 'average' }),
    },
    kind === 'number' && {
      label: 'أقل من المتوسط',
      run: () => cmd.setFilterRule(col, { kind: 'average', below: true }),
    },
    'line',
  ]

  return (
    <div
      ref={root}
      className="popover filter-menu"
      role="dialog"
      aria-label={tr('تصفية')}
      onKeyDown={keepTabInside}
    >
      <CommandMenu rows={rows} close={onClose} />
      <TickList
        values={values?.texts ?? null}
        checked={ticked}
        onClose={onClose}
        onApply={texts => {
          onClose()
          cmd.setFilterValues(col, texts)
        }}
      />
    </div>
  )
}

const EDGE = 4

/** Keeps the box at the point as far as the window allows, also when its size changes. */
function useFitOnScreen(x: number, y: number, opensLeft: boolean) {
  const root = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const box = root.current!
    const place = () => {
      const within = (at: number, length: number, room: number) =>
        Math.max(EDGE, Math.min(at, room - length - EDGE))
      const left = opensLeft ? x - box.offsetWidth : x
      box.style.left = `${within(left, box.offsetWidth, window.innerWidth)}px`
      box.style.top = `${within(y, box.offsetHeight, window.innerHeight)}px`
    }
    place()
    const observer = new ResizeObserver(place)
    observer.observe(box)
    return () => observer.disconnect()
  }, [x, y, opensLeft])
  return root
}
