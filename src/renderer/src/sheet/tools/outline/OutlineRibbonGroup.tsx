// The Data tab's group for the outline.

import { Btn, CommandMenu, Group, Icon, type MenuRow, Split } from '../../../ui'
import { useCommands, useWatch } from '../../commands'

/**
 * Draws two split buttons for grouping and ungrouping, then buttons for subtotals and for showing
 * or hiding detail, and hands each click to the `data` commands. The large half of a split button
 * passes no axis, so the command takes it from the selection; the menu rows name the axis, or
 * clear the outline. The component keeps no state and watches only the sheet's direction.
 */
export function OutlineRibbonGroup() {
  const { data } = useCommands()
  // The string is taken apart into its two arrows. Grouping shows → in a left-to-right sheet and ←
  // in a right-to-left one, in step with `OUTLINE_KEY`, which also goes by the sheet's direction.
  const [deeper, shallower] = useWatch(({ sheet }) => (sheet.field('rtl') ? '←→' : '→←'))
  const grouping: MenuRow[] = [
    { label: 'تجميع الصفوف', run: () => data.group('rows') },
    { label: 'تجميع الأعمدة', run: () => data.group('cols') },
    { label: 'مخطط تفصيلي تلقائي', run: () => data.autoOutline() },
  ]
  const ungrouping: MenuRow[] = [
    { label: 'فك تجميع الصفوف', run: () => data.ungroup('rows') },
    { label: 'فك تجميع الأعمدة', run: () => data.ungroup('cols') },
    { label: 'مسح المخطط التفصيلي', run: () => data.ungroup('clear') },
  ]
  return (
    <Group title="المخطط التفصيلي">
      <Split
        label="تجميع"
        button={
          <Btn
            icon={<Icon name="group-rows" />}
            label="تجميع"
            shortcut={`Shift+Alt+${deeper}`}
            large
            onClick={() => data.group()}
          />
        }
      >
        {close => <CommandMenu rows={grouping} close={close} />}
      </Split>
      <Split
        label="فك التجميع"
        button={
          <Btn
            icon={<Icon name="ungroup-rows" />}
            label="فك التجميع"
            shortcut={`Shift+Alt+${shallower}`}
            large
            onClick={() => data.ungroup()}
          />
        }
      >
        {close => <CommandMenu rows={ungrouping} close={close} />}
      </Split>
      <Btn icon={<Icon name="subtotal" />} label="الإجمالي الفرعي" large onClick={() => data.subtotal()} />
      <div className="rb-col">
        <Btn icon={<Icon name="plus" />} label="إظهار التفاصيل" showLabel onClick={() => data.detail(true)} />
        <Btn
          icon={<Icon name="minus" />}
          label="إخفاء التفاصيل"
          showLabel
          onClick={() => data.detail(false)}
        />
      </div>
    </Group>
  )
}
