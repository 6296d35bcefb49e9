// The Alignment group: where text stands in its cell, wrapping, turning, indents and merging.

import { english } from '../../../i18n'
import { Btn, CommandMenu, Group, Icon, Split } from '../../../ui'
import { type SheetController, selectedSize, useController, useWatch } from '../../commands'
import { actionAllowed } from '../../model/protection'
import { MenuButton } from '../parts'

/**
 * The `va` of each entry is the value written to the style, except for 'bottom', which is the
 * default and is stored as no value.
 */
const VERTICAL = [
  { va: 'top', icon: 'align-top', label: 'محاذاة للأعلى' },
  { va: 'middle', icon: 'align-middle', label: 'توسيط عمودي' },
  { va: 'bottom', icon: 'align-bottom', label: 'محاذاة للأسفل' },
] as const

/**
 * Written in left-to-right order. The reversed list below is a copy, so this one keeps its order.
 */
const LEFT_TO_RIGHT = [
  { ha: 'left', icon: 'align-left', label: 'محاذاة لليسار' },
  { ha: 'center', icon: 'align-center', label: 'توسيط' },
  { ha: 'right', icon: 'align-right', label: 'محاذاة لليمين' },
] as const
/** The button for the left stands at the left in both languages. */
const HORIZONTAL = english ? LEFT_TO_RIGHT : LEFT_TO_RIGHT.toReversed()

/**
 * The number is stored as `rot` and compared with it to tick the row. Positive angles turn
 * counterclockwise and negative ones clockwise; 255 is the entry for vertical text, not a turn by
 * that many degrees.
 */
const ANGLES = [
  [45, 'بزاوية عكس عقارب الساعة'],
  [-45, 'بزاوية مع عقارب الساعة'],
  [255, 'نص عمودي'],
  [90, 'تدوير النص لأعلى'],
  [-90, 'تدوير النص لأسفل'],
  [0, 'بلا تدوير'],
] as const

/**
 * The first item is the argument of `cmd.merge`. The button beside this menu runs 'center'
 * directly.
 */
const MERGES = [
  ['center', 'دمج وتوسيط'],
  ['across', 'دمج عبر الصفوف'],
  ['merge', 'دمج الخلايا'],
  ['unmerge', 'إلغاء دمج الخلايا'],
] as const

/**
 * The new value is settled before applyLarge is called, from the current style, so a selection
 * that mixes wrapped and unwrapped cells ends up all the same.
 */
function toggleWrap(ctl: SheetController): void {
  const { cmd } = ctl
  const wrap = !cmd.style.wrap
  void ctl.applyLarge('cells', selectedSize(ctl), () => cmd.setStyle({ wrap }))
}

export function AlignmentGroup() {
  const ctl = useController()
  const { cmd } = ctl
  // A cell without a vertical alignment counts as 'bottom', so that button is lit for it. `ha` has
  // no such default: with none set, no horizontal button is lit.
  const style = useWatch(({ cmd }) => {
    const { ha, va = 'bottom', wrap } = cmd.style
    return { ha, va, wrap }
  })
  const openFormat = () => cmd.styles.openFormat('المحاذاة')
  // The indent never goes below 0, and 0 is stored as no value. From no indent, +1 gives 1; from
  // 1, -1 gives 0 and so removes it; a further -1 changes nothing.
  const indentBy = (step: number) =>
    cmd.setStyle({ indent: Math.max(0, (cmd.style.indent ?? 0) + step) || undefined })
  // Goes through applyLarge with the size of the selection, because both the style and the row
  // heights may touch many cells.
  const turn = (angle: number) =>
    ctl.applyLarge('cells', selectedSize(ctl), () => {
      // An angle of 0 removes the setting instead of storing it; angleRows reads a missing one as
      // 0.
      cmd.setStyle({ rot: angle || undefined })
      // Turned text takes another height, so the rows are fitted after the style is set and not
      // before. On a sheet whose protection forbids formatting rows, the text turns and the
      // heights stay.
      if (actionAllowed(ctl.sheet, 'formatRows')) cmd.autoFit('rows')
    })
  // Built when the menu asks for it, since `rot` isn't among the values watched above. A cell
  // without an angle ticks the last entry, the one for no turning.
  const angleRows = () => [
    ...ANGLES.map(([angle, label]) => ({
      label,
      checked: angle === (cmd.style.rot ?? 0),
      run: () => turn(angle),
    })),
    { label: 'تنسيق محاذاة الخلية…', run: openFormat },
  ]

  // Pressing a lit alignment button again clears the setting. For the bottom button that makes no
  // difference, as it stores no value either way.
  return (
    <Group title="المحاذاة" onMore={openFormat}>
      <div className="rb-rows sheet-alignment">
        <div className="rb-row">
          {VERTICAL.map(({ va, icon, label }) => (
            <Btn
              key={va}
              icon={<Icon name={icon} />}
              label={label}
              active={style.va === va}
              onClick={() => cmd.setStyle({ va: va === 'bottom' || style.va === va ? undefined : va })}
            />
          ))}
          <Btn
            icon={<Icon name="wrap-text" />}
            label="التفاف النص"
            showLabel
            active={!!style.wrap}
            onClick={() => toggleWrap(ctl)}
          />
          <MenuButton icon="text-angle" label="الاتجاه" isOnCells rows={angleRows} />
        </div>
        <div className="rb-row">
          {HORIZONTAL.map(({ ha, icon, label }) => (
            <Btn
              key={ha}
              icon={<Icon name={icon} />}
              label={label}
              active={style.ha === ha}
              onClick={() => cmd.setStyle({ ha: style.ha === ha ? undefined : ha })}
            />
          ))}
          <Btn icon={<Icon name="outdent" />} label="إنقاص المسافة البادئة" onClick={() => indentBy(-1)} />
          <Btn icon={<Icon name="indent" />} label="زيادة المسافة البادئة" onClick={() => indentBy(1)} />
          <Split
            label="دمج"
            button={
              <Btn
                icon={<Icon name="merge-cells" />}
                label="دمج وتوسيط"
                showLabel
                onClick={() => cmd.merge('center')}
              />
            }
          >
            {close => (
              <CommandMenu
                rows={MERGES.map(([kind, label]) => ({ label, run: () => cmd.merge(kind) }))}
                close={close}
              />
            )}
          </Split>
        </div>
      </div>
    </Group>
  )
}
