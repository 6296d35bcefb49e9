// The tab of the Slide Master view.

import { Btn, Group, Icon } from '../../../ui'
import type { PointProps, RibbonTab } from '../../commands'
import { ChoiceDrop } from '../pickers'

/**
 * Draws the ribbon tab that belongs to the master view. Its groups hold no state: each button
 * calls a command from `cmd`, and the tab's `shown` test reads `cmd.view`. Leaving the view
 * therefore also takes the tab away.
 */
const SHAPES = [
  { value: 'rect', label: 'مستطيل' },
  { value: 'ellipse', label: 'شكل بيضاوي' },
  { value: 'line', label: 'خط', en: 'Line' },
]

/**
 * These are the same insert commands that ordinary slides use; nothing here names the master as
 * their target.
 */
function EditMasterGroup({ cmd }: PointProps) {
  return (
    <Group title="تحرير الرئيسية">
      <Btn large icon={<Icon name="text-box" />} label="مربع نص" onClick={cmd.insertText} />
      <ChoiceDrop
        large
        icon={<Icon name="shapes" />}
        label="أشكال"
        options={SHAPES}
        onPick={cmd.insertShape}
      />
      <Btn large icon={<Icon name="image" />} label="صورة" onClick={cmd.insertPicture} />
    </Group>
  )
}

/**
 * Pressing a button whose field is already on the master selects that box, since `masterField`
 * looks for one before it makes another.
 */
function PlaceholdersGroup({ cmd }: PointProps) {
  return (
    <Group title="عناصر نائبة">
      <Btn
        large
        icon={<Icon name="page-number" />}
        label="رقم الشريحة"
        onClick={() => cmd.masterField('slidenum')}
      />
      <Btn large icon={<Icon name="calendar" />} label="التاريخ" onClick={() => cmd.masterField('date')} />
      <Btn large icon={<Icon name="footer" />} label="تذييل" onClick={() => cmd.masterField('footer')} />
    </Group>
  )
}

export function CloseMasterGroup({ cmd }: PointProps) {
  return (
    <Group title="إغلاق">
      <Btn
        large
        icon={<Icon name="cancel" />}
        label="إغلاق طريقة العرض الرئيسية"
        onClick={() => cmd.setView('normal')}
      />
    </Group>
  )
}

export const MASTER_TAB: RibbonTab = {
  label: 'الشريحة الرئيسية',
  // `setView('normal')` in the closing group makes this false.
  shown: cmd => cmd.view === 'master',
  groups: [EditMasterGroup, PlaceholdersGroup, CloseMasterGroup],
}
