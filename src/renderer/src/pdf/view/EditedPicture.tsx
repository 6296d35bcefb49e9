// What the unsaved edits of a page look like on its thumbnail.

import type { PdfEdit } from '../model/edits'
import { coverBox, coverColor, hiddenBy } from '../model/overlay'
import { boxStyle, textStyle } from './boxStyle'
import { TextRuns } from './TextRuns'

interface EditedPictureProps {
  edits: readonly PdfEdit[]
  width: number // of the page
  scale: number
}

export function EditedPicture({ edits, width, scale }: EditedPictureProps) {
  const covers = edits.flatMap(edit => {
    const old = hiddenBy(edit)
    return old && edit.kind !== 'stamp' ? [{ key: edit.key, old, bg: edit.bg }] : []
  })
  return (
    <span
      className="pdf-edited"
      style={{ width, transform: `scale(${scale})` }}
      aria-hidden="true"
      translate="no"
    >
      {covers.map(({ key, old, bg }) => (
        <span key={key} style={{ ...boxStyle(coverBox(old)), background: coverColor(bg) }} />
      ))}
      {edits.map(edit => {
        if (edit.kind === 'text')
          return (
            <span
              key={edit.key}
              className={edit.rows ? undefined : 'pdf-text'}
              style={textStyle(edit, width)}
            >
              <TextRuns line={edit} />
            </span>
          )
        const src = edit.kind === 'stamp' ? edit.src : edit.deleted ? null : (edit.src ?? edit.preview)
        return src && <img key={edit.key} src={src} alt="" style={boxStyle(edit)} />
      })}
    </span>
  )
}
