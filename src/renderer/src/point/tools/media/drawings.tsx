// Charts, diagrams, equations, icons, models and screenshots: made in the shared dialogs, placed as pictures.

import { bridge, type OpenedFile } from '../../../../../bridge'
import { type DrawingSpec, drawingOf, drawingWithChanges, setDrawingTheme } from '../../../drawing'
import {
  DrawingDialog,
  hasDialog,
  MODEL_FILES,
  ModelDialog,
  NEW_DRAWINGS,
  ScreenshotDialog,
} from '../../../insertDialogs'
import {
  type Asked,
  type Controller,
  changeAsked,
  type DialogEntry,
  type ElementOpener,
} from '../../commands'
import { drawingEl, drawingThemeOf, redrawn, withNewColors } from '../../insert'
import { fromHost } from './files'
import { placeImage } from './pictures'

/**
 * Opens the shared dialogs for drawings, models and screenshots, and places what they make. A
 * drawing goes through `editDrawing`, whether new or already on a slide, and comes back to
 * `placeDrawing`, which inserts it or changes the element it was asked about. Models and
 * screenshots come back as picture sources and go through `placeImage`. Each dialog closes itself
 * before it places its result.
 */
const { chart, smartart, equation, icon } = NEW_DRAWINGS
const FIRST_DRAWINGS = { chart, smartart, equation, icon }

export type DrawingKind = keyof typeof FIRST_DRAWINGS | 'model'

/** What the dialog has made of `seen`: a new picture, or changes to the one that it was asked about. */
function placeDrawing(controller: Controller, seen: DrawingSpec, made: DrawingSpec, asked?: Asked): void {
  const { deck, theme } = controller
  // The change is built on the element as it is when the dialog ends: `drawingWithChanges` gets
  // the spec first seen, the one there now and the one made. If the element no longer yields a
  // spec, the first one seen is used.
  if (asked)
    changeAsked(controller, asked, now =>
      redrawn(now, drawingWithChanges(seen, drawingOf(now) ?? seen, made), theme),
    )
  else controller.insert(drawingEl(made, theme, deck.stageW))
  controller.focus()
}

/**
 * `asked` names the element being edited; without it the result is inserted as a new picture.
 */
const DRAWING_DIALOG: DialogEntry<{ spec: DrawingSpec; asked?: Asked }> = {
  family: 'insert',
  Dialog({ controller, data: { spec, asked }, onClose }) {
    // `spec` here is still the one the dialog opened with, which `placeDrawing` needs to tell what
    // the user changed.
    const done = (edited: DrawingSpec) => {
      onClose()
      placeDrawing(controller, spec, edited, asked)
    }
    return (
      <DrawingDialog
        spec={spec}
        isChange={!!asked}
        onDone={done}
        onClose={onClose}
        notify={controller.host.toast}
        asPlaced={spec => withNewColors(spec, controller.theme)}
      />
    )
  },
}

const MODEL_DIALOG: DialogEntry<Pick<OpenedFile, 'name' | 'data'>> = {
  family: 'insert',
  Dialog({ controller, data: file, onClose }) {
    const done = (src: string) => {
      onClose()
      // The picture keeps the model file's name. Placing is not awaited, as the dialog is already
      // gone and `placeImage` reports a broken picture itself.
      void placeImage(controller, src, { fields: { name: file.name } })
    }
    return <ModelDialog file={file} onDone={done} onClose={onClose} notify={controller.host.toast} />
  },
}

export const SCREENSHOT_DIALOG: DialogEntry = {
  family: 'insert',
  Dialog({ controller, onClose }) {
    const pick = (src: string) => {
      onClose()
      // A screenshot may be up to 960 by 540 on the stage.
      void placeImage(controller, src, { maxW: 960, maxH: 540 })
    }
    return <ScreenshotDialog onPick={pick} onClose={onClose} />
  },
}

function editDrawing(controller: Controller, spec: DrawingSpec, asked?: Asked): void {
  // The dialog's preview takes the window's theme, and stands on white.
  setDrawingTheme({ ...drawingThemeOf(controller.theme), dark: false, ground: undefined })
  // Opened after the theme is set, so the preview's first drawing already uses it.
  controller.openDialog(DRAWING_DIALOG, { spec, asked })
}

export async function newDrawing(controller: Controller, kind: DrawingKind): Promise<void> {
  // Only a model starts from a file; the other kinds open at once on their first spec.
  if (kind !== 'model') return editDrawing(controller, FIRST_DRAWINGS[kind] ?? equation)
  const file = await fromHost(controller, bridge?.openDataFile(MODEL_FILES))
  if (file) controller.openDialog(MODEL_DIALOG, file)
}

/** An icon is not edited: the one that is picked comes as a new picture. */
export const DRAWING_OPENER: ElementOpener = {
  // Elements that hold no drawing, or one that no dialog can edit, are declined here.
  opens(el) {
    const spec = drawingOf(el)
    return !!spec && hasDialog(spec)
  },
  open(controller, el) {
    // The `!` leans on `opens` having accepted this element first.
    const spec = drawingOf(el)!
    const { slide, slides } = controller
    editDrawing(controller, spec, slide && spec.kind !== 'icon' ? { slide, slides, el } : undefined)
  },
}
