// Pictures that are kept small, since a workbook holds them in a cell or a field.
import { readAsDataUrl } from './surface'
import { loadPicture, work } from './work'

const KEPT = /^image\/(png|jpeg|gif|webp)$/

/** A file, or a data address, as a data address with no side longer than `edge` px. It fails for a file that is no picture. */
export async function shrinkPicture(file: Blob | string, edge: number): Promise<string> {
  const src = typeof file === 'string' ? file : await readAsDataUrl(file)
  const type = /^data:([^;,]*)/.exec(src)?.[1] ?? ''
  const { naturalWidth, naturalHeight } = await loadPicture(src)
  if (Math.max(naturalWidth, naturalHeight) <= edge && KEPT.test(type)) return src
  return (await work('scale', src, edge, type === 'image/jpeg' ? type : 'image/png', 0.9)).src
}
