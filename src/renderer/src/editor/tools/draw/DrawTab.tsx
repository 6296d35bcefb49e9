// The Draw tab: pens and eraser, ink to shapes, the replay.

import { useEffect, useState } from 'react'
import { loadPens, type PenSpec, savePens } from '../../../ink'
import { Btn, Group, Icon } from '../../../ui'
import type { EditorContext, RibbonTab } from '../../actions'
import { deleteAllInk, strokesOf } from '../../draw'
import { PenButton } from './PenButton'
import './draw.css'

/**
 * Draws the ribbon groups for ink and keeps the list of pens, saving it at each change. The tool
 * in hand lives in the shared actions; which pen is pressed and whether ink becomes shapes are
 * local state. Both have to move together, so takePen and takeOther set the pressed pen along with
 * the tool. Leaving the tab or pressing Escape puts the tool down.
 */
const NEW_PEN: PenSpec = { kind: 'pen', color: '#000000', width: 2 }

function DrawTab({ editor, actions }: EditorContext) {
  const { inkTool, setInkTool } = actions
  // loadPens is handed over uncalled, so it runs for the first render only.
  const [pens, setPens] = useState(loadPens)
  const [active, setActive] = useState<number | null>(null)
  const [toShape, setToShape] = useState(false)
  // Only a cleanup: it puts the tool down when the tab goes away. A new identity of setInkTool
  // would trigger it too, in the middle of drawing.
  useEffect(() => () => setInkTool(null), [setInkTool])

  // The defaults come from the current render. Callers that have just set new state must pass the
  // pen or the flag themselves, since the old values are still visible here.
  const takePen = (index: number, pen = pens[index], shapes = toShape) => {
    setActive(index)
    // A pen of kind 'shape' converts its ink even while the switch is off.
    setInkTool({ type: 'pen', pen, toShape: shapes || pen.kind === 'shape' })
  }
  const putPen = (index: number, pen: PenSpec) => {
    // An index equal to the length replaces nothing and appends: with three pens, index 3 adds a
    // fourth. The copy leaves the old state array untouched.
    const next = pens.toSpliced(index, 1, pen)
    setPens(next)
    savePens(next)
    takePen(index, pen)
  }
  const takeOther = (type: 'select' | 'eraser' | null) => {
    setActive(null)
    // Pressing the tool that is already in hand puts it down, and null does so in any case.
    setInkTool(type && type !== inkTool?.type ? { type } : null)
  }
  useEffect(() => {
    // The key is listened for only while a tool is in hand.
    if (!inkTool) return
    const putDown = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return
      setActive(null)
      setInkTool(null)
    }
    document.addEventListener('keydown', putDown)
    return () => document.removeEventListener('keydown', putDown)
  }, [inkTool, setInkTool])
  const flipShapes = () => {
    setToShape(!toShape)
    // The tool carries its own copy of the flag, so the pen in hand is taken again with the new
    // value. Without a pressed pen only the switch changes, for the next pen taken.
    if (active !== null) takePen(active, pens[active], !toShape)
  }
  // Strokes are looked for at the click, not at render, so the answer fits the document of that
  // moment.
  const withInk = (run: () => unknown) => () =>
    strokesOf(editor.state.doc).length ? run() : actions.toast('لا يوجد حبر')

  return (
    <>
      <Group title="أدوات الرسم">
        <Btn
          large
          icon={<Icon name="select" />}
          label="تحديد"
          active={inkTool?.type === 'select'}
          onClick={() => takeOther('select')}
        />
        <Btn
          large
          icon={<Icon name="erase" />}
          label="ممحاة"
          active={inkTool?.type === 'eraser'}
          onClick={() => takeOther('eraser')}
        />
        {pens.map((pen, index) => (
          <PenButton
            // biome-ignore lint/suspicious/noArrayIndexKey: a pen is known by its place
            key={index}
            pen={pen}
            number={index + 1}
            active={index === active}
            onPress={() => (index === active ? takeOther(null) : takePen(index))}
            onChange={changed => putPen(index, changed)}
          />
        ))}
        <Btn
          large
          icon={<Icon name="plus" />}
          label="إضافة قلم"
          onClick={() => putPen(pens.length, NEW_PEN)}
        />
      </Group>
      <Group title="تحويل">
        <Btn
          large
          icon={<Icon name="shapes" />}
          label="تحويل الحبر إلى شكل"
          active={toShape}
          onClick={flipShapes}
        />
      </Group>
      <Group title="إعادة التشغيل">
        <Btn
          large
          icon={<Icon name="play" />}
          label="إعادة تشغيل الحبر"
          onClick={withInk(actions.replayInk)}
        />
      </Group>
      <Group title="حذف">
        <Btn
          large
          icon={<Icon name="trash" />}
          label="حذف كل الحبر"
          onClick={withInk(() => deleteAllInk(editor))}
        />
      </Group>
    </>
  )
}

export const drawTab: RibbonTab = { label: 'رسم', Panel: DrawTab }
