// What the unsaved edits of a page look like on its thumbnail.

import { type ImageEdit, isAdded, type PdfEdit } from '../model/edits'
import { coverOf } from '../model/overlay'
import { boxStyle, textStyle } from './boxStyle'
import { TextRuns } from './TextRuns'

interface EditedPictureProps {
  edits: readonly PdfEdit[]
  gone: ReadonlySet<string> // the edits whose old lines and pictures the drawing leaves out
  moved: ReadonlyMap<string, string> // by the keys of their edits, pictures as their new places show them
  width: number // of the page
  scale: number
}

const pictureOf = ({ key, deleted, src, preview }: ImageEdit, moved: ReadonlyMap<string, string>) =>
  deleted ? null : (moved.get(key) ?? src ?? preview)

/** As on the page: what was added lies over the file's own lines, and these over its pictures. */
const layerOf = (edit: PdfEdit) => (edit.kind === 'image' ? 0 : isAdded(edit) ? 2 : 1)

export function EditedPicture({ edits, gone, moved, width, scale }: EditedPictureProps) {
  const covers = edits.flatMap(edit => {
    const cover = gone.has(edit.key) ? null : coverOf(edit)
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
      {edits
        .toSorted((a, b) => layerOf(a) - layerOf(b))
        .map(edit => {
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
          const src = edit.kind === 'stamp' ? edit.src : pictureOf(edit, moved)
          return src && <img key={edit.key} src={src} alt="" style={boxStyle(edit)} />
        })}
    </span>
  )
}
