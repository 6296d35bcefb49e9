// The dialogs that make a drawing, a picture or a symbol, and what becomes of their answers.

import type { OpenedFile } from '../../../../../bridge'
import { asResized, changedSize, type DrawingSpec, drawingWithChanges, renderDrawing } from '../../../drawing'
import { DrawingDialog, ModelDialog, ScreenshotDialog, SymbolDialog } from '../../../insertDialogs'
import { type Hosted, type SheetController, useController } from '../../commands'
import type { SheetObject } from '../../model/records'
import { entryAt } from '../../model/text/entry'
import type { StackEntry } from '../../objects'
import { changeAsked, fitSize, place, useAskedObject } from '../objects'
import { pictureSize } from './pictures'

/**
 * Icons get this size whatever size they are rendered at.
 */
const ICON_SIZE = { w: 96, h: 96 }

/**
 * The drawing is rendered first because its own width and height are what fitSize fits to the
 * limit.
 */
export function placeDrawing(ctl: SheetController, spec: DrawingSpec, limit = 360): void {
  const { width, height } = renderDrawing(spec)
  place(ctl, { kind: 'drawing', spec, ...(spec.kind === 'icon' ? ICON_SIZE : fitSize(width, height, limit)) })
}

/** As its dialog is to show it. */
export function shownDrawing({ spec, w, h }: SheetObject): DrawingSpec | undefined {
  // An object without a spec answers undefined, which editObject takes as nothing to edit.
  return spec && asResized(spec as DrawingSpec, { width: w, height: h })
}

/**
 * What the dialog has made of `seen`, which others may have changed since. The object keeps its width, and its height too
 * where the drawing has the same proportions. A shape says its size.
 */
function changedDrawing(object: SheetObject, seen: DrawingSpec, made: DrawingSpec): Partial<SheetObject> {
  // Three states are brought together: what the dialog opened with, what the object holds now, and
  // what the dialog made. An object that has lost its spec counts as unchanged since `seen`.
  const spec = drawingWithChanges(seen, shownDrawing(object) ?? seen, made)
  const old = (object.spec as DrawingSpec | undefined) ?? spec
  const { width, height } = changedSize(old, { width: object.w, height: object.h }, spec)
  // The height follows the proportions of the new size. An object 300 wide whose drawing now
  // measures 400 by 200 becomes 300 by 150. The lower bound keeps a very flat drawing from
  // rounding to a height of 0.
  const w = spec.kind === 'shape' ? Math.round(width) : object.w
  const h = Math.max(1, Math.round((w * height) / width))
  return { spec, w, h }
}

/**
 * Serves both new and existing drawings: with `asked` the answer changes that object, without it a
 * new one is placed.
 */
export const DRAWING_DIALOG: Hosted<{ spec: DrawingSpec; asked?: StackEntry }> = {
  slot: 'dialog',
  View: function Drawing({ args: { spec, asked }, onClose }) {
    const ctl = useController()
    const object = useAskedObject(asked)
    const onDone = (made: DrawingSpec) => {
      // The size and spec are worked out from the object handed to the callback, not from the one
      // seen when the dialog opened.
      if (object) changeAsked(ctl, object, now => changedDrawing(now, spec, made))
      else placeDrawing(ctl, made)
      onClose()
    }
    return (
      <DrawingDialog
        spec={spec}
        isChange={!!asked}
        onDone={onDone}
        onClose={onClose}
        notify={ctl.screen.toast}
      />
    )
  },
}

export const SCREENSHOT_DIALOG: Hosted = {
  slot: 'dialog',
  View: function Screenshot({ onClose }) {
    const ctl = useController()
    const onPick = async (src: string) => {
      // Closed first, so the dialog does not linger while the picture is being measured.
      onClose()
      place(ctl, { kind: 'picture', src, ...(await pictureSize(src, [640, 400], 560)) })
    }
    return <ScreenshotDialog onPick={onPick} onClose={onClose} />
  },
}

export const MODEL_DIALOG: Hosted<OpenedFile> = {
  slot: 'dialog',
  View: function Model({ args: file, onClose }) {
    const ctl = useController()
    const onDone = (src: string, w: number, h: number) => {
      // The model ends up on the sheet as a flat picture, with its file name as the alternative
      // text.
      place(ctl, { kind: 'picture', src, w, h, alt: file.name })
      onClose()
    }
    const notify = (message: string) => void ctl.dialogs.info('تعذّر فتح النموذج', message)
    return <ModelDialog file={file} onDone={onDone} onClose={onClose} notify={notify} />
  },
}

export const SYMBOL_DIALOG: Hosted = {
  slot: 'dialog',
  View: function SymbolChoice({ onClose }) {
    const ctl = useController()
    const onPick = (symbol: string) => {
      const { editing, sheet, sel } = ctl
      // Read before the dialog closes. It is undefined only when no entry is open; an open but
      // empty entry gives 0 and must still count as open.
      const end = editing.edit?.text.length
      onClose()
      // Without an open entry, the active cell is opened with its entry and the symbol after it,
      // so 12 and % become 12%. Otherwise start and end are equal, so nothing is overwritten and
      // the symbol goes to the end of the text.
      if (end === undefined) editing.start(entryAt(sheet, sel.active.r, sel.active.c) + symbol, 'edit')
      else editing.replace({ start: end, end }, symbol)
    }
    return <SymbolDialog onPick={onPick} onClose={onClose} />
  },
}
