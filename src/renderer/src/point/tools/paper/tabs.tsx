// The tabs of the Handout Master and the Notes Master.

import { trWith } from '../../../i18n'
import { CheckBox, Group, Icon, stop } from '../../../ui'
import type { PointProps, RibbonTab } from '../../commands'
import { NOTES_SIZE, SLIDES_PER_PAGE } from '../../print'
import { CloseMasterGroup } from '../master'
import { ChoiceDrop } from '../pickers'

/**
 * These values exist only in the menu; what is stored is the flag `landscape`.
 */
const ORIENTATIONS = [
  { value: 'portrait', label: 'عمودي', en: 'Portrait' },
  { value: 'landscape', label: 'أفقي', en: 'Landscape' },
]
const PER_PAGE = SLIDES_PER_PAGE.map(value => ({
  value,
  label: trWith('{0} شريحة', value),
}))
/**
 * In points, as notesFontSize multiplies them by PX_PER_POINT.
 */
const NOTES_SIZES = [10, 11, 12, 14, 16, 18, 20, 24].map(value => ({ value, label: String(value) }))

/**
 * The patch has a shape that both setHandout and setNotesMaster take, so one control serves both
 * masters.
 */
interface OrientationProps {
  label: string
  landscape?: boolean
  onPick: (patch: { landscape?: boolean }) => void
}

/**
 * Upright is stored by absence: picking 'portrait' sends { landscape: undefined }, which removes
 * the field, and a missing field reads as 'portrait' again.
 */
const Orientation = ({ label, landscape, onPick }: OrientationProps) => (
  <ChoiceDrop
    large
    icon={<Icon name="orientation" />}
    label={label}
    options={ORIENTATIONS}
    current={landscape ? 'landscape' : 'portrait'}
    onPick={choice => onPick({ landscape: choice === 'landscape' || undefined })}
  />
)

/**
 * setHandout is handed over without its object. That works because paperCommands writes it as an
 * arrow function over `deck`, without `this`.
 */
const HandoutSetupGroup = ({ cmd }: PointProps) => (
  <Group title="إعداد الصفحة">
    <Orientation label="اتجاه النشرة" landscape={cmd.handout.landscape} onPick={cmd.setHandout} />
    <ChoiceDrop
      large
      icon={<Icon name="many-pages" />}
      label="شرائح لكل صفحة"
      options={PER_PAGE}
      current={cmd.handout.perPage}
      onPick={perPage => cmd.setHandout({ perPage })}
    />
  </Group>
)

/**
 * While no size is stored the menu marks NOTES_SIZE, the same fallback that notesFontSize uses, so
 * menu and page agree. Picking a size stores it, even if it equals the fallback.
 */
const NotesSetupGroup = ({ cmd }: PointProps) => (
  <Group title="إعداد الصفحة">
    <Orientation
      label="اتجاه صفحة الملاحظات"
      landscape={cmd.notesMaster.landscape}
      onPick={cmd.setNotesMaster}
    />
    <ChoiceDrop
      large
      icon={<Icon name="font-size" />}
      label="حجم خط الملاحظات"
      options={NOTES_SIZES}
      current={cmd.notesMaster.size ?? NOTES_SIZE}
      onPick={size => cmd.setNotesMaster({ size })}
    />
  </Group>
)

/**
 * Stands in both tabs and edits the one `nh` of the deck, so a mark changed under one master is
 * changed under the other as well.
 */
function NotesHandoutsMarks({ cmd }: PointProps) {
  const { nh } = cmd
  // The box is ticked when there is a text, so an empty header counts as none.
  const textMark = (name: 'header' | 'footer') => ({
    value: !!nh[name],
    // A tick alone has no text to store, so it opens the dialog; until a text is applied there,
    // the box stays unticked. Unticking removes the text itself, and a later tick does not bring
    // it back.
    onChange: (on: boolean) => (on ? cmd.editNH() : cmd.setNH({ [name]: undefined })),
  })
  return (
    <Group title="عناصر نائبة" onMore={cmd.editNH}>
      <div className="rb-col view-checks" onMouseDown={stop}>
        <CheckBox label="رأس" {...textMark('header')} />
        <CheckBox label="التاريخ" value={!!nh.date} onChange={on => cmd.setNH({ date: on || undefined })} />
      </div>
      <div className="rb-col view-checks" onMouseDown={stop}>
        <CheckBox label="تذييل" {...textMark('footer')} />
        <CheckBox label="رقم الصفحة" value={nh.number !== false} onChange={number => cmd.setNH({ number })} />
      </div>
    </Group>
  )
}

export const HANDOUT_TAB: RibbonTab = {
  label: 'النشرة الرئيسية',
  // The tab depends on the view alone and disappears once another view is chosen.
  shown: cmd => cmd.view === 'handout',
  groups: [HandoutSetupGroup, NotesHandoutsMarks, CloseMasterGroup],
}

export const NOTES_MASTER_TAB: RibbonTab = {
  label: 'الملاحظات الرئيسية',
  // Tests for the Notes Master and not for the Notes Page view, where the notes themselves are
  // typed.
  shown: cmd => cmd.view === 'notesMaster',
  groups: [NotesSetupGroup, NotesHandoutsMarks, CloseMasterGroup],
}
