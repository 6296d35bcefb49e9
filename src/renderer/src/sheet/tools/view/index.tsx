// The groups of the View tab: what is shown, the zoom, and the window.

import { Btn, CheckBox, Group, Icon, type MenuRow } from '../../../ui'
import { type SheetCommands, useCommands, useWatch } from '../../commands'
import { RulerCheck } from '../pageView'
import { MenuButton } from '../parts'

export function ShowGroup() {
  const cmd = useCommands()
  const shown = useWatch(({ sheet, cmd }) => ({
    gridlines: sheet.field('gridlines') !== false,
    headings: sheet.field('headings') !== false,
    formulaBar: cmd.formulaBar,
  }))
  return (
    <Group title="إظهار">
      <div className="rb-col rb-checks">
        <RulerCheck />
        <CheckBox
          label="خطوط الشبكة"
          value={shown.gridlines}
          onChange={on => cmd.setSheet({ gridlines: on ? null : false })}
        />
        <CheckBox label="شريط الصيغة" value={shown.formulaBar} onChange={() => cmd.toggleFormulaBar()} />
      </div>
      <div className="rb-col rb-checks">
        <CheckBox
          label="العناوين"
          value={shown.headings}
          onChange={on => cmd.setSheet({ headings: on ? null : false })}
        />
      </div>
    </Group>
  )
}

export function ZoomGroup() {
  const cmd = useCommands()
  return (
    <Group title="تكبير/تصغير">
      <Btn icon={<Icon name="search" />} label="100%" large onClick={() => cmd.setZoom(1)} />
      <Btn
        icon={<Icon name="zoom-in" />}
        label="تكبير إلى التحديد"
        large
        onClick={() => cmd.zoomToSelection()}
      />
    </Group>
  )
}

function freezeRows({ sheet, freeze }: SheetCommands): MenuRow[] {
  const isFrozen = sheet.field('freezeRows') || sheet.field('freezeCols')
  return [
    isFrozen
      ? { label: 'إلغاء تجميد الأجزاء', run: () => freeze('none') }
      : { label: 'تجميد الأجزاء', run: () => freeze('panes') },
    { label: 'تجميد الصف العلوي', run: () => freeze('row') },
    { label: 'تجميد العمود الأول', run: () => freeze('col') },
  ]
}

export function WindowGroup() {
  const cmd = useCommands()
  const { split, rtl } = useWatch(({ sheet, cmd }) => ({ split: cmd.view.split, rtl: !!sheet.field('rtl') }))
  return (
    <Group title="نافذة">
      <Btn icon={<Icon name="window-new" />} label="نافذة جديدة" large onClick={() => cmd.newWindow()} />
      <MenuButton icon="freeze" label="تجميد الأجزاء" large rows={() => freezeRows(cmd)} />
      <div className="rb-col">
        <Btn
          icon={<Icon name="split" />}
          label="تقسيم"
          showLabel
          active={split}
          onClick={() => cmd.view.toggleSplit()}
        />
      </div>
      <Btn
        icon={<Icon name="rtl" />}
        label="الورقة من اليمين لليسار"
        large
        active={rtl}
        onClick={() => cmd.setSheet({ rtl: !rtl })}
      />
    </Group>
  )
}
