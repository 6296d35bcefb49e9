// Cell styles: applying one, and the workbook's own.

import { commandGroup, type SheetController, selectedSize } from '../../commands'
import type { CellStyle, CustomCellStyle } from '../../model/records'
import { withLook } from './cellStyles'

export { CellStylesMenu } from './CellStylesMenu'

/**
 * Defines the commands behind the style gallery: listing, applying, saving and removing styles.
 * The workbook's own styles are an array in its cellStyles property, and a change writes a new
 * array in place of the old one. Applying goes cell by cell through setStyle, with withLook
 * merging.
 */
interface CellStyleCommands {
  readonly customStyles: readonly CustomCellStyle[]
  applyLook(style: CellStyle): void
  /** Asks for a name, and saves the active cell's look under it. */
  newCellStyle(): Promise<void>
  removeCellStyle(name: string): void
  formatAsTable(): void
}

/**
 * Merges these commands into the shared contract's type, so callers see them typed.
 */
declare module '../../commands/contract' {
  interface StylesCommands extends CellStyleCommands {}
}

const customStyles = ({ book }: SheetController) => book.prop('cellStyles') ?? []
const without = (ctl: SheetController, name: string) => customStyles(ctl).filter(style => style.name !== name)

/**
 * The style is copied before the dialog opens, without its unlocked and check entries. A cancelled
 * or blank name saves nothing; a taken name replaces that style and moves it to the end.
 */
async function newCellStyle(ctl: SheetController): Promise<void> {
  const { unlocked: _unlocked, check: _check, ...style } = ctl.cmd.style
  const answer = await ctl.dialogs.form('نمط خلية جديد', [{ name: 'name', label: 'اسم النمط' }])
  const name = answer?.name.trim()
  if (name) ctl.apply('cells', () => ctl.book.setProp('cellStyles', [...without(ctl, name), { name, style }]))
}

export const CELL_STYLE_COMMANDS = commandGroup<CellStyleCommands>(
  {
    customStyles: { read: customStyles },
    applyLook: {
      needs: 'cells',
      size: selectedSize,
      run: (ctl, look) => ctl.cmd.setStyle(own => withLook(own, look)),
    },
    newCellStyle: { needs: 'cells', run: newCellStyle },
    removeCellStyle: {
      needs: 'cells',
      run: (ctl, name) => ctl.book.setProp('cellStyles', without(ctl, name)),
    },
    formatAsTable: { needs: 'cells', run: ({ cmd }) => cmd.ins.table() },
  },
  'styles',
)
