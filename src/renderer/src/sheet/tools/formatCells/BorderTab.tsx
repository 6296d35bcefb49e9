// The Border tab: a pen, presets, and a diagram of the selection whose edges are switched on and off.

import { tr, trAs } from '../../../i18n'
import { Icon, type IconName } from '../../../ui'
import { BORDER_LINES } from '../../cellLook'
import { useController } from '../../commands'
import { sameValue } from '../../model/plain'
import type { BorderLine } from '../../model/records'
import { BorderDiagram, EdgeIcon, LineSample, type ScreenSide } from './BorderDiagram'
import { Captioned, FieldBox } from './controls'
import type { Side, Sides, TabProps } from './form'
import { ColorDrop } from './Palette'

/**
 * These are the sheet's own sides, not the screen's. The outer preset passes them to put without
 * mirroring, which holds because left and right are both in the set.
 */
const OUTER: readonly Side[] = ['top', 'bottom', 'left', 'right']
const ALL: readonly Side[] = [...OUTER, 'insideH', 'insideV', 'bd', 'bu']

/** The diagram shows the screen's sides, and a right-to-left sheet is mirrored on screen. */
const MIRRORED: Partial<Record<ScreenSide, Side>> = { left: 'right', right: 'left', bd: 'bu', bu: 'bd' }

const LABELS: Readonly<Record<ScreenSide, string>> = {
  top: 'حد علوي',
  insideH: 'حد أفقي داخلي',
  bottom: 'حد سفلي',
  bu: 'حد قطري لأعلى',
  left: 'حد أيسر',
  insideV: 'حد عمودي داخلي',
  right: 'حد أيمن',
  bd: 'حد قطري لأسفل',
}

/**
 * The first pen has the style none, which the tab turns into a null line, so pressing an edge with
 * it removes a border. Its English text is undefined, since only some labels carry one.
 */
const PENS = [{ style: 'none', label: 'بلا', en: undefined }, ...BORDER_LINES]

export function BorderTab({ form, set }: TabProps) {
  const { sheet, sel, cmd } = useController()
  const { bt, bb, bl, br, bd, bu } = cmd.style
  // Edges changed in the form lie over those of the selection's style. A null in form.sides still
  // overrides, so a removed border disappears from the diagram. The inner edges have no
  // counterpart in the style and stay undefined until they are set here.
  const shown: Sides = { top: bt, bottom: bb, left: bl, right: br, bd, bu, ...form.sides }
  const { range } = sel
  // Only the two inner sides have an entry. For the others has[side] is undefined, which is why
  // the edge buttons compare with false instead of testing for a falsy value. A selection of rows
  // 3 to 5 in one column gives insideH true and insideV false.
  const has: Partial<Record<Side, boolean>> = {
    insideH: range.bottom > range.top,
    insideV: range.right > range.left,
  }
  const { pen, penColor } = form
  // Without a pen colour the key is left out altogether, and the diagram then draws the line in
  // black.
  const line: BorderLine | null = pen === 'none' ? null : { style: pen, ...(penColor && { color: penColor }) }

  // In a right-to-left sheet the screen's left edge is the sheet's right one. The top, bottom and
  // inner edges have no mirrored side and fall through to themselves.
  const sideOf = (side: ScreenSide) => (sheet.field('rtl') && MIRRORED[side]) || side
  const lineAt = (side: ScreenSide) => shown[sideOf(side)]
  // Adds to the edges already changed, the later value winning. A null is stored as a change,
  // whereas an absent side means that edge is left alone.
  const put = (sides: readonly Side[], to: BorderLine | null) =>
    set({ sides: { ...form.sides, ...Object.fromEntries(sides.map(side => [side, to])) } })
  // A press removes an edge only if it already looks like the pen. With a thick pen, a thin edge
  // first becomes thick, and a second press clears it. With the pen none both branches give null.
  const toggle = (side: ScreenSide) => put([sideOf(side)], sameValue(lineAt(side), line) ? null : line)
  // Holds just the inner sides the selection really has. It is empty for a single cell, and the
  // inner preset is then disabled.
  const inner = ALL.filter(side => has[side])

  const preset = (icon: IconName, label: string, onClick: () => void, disabled = false) => (
    <button type="button" className="btn" disabled={disabled} onClick={onClick}>
      <Icon name={icon} size={18} />
      {tr(label)}
    </button>
  )
  const edge = (side: ScreenSide) => (
    <button
      key={side}
      type="button"
      className="icon-btn"
      title={tr(LABELS[side])}
      aria-label={tr(LABELS[side])}
      aria-pressed={!!lineAt(side)}
      disabled={has[side] === false}
      onClick={() => toggle(side)}
    >
      <EdgeIcon side={side} />
    </button>
  )

  return (
    <div className="border-tab">
      <FieldBox title="الخط" en="Line">
        <Captioned title="النمط:">
          <div className="line-styles">
            {PENS.map(({ style, label, en }) => (
              <button
                key={style}
                type="button"
                title={trAs(label, en)}
                aria-label={trAs(label, en)}
                aria-pressed={style === pen}
                onClick={() => set({ pen: style })}
              >
                <LineSample style={style} />
              </button>
            ))}
          </div>
        </Captioned>
        <ColorDrop label="اللون:" none="تلقائي" value={penColor} onPick={color => set({ penColor: color })} />
      </FieldBox>
      <div>
        <FieldBox title="إعدادات مسبقة">
          <div className="button-row">
            {preset('border-none', 'بلا', () => put(ALL, null))}
            {preset('border-outside', 'خارجية', () => put(OUTER, line))}
            {preset('borders', 'داخلية', () => put(inner, line), !inner.length)}
          </div>
        </FieldBox>
        <FieldBox title="الحد">
          <div className="border-edges" dir="ltr">
            <div className="edges-beside">{(['top', 'insideH', 'bottom'] as const).map(edge)}</div>
            <BorderDiagram
              hasRows={!!has.insideH}
              hasCols={!!has.insideV}
              lineAt={lineAt}
              onToggle={toggle}
            />
            <div className="edges-under">{(['bu', 'left', 'insideV', 'right', 'bd'] as const).map(edge)}</div>
          </div>
        </FieldBox>
      </div>
      <p className="hint">
        {tr('اختر نمط الخط ولونه، ثم انقر على الإعدادات المسبقة أو مخطط المعاينة أو الأزرار حوله.')}
      </p>
    </div>
  )
}
