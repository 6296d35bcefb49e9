// The commands that insert drawings, or open their dialogs.

import { bridge } from '../../../../../bridge'
import { type DrawingSpec, defaultShape } from '../../../drawing'
import { tr } from '../../../i18n'
import { MODEL_FILES, NEW_DRAWINGS, newWordArt } from '../../../insertDialogs'
import { commandGroup, type SheetController } from '../../commands'
import { shownText } from '../../model/text/cellText'
import { DRAWING_DIALOG, MODEL_DIALOG, placeDrawing, SCREENSHOT_DIALOG, SYMBOL_DIALOG } from './dialogs'

interface IllustrationCommands {
  screenshot(): void
  model3d(): void
  shape(id: string): void
  textBox(): void
  icons(): void
  smartArt(): void
  wordArt(): void
  equation(): void
  symbol(): void
}

/**
 * Merges these commands into the shared InsertCommands, beside those of the other modules that do
 * the same.
 */
declare module '../../commands/contract' {
  interface InsertCommands extends IllustrationCommands {}
}

/**
 * A function rather than a constant, so the sample text is translated when the command runs and
 * not when the module loads.
 */
const textBox = (): DrawingSpec => ({
  ...defaultShape('rect'),
  fill: '#ffffff',
  stroke: '#9aa3ad',
  strokeWidth: 1,
  textColor: '#1d2733',
  text: tr('اكتب هنا'),
})

/**
 * WordArt starts from the text that the active cell shows.
 */
const wordArt = ({ sheet, calc, sel: { active } }: SheetController) =>
  newWordArt(shownText(sheet, calc, active.r, active.c))

async function chooseModel(ctl: SheetController): Promise<void> {
  try {
    // Without a bridge this gives undefined, and the command ends quietly, as it does whenever no
    // file comes back.
    const file = await bridge?.openFile(MODEL_FILES)
    if (file) ctl.show(MODEL_DIALOG, file)
  } catch (error) {
    console.error('[3d]', error)
    await ctl.dialogs.info('تعذّر فتح النموذج', 'تعذّر فتح هذا النموذج. الصيغ المدعومة: glb وgltf وobj وstl.')
  }
}

/**
 * Wraps a command that needs the right to change objects and commits first. `Args` carries the
 * parameters through, so `shape` still demands its id, and `as const` keeps the literal types that
 * commandGroup receives.
 */
export const inserting = <Args extends unknown[]>(run: (ctl: SheetController, ...args: Args) => void) =>
  ({ needs: 'objects', commits: true, run }) as const

/**
 * `first` is called when the command runs, so the draft reflects the cell that is active at that
 * moment.
 */
const drawing = (first: (ctl: SheetController) => DrawingSpec) =>
  inserting(ctl => ctl.show(DRAWING_DIALOG, { spec: first(ctl) }))

/**
 * The symbol command alone leaves out `commits`, since its dialog adds to an entry that may still
 * be open. A shape is placed at once, within a limit of 220 instead of the usual 360, while the
 * other drawings go through their dialog first.
 */
export const ILLUSTRATIONS = commandGroup<IllustrationCommands>(
  {
    screenshot: inserting(ctl => ctl.show(SCREENSHOT_DIALOG)),
    model3d: inserting(ctl => void chooseModel(ctl)),
    shape: inserting((ctl, id: string) => placeDrawing(ctl, defaultShape(id), 220)),
    textBox: drawing(textBox),
    icons: drawing(() => NEW_DRAWINGS.icon),
    smartArt: drawing(() => NEW_DRAWINGS.smartart),
    wordArt: drawing(wordArt),
    equation: drawing(() => NEW_DRAWINGS.equation),
    symbol: { needs: 'objects', run: ctl => ctl.show(SYMBOL_DIALOG) },
  },
  'ins',
)
