// The Draw tab: the tools, the rack of pens, ink to shape and the replay.

import { tr } from '../../../i18n'
import { PEN_LABELS } from '../../../ink'
import { Btn, Group, Icon, PenIcon, stop, UndoGroup, useChosenInView } from '../../../ui'
import { type RibbonTab, useCommands, useWatch } from '../../commands'

function HistoryGroup() {
  const cmd = useCommands()
  // Both flags are read inside the watch, which is what lets the buttons follow the history; read
  // outside it, they would keep the values of the last render.
  const { canUndo, canRedo } = useWatch(({ cmd }) => ({ canUndo: cmd.canUndo, canRedo: cmd.canRedo }))
  return <UndoGroup canUndo={canUndo} canRedo={canRedo} onUndo={() => cmd.undo()} onRedo={() => cmd.redo()} />
}

/**
 * The buttons only call commands, and what they show as active comes back from the drawing state
 * through the watch. No choice is kept here, so a tool put away with Escape is released in the
 * ribbon as well.
 */
function ToolsGroup() {
  const { draw } = useCommands()
  // The commands object gives current values through its properties, so tool and pens have to be
  // read within the watch for a change to be noticed.
  const { tool, pens } = useWatch(() => ({ tool: draw.tool, pens: draw.pens }))
  // -1 matches no index, so no pen shows as pressed while another tool or none is in hand.
  const inHand = tool?.kind === 'pen' ? tool.index : -1
  const rack = useChosenInView(inHand)
  // The select button is active when there is no tool at all. The pen buttons all call pick, which
  // takes a pen on the first press and opens its form when that pen is already in hand.
  return (
    <Group title="أدوات الرسم">
      <Btn icon={<Icon name="select" />} label="تحديد" large active={!tool} onClick={() => draw.select()} />
      <Btn
        icon={<Icon name="lasso" />}
        label="تحديد حر"
        large
        active={tool?.kind === 'lasso'}
        onClick={() => draw.lasso()}
      />
      <Btn
        icon={<Icon name="erase" />}
        label="ممحاة"
        large
        active={tool?.kind === 'eraser'}
        onClick={() => draw.eraser()}
      />
      <div ref={rack} className="pen-rack" role="group" aria-label={tr('الأقلام')}>
        {pens.map((pen, index) => (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: a pen is known by its place
            key={index}
            type="button"
            className={index === inHand ? 'rb active' : 'rb'}
            aria-label={tr(PEN_LABELS[pen.kind])}
            aria-pressed={index === inHand}
            title={`${tr(PEN_LABELS[pen.kind])} (${pen.width})`}
            data-ar={PEN_LABELS[pen.kind]}
            onMouseDown={stop}
            onClick={() => draw.pick(index)}
          >
            <PenIcon pen={pen} />
          </button>
        ))}
      </div>
      <Btn icon={<Icon name="plus" />} label="إضافة قلم" large onClick={() => draw.addPen()} />
    </Group>
  )
}

/**
 * Ink to shape is a lasting switch and shows its state; replay and help act once per press and
 * have none to show.
 */
function InkGroups() {
  const { draw } = useCommands()
  const inkToShape = useWatch(() => draw.inkToShape)
  return (
    <>
      <Group title="تحويل">
        <Btn
          icon={<Icon name="shapes" />}
          label="حبر إلى شكل"
          large
          active={inkToShape}
          onClick={() => draw.toggleInkToShape()}
        />
      </Group>
      <Group title="إعادة التشغيل">
        <Btn icon={<Icon name="play" />} label="إعادة تشغيل الحبر" large onClick={() => draw.replay()} />
      </Group>
      <Group title="تعليمات">
        <Btn icon={<Icon name="help" />} label="تعليمات الحبر" large onClick={() => draw.help()} />
      </Group>
    </>
  )
}

/**
 * The array holds the components themselves and not rendered elements, so each group runs its own
 * hooks and watches only what it needs.
 */
export const DRAW_TAB: RibbonTab = { label: 'رسم', groups: [HistoryGroup, ToolsGroup, InkGroups] }
