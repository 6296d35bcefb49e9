// Copies of floating objects: a chart, a picture or a drawing is taken along while it is selected, and not the cells
// behind it.

import { isRecord, wholeList } from '../../../../../common/cleaning'
import { kindLabel } from '../../../drawing/charts'
import { type Clip, parseHtml } from '../../../lib/clipboard'
import { escapeXml } from '../../../office'
import { onOtherSheet } from '../../charts'
import type { SheetController } from '../../commands'
import { newId } from '../../model/ids'
import type { SheetObject } from '../../model/records'
import { addObject, cleanObject, deleteObjects, objectOf, objectPicture, stackOf } from '../../objects'
import { chartFields, dropObjectSelection, revealObject, selectionIds, selectObjects } from '../objects'

/** What another window finds of an object in the copied markup. */
const MARK = 'data-sheet-objects'

interface ObjectClip {
  /** The document and the sheet that the objects stood on. */
  doc: string
  sheet: string
  objects: SheetObject[]
  /** As pictures, for where their cells are not. */
  pictures: (string | null)[]
}

export const hasObjects = (ctl: SheetController): boolean => selectionIds(ctl).length > 0

export function copyObjects(ctl: SheetController, cut: boolean): Clip {
  const { sheet, calc, book, screen } = ctl
  const ids = selectionIds(ctl)
  const objects = stackOf(sheet).flatMap(([id, object]) => (ids.includes(id) ? [object] : []))
  const pictures = objects.map(object => objectPicture(object, sheet, calc))
  const clip: ObjectClip = { doc: screen.docId, sheet: sheet.id, objects, pictures }
  const name = ({ name, alt, chart }: SheetObject) =>
    name || alt || chart?.title || (chart && kindLabel(chart.type))
  const shown = pictures.map((src, i) => {
    const { kind, spec, w, h } = objects[i]
    // Other apps know the record of a drawing, too.
    const drawing = kind === 'drawing' ? ` data-drawing="${escapeXml(JSON.stringify(spec))}"` : ''
    const alt = escapeXml(name(objects[i]) ?? '')
    return src ? `<img src="${escapeXml(src)}" alt="${alt}" width="${w}" height="${h}"${drawing}>` : ''
  })
  if (cut)
    ctl.apply('objects', () => {
      deleteObjects(book, sheet, ids)
      dropObjectSelection(ctl)
    })
  return {
    text: objects.map(name).filter(Boolean).join('\n'),
    html: `<div ${MARK}="${escapeXml(JSON.stringify(clip))}">${shown.join('')}</div>`,
  }
}

export const holdsObjects = (html: string): boolean => html.includes(MARK)

function clipIn(html: string): ObjectClip | null {
  if (!holdsObjects(html)) return null
  const mark = parseHtml(html).querySelector(`[${MARK}]`)
  try {
    const clip: unknown = JSON.parse(mark?.getAttribute(MARK) ?? '')
    if (!isRecord(clip) || !Array.isArray(clip.objects) || !Array.isArray(clip.pictures)) return null
    const objects = wholeList(cleanObject)(clip.objects)
    if (!objects?.length) return null
    return {
      doc: String(clip.doc),
      sheet: String(clip.sheet),
      objects,
      pictures: clip.pictures,
    }
  } catch {
    return null // the markup of some page that bears the same mark
  }
}

/** Without its cells a chart is a picture; a slicer without its table is nothing. */
function settled(ctl: SheetController, clip: ObjectClip, i: number): SheetObject | null {
  const { book, sheet, screen } = ctl
  const object = clip.objects[i]
  const from = clip.doc === screen.docId ? book.sheet(clip.sheet) : null
  if (object.filter) return from === sheet ? object : null
  if (!object.chart || from === sheet) return object
  if (from) return { ...object, ...chartFields(onOtherSheet(object.chart, from)) }
  const { chart: _, ...rest } = object
  return cleanObject({ ...rest, kind: 'picture', src: clip.pictures[i] }) ?? null
}

/** Puts copied objects at the active cell, or beside those that are still selected. False when none were copied. */
export function pasteObjects(ctl: SheetController, html: string): boolean {
  const clip = clipIn(html)
  if (!clip) return false
  const objects = clip.objects.flatMap((_, i) => settled(ctl, clip, i) ?? [])
  const [first] = objects
  if (!first) return true
  const { active } = ctl.sel
  const at = hasObjects(ctl) ? { r: first.anchor.r + 1, c: first.anchor.c + 1 } : active
  const groups = new Map<string, string>()
  ctl.apply('objects', () => {
    const ids = objects.map(object => {
      const { anchor, group } = object
      if (group && !groups.has(group)) groups.set(group, newId())
      const moved = {
        ...anchor,
        r: Math.max(0, at.r + anchor.r - first.anchor.r),
        c: Math.max(0, at.c + anchor.c - first.anchor.c),
      }
      return addObject(ctl.book, ctl.sheet, {
        ...object,
        anchor: moved,
        ...(group && { group: groups.get(group) }),
      })
    })
    selectObjects(ctl, ids, ids[0])
    revealObject(ctl, objectOf(ctl.sheet, ids[0])!)
  })
  return true
}
