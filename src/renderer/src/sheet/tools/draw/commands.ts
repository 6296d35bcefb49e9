// The commands of the Draw tab, and the key that puts a tool away.

import { type PenSpec, savePens } from '../../../ink'
import { writePreference } from '../../../lib/preferences'
import { commandGroup, type KeyBinding, type SheetController } from '../../commands'
import { dropObjectSelection, objectSelection } from '../objects'
import { askPen } from './askPen'
import { type DrawTool, drawState, INK_TO_SHAPE_KEY } from './state'
import { replayOf } from './strokes'

interface DrawCommands {
  readonly tool: DrawTool | null
  readonly pens: readonly PenSpec[]
  readonly inkToShape: boolean
  /** The pen in hand is edited. */
  pick(index: number): void
  addPen(): void
  select(): void
  lasso(): void
  eraser(): void
  toggleInkToShape(): void
  replay(): void
  help(): void
}

declare module '../../commands/contract' {
  interface SheetCommands {
    readonly draw: DrawCommands
  }
}

/**
 * Only what the form starts with; a new pen joins the rack once the form is confirmed.
 */
const NEW_PEN: PenSpec = { kind: 'pen', color: '#c2410c', width: 3 }

const HELP =
  'اختر قلمًا وارسم فوق الخلايا بالفأرة أو القلم أو اللمس. اضغط القلم المختار مرة ثانية لتغيير لونه وسُمكه أو إزالته. الممحاة تمسح الخط الذي تمر عليه. التحديد الحر: ارسم دائرة حول الحبر لتحديده وتحريكه أو حذفه معًا. «حبر إلى شكل» يحوّل ما ترسمه إلى خط أو مثلث أو مستطيل أو شكل بيضاوي نظيف، وقلم الأشكال يفعل ذلك دائمًا. «إعادة تشغيل الحبر» يرسم الخطوط من جديد بترتيبها. اضغط Esc للرجوع إلى التحديد العادي.'

/** Ends a replay too: one of many strokes lasts for minutes. */
const take = (ctl: SheetController, tool: DrawTool | null) => drawState.set(ctl, { tool, replaying: null })

/**
 * The tool keeps the pen itself beside its index, so after a change to the rack the pen has to be
 * taken again. An index without a pen changes nothing.
 */
function takePen(ctl: SheetController, index: number): void {
  const pen = drawState.get(ctl).pens[index]
  if (!pen) return
  dropObjectSelection(ctl)
  take(ctl, { kind: 'pen', pen, index })
}

/** A pen at an index past the end is a new one. */
async function editPen(ctl: SheetController, title: string, index: number): Promise<void> {
  const old = drawState.get(ctl).pens
  // With 3 pens, index 3 finds none and starts from NEW_PEN. Removal is offered only for an
  // existing pen that is not the last one left, so the rack cannot be emptied here.
  const answer = await askPen(ctl.dialogs, title, old[index] ?? NEW_PEN, index < old.length && old.length > 1)
  // Comes before the check for an answer, so the focus returns after a cancelled form as well.
  ctl.returnFocus()
  if (!answer) return
  // toSpliced leaves the old array untouched and returns a new one. At an index equal to the
  // length it removes nothing and appends: two pens and index 2 give three.
  const pens = answer === 'remove' ? old.toSpliced(index, 1) : old.toSpliced(index, 1, answer)
  // The tool is cleared together with the change, as it may hold the old pen or an index that has
  // moved. takePen below reads the rack again, so it has to follow this.
  drawState.set(ctl, { pens, tool: null })
  savePens(pens)
  if (answer !== 'remove') takePen(ctl, index)
}

function pick(ctl: SheetController, index: number): void {
  // The first press takes the pen, and a press on the pen already in hand opens its form.
  const { tool } = drawState.get(ctl)
  if (tool?.kind === 'pen' && tool.index === index) void editPen(ctl, 'خصائص القلم', index)
  else takePen(ctl, index)
}

function toggleInkToShape(ctl: SheetController): void {
  const inkToShape = !drawState.get(ctl).inkToShape
  drawState.set(ctl, { inkToShape })
  // Stored as '1' or '0'; the drawing state reads '1' as on when it is first made.
  writePreference(INK_TO_SHAPE_KEY, inkToShape ? '1' : '0')
}

function replay(ctl: SheetController): void {
  // The strokes and their times are worked out once, at the start. Setting the tool to null also
  // removes the layer that takes ink, so nothing is drawn while the replay runs.
  const replaying = replayOf(ctl.sheet)
  if (replaying.strokes.length) drawState.set(ctl, { tool: null, replaying })
  else void ctl.dialogs.info('لا يوجد حبر', 'ارسم شيئًا بأحد الأقلام أولًا، ثم أعد تشغيله.')
}

/**
 * For the commands that lead to changes in the ink. Putting a tool away, replaying and help ask
 * for 'cells' instead, as they change no object.
 */
const GUARDED = { needs: 'objects', commits: true } as const

export const DRAW = commandGroup<DrawCommands>(
  {
    tool: { read: ctl => drawState.get(ctl).tool },
    pens: { read: ctl => drawState.get(ctl).pens },
    inkToShape: { read: ctl => drawState.get(ctl).inkToShape },
    pick: { ...GUARDED, run: pick },
    addPen: { ...GUARDED, run: ctl => void editPen(ctl, 'إضافة قلم', drawState.get(ctl).pens.length) },
    select: { needs: 'cells', run: ctl => take(ctl, null) },
    lasso: { ...GUARDED, run: ctl => take(ctl, { kind: 'lasso' }) },
    eraser: { ...GUARDED, run: ctl => take(ctl, { kind: 'eraser' }) },
    toggleInkToShape: { needs: 'cells', run: toggleInkToShape },
    replay: { needs: 'cells', run: replay },
    help: { needs: 'cells', run: ctl => void ctl.dialogs.info('تعليمات الحبر', HELP) },
  },
  'draw',
)

export const DRAW_KEY: KeyBinding = {
  keys: ['Escape'],
  ignores: ['Ctrl', 'Alt', 'Shift'],
  // Holds only while a tool is in hand or a replay runs; at other times this binding does not
  // claim Escape.
  when: ctl => !!(drawState.get(ctl).tool ?? drawState.get(ctl).replaying),
  run(ctl) {
    // One call ends both the tool and the replay; the objects that were selected are let go after
    // it.
    take(ctl, null)
    objectSelection.set(ctl, { group: [] })
  },
}
