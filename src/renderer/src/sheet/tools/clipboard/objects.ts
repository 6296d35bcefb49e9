// Copies of floating objects: a chart, a picture or a drawing is taken along while it is selected, and not the cells
// behind it.

import type * as Y from 'yjs'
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
  /** Of objects that were cut, whose names go with them. */
  ids?: string[]
  /** As pictures, for where their cells are not. */
  pictures: (string | null)[]
}

/** What this window has cut and not pasted yet. */
const cutObjects = new WeakMap<Y.Doc, Set<string>>()

/**
 * The first paste of a cut object on its sheet moves it: it stays the same one, with what others do to it meanwhile. They may have
 * brought it back by that. One that its user has brought back is copied.
 */
function takeCut({ book, sheet, screen }: SheetController, clip: ObjectClip, i: number): string | undefined {
  const id = clip.doc === screen.docId && clip.sheet === sheet.id ? clip.ids?.[i] : undefined
  if (!id || !cutObjects.get(book.ydoc)?.delete(id)) return undefined
  const last = sheet.peek('objects')?._map.get(id)
  return last && !last.deleted && last.id.client === book.ydoc.clientID ? undefined : id
}

export const hasObjects = (ctl: SheetController): boolean => selectionIds(ctl).length > 0

export function copyObjects(ctl: SheetController, cut: boolean): Clip {
  const { sheet, calc, book, screen } = ctl
  const ids = selectionIds(ctl)
  const copied = stackOf(sheet).filter(([id]) => ids.includes(id))
  const objects = copied.map(([, object]) => object)
  const pictures = objects.map(object => objectPicture(object, sheet, calc))
  const clip: ObjectClip = { doc: screen.docId, sheet: sheet.id, objects, pictures }
  if (cut) clip.ids = copied.map(([id]) => id)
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
      cutObjects.set(book.ydoc, new Set(ids))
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
      ...(Array.isArray(clip.ids) && { ids: clip.ids.map(String) }),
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
  const objects = clip.objects.flatMap((_, i) => {
    const object = settled(ctl, clip, i)
    return object ? [{ ...object, id: takeCut(ctl, clip, i) }] : []
  })
  const [first] = objects
  if (!first) return true
  const { active } = ctl.sel
  const at = hasObjects(ctl) ? { r: first.anchor.r + 1, c: first.anchor.c + 1 } : active
  const groups = new Map<string, string>()
  ctl.apply('objects', () => {
    const ids = objects.map(({ id, ...copied }) => {
      const object = (id && objectOf(ctl.sheet, id)) || copied
      const { anchor, group } = copied
      if (group && !groups.has(group)) groups.set(group, newId())
      const moved = {
        ...anchor,
        r: Math.max(0, at.r + anchor.r - first.anchor.r),
        c: Math.max(0, at.c + anchor.c - first.anchor.c),
      }
      return addObject(
        ctl.book,
        ctl.sheet,
        {
          ...object,
          anchor: moved,
          ...(group && { group: groups.get(group) }),
        },
        id,
      )
    })
    selectObjects(ctl, ids, ids[0])
    revealObject(ctl, objectOf(ctl.sheet, ids[0])!)
  })
  return true
}
