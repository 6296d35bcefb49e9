// What the unsaved edits of a page look like on its thumbnail.

import type { PdfEdit } from '../model/edits'
import { coverOf } from '../model/overlay'
import { boxStyle, textStyle } from './boxStyle'
import { TextRuns } from './TextRuns'

interface EditedPictureProps {
  edits: readonly PdfEdit[]
  width: number // of the page
  scale: number
}

export function EditedPicture({ edits, width, scale }: EditedPictureProps) {
  const covers = edits.flatMap(edit => {
    const cover = coverOf(edit)
    return cover ? [{ key: edit.key, ...cover }] : []
  })
  return (
    <span
      className="pdf-edited"
      style={{ width, transform: `scale(${scale})` }}
      aria-hidden="true"
      translate="no"
    >
      {covers.map(({ key, box, background }) => (
        <span key={key} style={{ ...boxStyle(box), background }} />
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
