// The View tab's groups on what is shown, and how large.

import { Btn, CheckBox, CommandMenu, Group, Icon, Split, SwatchGrid } from '../../../ui'
import { useCommands, useWatch } from '../../commands'
import { RulerCheck } from '../pageView'
import { FOCUS_COLORS } from './focusCell'

function FocusCell() {
  const { view } = useCommands()
  const color = useWatch(() => view.focusColor)
  const isOn = !!color
  const button = (
    <Btn
      icon={<Icon name="focus" />}
      label="تركيز الخلية"
      showLabel
      active={isOn}
      onClick={() => view.setFocus(isOn ? null : FOCUS_COLORS[0])}
    />
  )
  const menu = (close: () => void) => {
    const pick = (next: string) => {
      close()
      view.setFocus(next)
    }
    const swatches = (
      <SwatchGrid colors={FOCUS_COLORS} columns={6} current={color ?? undefined} onPick={pick} />
    )
    const off = { label: 'إيقاف تركيز الخلية', run: () => view.setFocus(null) }
    return <CommandMenu rows={[{ node: swatches }, off]} close={close} />
  }
  return (
    <Split label="تركيز الخلية" button={button}>
      {menu}
    </Split>
  )
}

export function ShowGroup() {
  const cmd = useCommands()
  const shown = useWatch(({ sheet }) => ({
    gridlines: sheet.field('gridlines') !== false,
    headings: sheet.field('headings') !== false,
    formulaBar: cmd.formulaBar,
    typeIcons: cmd.view.typeIcons,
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
        <CheckBox
          label="أيقونات أنواع البيانات"
          value={shown.typeIcons}
          onChange={() => cmd.view.toggleTypeIcons()}
        />
        <FocusCell />
      </div>
    </Group>
  )
}

export function ZoomGroup() {
  const cmd = useCommands()
  const hundred = (
    <span className="zoom-hundred" dir="ltr" aria-hidden="true">
      100%
    </span>
  )
  return (
    <Group title="تكبير/تصغير">
      <Btn icon={<Icon name="zoom-in" />} label="تكبير/تصغير" large onClick={() => cmd.view.zoomDialog()} />
      <Btn icon={hundred} label="100%" large onClick={() => cmd.setZoom(1)} />
      <Btn
        icon={<Icon name="fullscreen" />}
        label="تكبير إلى التحديد"
        large
        onClick={() => cmd.zoomToSelection()}
      />
    </Group>
  )
}
