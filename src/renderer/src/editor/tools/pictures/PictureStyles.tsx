// The Picture Styles group: frames, shadows and the other effects around a picture.

import {
  GLOWS,
  lookOf,
  PICTURE_STYLES,
  type PictureBorder,
  type PictureLook,
  REFLECTIONS,
  SHADOWS,
  SOFT_EDGES,
} from '../../../pictures'
import type { MenuRow } from '../../../ui'
import { Group, SwatchGrid } from '../../../ui'
import { ActionMenu } from '../../actions/ActionMenu'
import { setLook, setPictureStyle } from '../../pictures'
import type { PictureProps } from './PictureAdjust'
import { Thumbs } from './Thumbs'

const BORDER_COLORS = [
  '#000000',
  '#ffffff',
  '#7f7f7f',
  '#c00000',
  '#ed7d31',
  '#ffc000',
  '#70ad47',
  '#4472c4',
  '#7030a0',
]
const BORDER_WIDTHS = [1, 2, 3, 4.5, 6, 8]
/**
 * What a border starts from when the picture has none: choosing only "dashed" then gives a black
 * dashed border 3 wide.
 */
const NEW_BORDER: PictureBorder = { color: '#000000', width: 3 }

const DASHES = [
  { dash: 'solid', label: 'متصل', en: 'Solid' },
  { dash: 'dashed', label: 'متقطع' },
  { dash: 'dotted', label: 'منقّط' },
  { dash: 'double', label: 'مزدوج' },
] as const

/**
 * A patch names only the fields of the look that are to change. The rows ask for a field to be
 * taken off by giving it as undefined.
 */
type Change = (patch: PictureLook) => void

function borderMenu({ border }: PictureLook, change: Change, close: () => void): MenuRow[] {
  // The patch carries the border as one whole object, so its other properties have to be copied
  // in. Later spreads win: the defaults, then the present border, then the change. Picking width 2
  // on a #c00000 border 6 wide gives #c00000 at width 2.
  const changeBorder = (patch: Partial<PictureBorder>) =>
    change({ border: { ...NEW_BORDER, ...border, ...patch } })
  // The swatches are a custom node and not an ordinary row with a `run`, so picking a colour
  // closes the menu itself.
  const pick = (color: string) => {
    close()
    changeBorder({ color })
  }
  return [
    { node: <SwatchGrid colors={BORDER_COLORS} current={border?.color} onPick={pick} /> },
    { label: 'بلا حد', run: () => change({ border: undefined }) },
    { title: 'السماكة' },
    ...BORDER_WIDTHS.map(width => ({
      label: `${width} بكسل`,
      checked: width === border?.width,
      // Without a border the width is undefined, which equals no entry, so no thickness is
      // checked.
      run: () => changeBorder({ width }),
    })),
    { title: 'شرطات' },
    ...DASHES.map(({ dash, ...words }) => ({
      ...words,
      checked: dash === (border?.dash ?? 'solid'),
      // NEW_BORDER holds no dash, so a border made from a colour or a width alone counts as solid
      // here.
      run: () => changeBorder({ dash }),
    })),
  ]
}

function effectMenu(look: PictureLook, change: Change): MenuRow[] {
  // Builds one row for one field of the look, with the type of `value` tied to that field. Left
  // out, `value` makes the row that removes the effect, and it is checked while the look lacks the
  // field. The `|| undefined` does the same for a soft edge of 0, which would otherwise never
  // equal a missing field. What is written is the value as given, 0 included.
  const choice = <Name extends keyof PictureLook>(name: Name, label: string, value?: PictureLook[Name]) => ({
    label,
    checked: look[name] === (value || undefined),
    run: () => change({ [name]: value }),
  })
  return [
    { title: 'ظل' },
    choice('shadow', 'بلا ظل'),
    ...SHADOWS.map(({ id, label }) => choice('shadow', label, id)),
    { title: 'انعكاس' },
    ...REFLECTIONS.map(({ value, label }) => choice('reflect', label, value)),
    { title: 'توهج' },
    choice('glow', 'بلا توهج'),
    ...GLOWS.map(({ id, label }) => choice('glow', label, id)),
    { title: 'حواف ناعمة' },
    ...SOFT_EDGES.map(width => choice('soft', width ? `${width} بكسل` : 'بلا حواف ناعمة', width)),
  ]
}

export function PictureStyles({ editor, attrs }: PictureProps) {
  // Read again on each render, so the check marks in both menus follow the selected picture.
  const look = lookOf(attrs)
  const change: Change = patch => setLook(editor, patch)
  // A ready-made style goes through setPictureStyle and not through `change`, which patches single
  // fields. As with the swatches, the previews are a custom node, so `pick` closes the menu.
  const styles = (close: () => void): MenuRow[] => {
    const pick = (style: PictureLook) => {
      close()
      setPictureStyle(editor, style)
    }
    return [{ node: <Thumbs large src={attrs.src} items={PICTURE_STYLES} onPick={pick} /> }]
  }
  return (
    <Group title="أنماط الصورة">
      <ActionMenu large icon="image" label="أنماط سريعة" rows={styles} />
      <div className="rb-col">
        <ActionMenu icon="outline-color" label="حد الصورة" rows={close => borderMenu(look, change, close)} />
        <ActionMenu icon="effects" label="تأثيرات الصورة" rows={() => effectMenu(look, change)} />
      </div>
    </Group>
  )
}
