// Pictures that are kept small, since a workbook holds them in a cell or a field.
import { toDataUrl } from './surface'
import { loadPicture, work } from './work'

const KEPT = /^image\/(png|jpeg|gif|webp)$/

/** A file as a data address, no side longer than `edge` px. It fails for a file that is no picture. */
export async function shrinkPicture(file: Blob, edge: number): Promise<string> {
  const src = await toDataUrl(file)
  const { naturalWidth, naturalHeight } = await loadPicture(src)
  if (Math.max(naturalWidth, naturalHeight) <= edge && KEPT.test(file.type)) return src
  return (await work('scale', src, edge, file.type === 'image/jpeg' ? file.type : 'image/png', 0.9)).src
}
