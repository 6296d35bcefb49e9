// The Conditional Formatting menu of the ribbon.

import { useLayoutEffect, useRef, useState } from 'react'
import { tr, trAs } from '../../../i18n'
import { Icon, Popover } from '../../../ui'
import { useCommands } from '../../commands'
import { BAR_COLORS, COLOR_SCALES, drawCondIcon, ICON_SETS } from '../../conditional'

/**
 * Shows the ribbon button whose popover offers the ready-made conditional rules. An entry closes
 * the popover and then calls a command of the `styles` group: some of these ask for a value first,
 * the swatches add their rule at once, and the last section opens a dialog or clears rules. The
 * icon sets are previewed on small canvases, painted by the same `drawCondIcon` that the
 * conditional module exports.
 */
export function ConditionalMenu() {
  return (
    <Popover icon={<Icon name="conditional-format" />} label="تنسيق شرطي" large>
      {close => <Panel close={close} />}
    </Popover>
  )
}

/** The rules that ask something in one column; beside them those that are added at once, and the management. */
function Panel({ close }: { close: () => void }) {
  const { styles } = useCommands()
  // Wraps an action into a click handler. The popover closes before the action runs, so a dialog
  // that the action opens does not come up while the menu is still there.
  const pick = (run: () => unknown) => () => {
    close()
    run()
  }
  const title = (text: string) => <div className="menu-title">{tr(text)}</div>
  // The ending defaults to an ellipsis, for entries that ask something further. The two that clear
  // rules act at once and pass an empty ending.
  const entry = (label: string, run: () => unknown, more = '…', en?: string) => (
    <button type="button" className="menu-item" data-ar={label} onClick={pick(run)}>
      {trAs(label, en) + more}
    </button>
  )
  // The translated label serves twice, as the text of the entry and as the title of the form that
  // `compare` opens.
  const compare = (op: 'gt' | 'lt' | 'between' | 'eq', label: string, en?: string) =>
    entry(label, () => styles.compare(op, trAs(label, en)), '…', en)

  // The flags of `topRule` are `bottom` and then `percent`: (false, true) is the top 10% and
  // (true, false) the lowest 10 items. The colours of a scale are copied into the new rule, so
  // that it does not share its array with `COLOR_SCALES`.
  return (
    <div className="conditional-menu">
      <div className="menu">
        {title('قواعد تمييز الخلايا')}
        {compare('gt', 'أكبر من', 'Greater Than')}
        {compare('lt', 'أقل من', 'Less Than')}
        {compare('between', 'بين')}
        {compare('eq', 'يساوي', 'Equal To')}
        {entry('النص الذي يحتوي على', styles.textRule)}
        {entry('تاريخ يقع في', styles.dateRule)}
        {entry('القيم المكررة', styles.duplicates)}
        {title('قواعد الأعلى والأدنى')}
        {entry('أعلى 10 عناصر', () => styles.topRule(false, false))}
        {entry('أعلى 10%', () => styles.topRule(false, true))}
        {entry('أدنى 10 عناصر', () => styles.topRule(true, false))}
        {entry('أدنى 10%', () => styles.topRule(true, true))}
        {entry('أعلى من المتوسط', () => styles.averageRule('above'))}
        {entry('أقل من المتوسط', () => styles.averageRule('below'))}
      </div>
      <div className="menu">
        {title('أشرطة البيانات')}
        <div className="rule-swatches">
          {BAR_COLORS.map((color, i) => (
            <button
              key={color}
              type="button"
              aria-label={`${tr('شريط بيانات')} ${i + 1}`}
              style={{ background: `linear-gradient(to right, ${color} 60%, transparent 60%)` }}
              onClick={pick(() => styles.addRule({ kind: 'bars', colors: [color] }))}
            />
          ))}
        </div>
        {title('مقاييس الألوان')}
        <div className="rule-swatches">
          {COLOR_SCALES.map(({ id, label, colors }) => (
            <button
              key={id}
              type="button"
              title={tr(label)}
              aria-label={tr(label)}
              style={{ background: `linear-gradient(to right, ${colors.join(', ')})` }}
              onClick={pick(() => styles.addRule({ kind: 'scale', colors: [...colors] }))}
            />
          ))}
        </div>
        {title('مجموعات الأيقونات')}
        <div className="rule-swatches icon-sets">
          {ICON_SETS.map(({ id, label, count }) => (
            <button
              key={id}
              type="button"
              title={tr(label)}
              aria-label={tr(label)}
              onClick={pick(() => styles.addRule({ kind: 'icons', icons: id }))}
            >
              <Icons set={id} count={count} />
            </button>
          ))}
        </div>
        {title('القواعد')}
        {entry('قاعدة جديدة', () => styles.setDialog({ kind: 'rule' }))}
        {entry('مسح القواعد من الخلايا المحددة', () => styles.clearRules('selection'), '')}
        {entry('مسح القواعد من الورقة كلها', () => styles.clearRules('sheet'), '')}
        {entry('إدارة القواعد', () => styles.setDialog({ kind: 'manage' }))}
      </div>
    </div>
  )
}

/**
 * Width in CSS pixels that each icon takes; with the offset of 1 below, three icons start at 1, 17
 * and 33.
 */
const ICON_STEP = 16
const ICONS_HEIGHT = 14

/** The icon of the lowest values stands at the left. */
function Icons({ set, count }: { set: string; count: number }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  // Without a setter, the ratio of the first render holds for as long as the component is mounted,
  // so the canvas size and the drawing scale agree.
  const [ratio] = useState(window.devicePixelRatio)
  const width = count * ICON_STEP
  // A layout effect draws before the browser paints, so the canvas is not seen blank first.
  useLayoutEffect(() => {
    const g = canvas.current!.getContext('2d')!
    // Clears the pixels and the transform. Otherwise a second run on the same canvas would
    // multiply the scale and draw over the old icons.
    g.reset()
    g.scale(ratio, ratio)
    for (let i = 0; i < count; i++) drawCondIcon(g, set, i, ICON_STEP * i + 1, 1, 12)
  }, [set, count, ratio])
  // The bitmap is sized in device pixels and the style in CSS pixels: three icons at a ratio of 2
  // give a bitmap of 96 by 28, shown at 48 by 14.
  return (
    <canvas
      ref={canvas}
      width={width * ratio}
      height={ICONS_HEIGHT * ratio}
      style={{ width, height: ICONS_HEIGHT }}
    />
  )
}
