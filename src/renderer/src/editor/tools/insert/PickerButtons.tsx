// The buttons that hold a dialog of their own: a symbol, a screenshot, a 3D model.

import { useState } from 'react'
import { bridge, type OpenedFile } from '../../../../../bridge'
import { MODEL_FILES, ModelDialog, ScreenshotDialog, SymbolDialog } from '../../../insertDialogs'
import { Btn, Icon } from '../../../ui'
import type { EditorContext } from '../../actions'
import { insertImage, insertText } from './insertion'

/**
 * Each button keeps its dialog's state beside it, mounts the dialog only while it is needed and
 * puts the result into the editor it was given. Symbols go in as text, screenshots and models as
 * images. The state is reset before the insertion, so the dialog is on its way out when the text
 * changes.
 */
export function SymbolButton({ editor }: EditorContext) {
  const [open, setOpen] = useState(false)
  const pick = (symbol: string) => {
    setOpen(false)
    insertText(editor, symbol)
  }
  return (
    <>
      <Btn showLabel icon={<Icon name="symbol" />} label="رمز" onClick={() => setOpen(true)} />
      {open && <SymbolDialog onPick={pick} onClose={() => setOpen(false)} />}
    </>
  )
}

export function ScreenshotButton({ editor }: EditorContext) {
  const [open, setOpen] = useState(false)
  const pick = (src: string) => {
    setOpen(false)
    insertImage(editor, { src })
  }
  return (
    <>
      <Btn showLabel icon={<Icon name="screenshot" />} label="لقطة شاشة" onClick={() => setOpen(true)} />
      {open && <ScreenshotDialog onPick={pick} onClose={() => setOpen(false)} />}
    </>
  )
}

/**
 * The chosen file is itself the open state: while it is null there is no dialog.
 */
export function ModelButton({ editor, actions }: EditorContext) {
  const [file, setFile] = useState<OpenedFile | null>(null)
  // Without a bridge the click does nothing; a failed opening is only logged, and the dialog stays
  // shut.
  const choose = () => bridge?.openFile(MODEL_FILES).then(setFile, error => console.error('[3d]', error))
  return (
    <>
      <Btn showLabel icon={<Icon name="cube" />} label="نماذج ثلاثية الأبعاد" onClick={choose} />
      {file && (
        <ModelDialog
          file={file}
          notify={message => void actions.dialogs.info('تعذّر فتح النموذج', message)}
          onClose={() => setFile(null)}
          onDone={(src, width, height) => {
            setFile(null)
            // The model's picture enters the text at the size the dialog gives, with the file name
            // as its alternative text.
            insertImage(editor, { src, width, height, alt: file.name })
          }}
        />
      )}
    </>
  )
}
