// The Draw tab.

import { tr } from '../../../i18n'
import {
  Btn,
  CommandMenu,
  Group,
  Icon,
  type MenuRow,
  Popover,
  Split,
  UndoGroup,
  useChosenInView,
} from '../../../ui'
import type { PointCommands, PointProps, RibbonTab } from '../../commands'
import { PEN_KINDS, type PenKind } from '../../ink'
import { PenButton } from './PenButton'
import { PenGlyph } from './PenGlyph'

/**
 * The modes are the values that `eraserMode` holds, and each one becomes a row of the eraser's
 * menu.
 */
const ERASERS = [
  { mode: 'stroke', label: 'ممحاة الخطوط' },
  { mode: 'point', label: 'ممحاة النقاط' },
] as const

/**
 * False when there is no slide. It gates both clearing and replaying, which would have nothing to
 * work on.
 */
const slideHasInk = ({ slide }: PointCommands) => !!slide?.els.some(({ kind }) => kind === 'ink')

/**
 * The tick follows the remembered mode, so it stays in place while another tool is in hand. The
 * clearing row acts on the current slide only and leaves the tool alone.
 */
const eraserRows = (cmd: PointCommands): MenuRow[] => [
  ...ERASERS.map(({ mode, label }) => ({
    label,
    checked: cmd.eraserMode === mode,
    // Choosing a mode also takes up the eraser, so no second click on the button is needed.
    run() {
      cmd.setEraserMode(mode)
      cmd.setInk('eraser')
    },
  })),
  'line',
  { label: 'مسح كل الحبر في الشريحة', disabled: !slideHasInk(cmd), run: cmd.clearInk },
]

/**
 * One row for each kind, in the order in which PEN_KINDS declares them. `Object.keys` is typed as
 * plain strings, hence the cast. The glyph is drawn at 26 instead of its default 40 to fit a menu
 * row.
 */
const newPenRows = (cmd: PointCommands): MenuRow[] =>
  (Object.keys(PEN_KINDS) as PenKind[]).map(kind => ({
    label: PEN_KINDS[kind].label,
    icon: <PenGlyph kind={kind} color={PEN_KINDS[kind].sample} size={26} />,
    run: () => cmd.addPen(kind),
  }))

const HistoryGroup = ({ cmd }: PointProps) => (
  <UndoGroup canUndo={cmd.canUndo} canRedo={cmd.canRedo} onUndo={cmd.undo} onRedo={cmd.redo} />
)

/**
 * One tool at most is lit. `cmd.ink` is null for plain selection, which lights the first button,
 * and `cmd.penId` is null unless a pen or highlighter is in hand, so no pen stays lit beside the
 * lasso or the eraser. The lasso needs at least one element on the slide.
 */
function ToolsGroup({ cmd }: PointProps) {
  // Follows `penId`, so it is given null whenever selection, the lasso or the eraser is on. The
  // ref it returns must sit on the element that holds the pens.
  const gallery = useChosenInView(cmd.penId)
  return (
    <Group title="أدوات الرسم">
      <Btn
        large
        icon={<Icon name="select" />}
        label="تحديد"
        active={!cmd.ink}
        onClick={() => cmd.setInk(null)}
      />
      <Btn
        large
        icon={<Icon name="lasso" />}
        label="تحديد بالحبل"
        active={cmd.ink === 'lasso'}
        disabled={!cmd.slide?.els.length}
        onClick={() => cmd.setInk('lasso')}
      />
      <Split
        label="الممحاة"
        button={
          <Btn
            large
            icon={<Icon name="erase" />}
            label="ممحاة"
            active={cmd.ink === 'eraser'}
            onClick={() => cmd.setInk('eraser')}
          />
        }
      >
        {close => <CommandMenu rows={eraserRows(cmd)} close={close} />}
      </Split>
      <div ref={gallery} className="pen-gallery" role="group" aria-label={tr('الأقلام')} data-ar="الأقلام">
        {cmd.pens.map(pen => (
          <PenButton
            key={pen.id}
            pen={pen}
            active={pen.id === cmd.penId}
            onPick={() => cmd.selectPen(pen.id)}
            onChange={patch => cmd.updatePen(pen.id, patch)}
            onRemove={() => cmd.removePen(pen.id)}
          />
        ))}
      </div>
      <Popover large icon={<Icon name="plus" />} label="إضافة قلم">
        {close => <CommandMenu rows={newPenRows(cmd)} close={close} />}
      </Popover>
    </Group>
  )
}

/**
 * The ruler, shape and replay commands are passed as bare handlers. That works because they read
 * their state from a closure and not from `this`, and because they take no argument that the click
 * event could be mistaken for. The replay button is a toggle: a click during a replay ends it.
 */
const AidGroups = ({ cmd }: PointProps) => (
  <>
    <Group title="الاستنسل">
      <Btn large icon={<Icon name="ruler" />} label="مسطرة" active={cmd.ruler} onClick={cmd.toggleRuler} />
    </Group>
    <Group title="تحويل">
      <Btn
        large
        icon={<Icon name="shapes" />}
        label="حبر إلى شكل"
        active={cmd.inkShape}
        onClick={cmd.toggleInkShape}
      />
    </Group>
    <Group title="إعادة التشغيل">
      <Btn
        large
        icon={<Icon name="play" />}
        label="إعادة تشغيل الحبر"
        active={cmd.replaying}
        disabled={!slideHasInk(cmd)}
        onClick={cmd.replayInk}
      />
    </Group>
    <Group title="تعليمات">
      <Btn large icon={<Icon name="help" />} label="تعليمات الحبر" onClick={cmd.inkHelp} />
    </Group>
  </>
)

/**
 * The groups are components that each receive `cmd`, listed with history first, then the tools,
 * then the aids.
 */
export const DRAW_TAB: RibbonTab = { label: 'رسم', groups: [HistoryGroup, ToolsGroup, AidGroups] }
