// Pictures: from a file or the web, over the cells or in one.

import { bridge } from '../../../../../bridge'
import { isolate, tr, trWith } from '../../../i18n'
import { extensionOf } from '../../../lib/fileNames'
import { loadPicture, MAX_IMAGE_BYTES, readPicture, shrinkPicture } from '../../../pictures'
import { areaAt, commandGroup, type MenuEntry, type SheetController } from '../../commands'
import type { CellPosition, CellRecord } from '../../model/records'
import type { Sheet } from '../../model/workbook'
import { deleteObjects, objectPicture } from '../../objects'
import { fitSize, place, selectedId, selectedObject } from '../objects'

/**
 * Brings pictures in from a file or a web address, and moves them between a cell and the layer
 * above the cells. Both sources end in one function that either shrinks the picture into the
 * active cell or places it as an object at its own size. Much of the work waits on decoding or a
 * dialog, so the sheet is captured first and cell contents are read again just before they are
 * written. Moving a picture removes the old copy only as part of the step that adds the new one,
 * and a write refused by protection stops the move.
 */
interface PictureCommands {
  pictureFile(inCell?: boolean): void
  pictureWeb(inCell?: boolean): void
  pictureIntoCell(): Promise<void>
  pictureOverCells(): Promise<void>
}

declare module '../../commands/contract' {
  interface InsertCommands extends PictureCommands {}
}

const PICTURE_FILES = ['png', 'jpg', 'jpeg', 'gif', 'bmp', 'webp']
const CELL_EDGE = 480 // px

/** The picture's own size, or `otherwise` when it cannot be decoded, fitted to the limit. */
export async function pictureSize(src: string, otherwise: [number, number], limit?: number) {
  // A natural size of 0 also falls back to the given one, which is why this uses || and not ??.
  const picture = await loadPicture(src).catch(() => null)
  return fitSize(picture?.naturalWidth || otherwise[0], picture?.naturalHeight || otherwise[1], limit)
}

/** False, and told to the user, when the cell is protected. */
function writeCell(ctl: SheetController, sheet: Sheet, { r, c }: CellPosition, record: CellRecord): boolean {
  // The count of refusals is compared before and after the write; an unchanged count means that
  // the cell took the record.
  const { refusals } = ctl.protection
  ctl.book.setCell(sheet, r, c, record)
  return ctl.protection.refusals === refusals
}

/** `then` runs in the same undo step, once the cell has taken the picture. */
async function putInCell(
  ctl: SheetController,
  picture: Blob | string,
  at = ctl.sel.active,
  then?: () => void,
) {
  const { sheet } = ctl
  // A failure is logged and leaves undefined here, so it reaches the message on the next line
  // instead of rejecting.
  const pic = await shrinkPicture(picture, CELL_EDGE).catch(error => console.warn('[cell picture]', error))
  if (!pic) return ctl.dialogs.info('صور', 'تعذّرت قراءة هذه الصورة. اختر صورة أخرى.')
  const put = () => {
    // The cell is read here, after the shrinking, so changes made in the meantime are kept. Its
    // value and formula go, since the picture takes their place; everything else in the record
    // stays.
    const { v: _v, f: _f, ...kept } = sheet.cell(at.r, at.c) ?? {}
    if (writeCell(ctl, sheet, at, { ...kept, pic })) then?.()
  }
  ctl.apply('objects', put, sheet)
}

async function pictureFromData(
  ctl: SheetController,
  bytes: Uint8Array,
  type: string,
  name?: string,
  inCell = false,
) {
  const file = new Blob([bytes as BlobPart], { type })
  // Pictures for a cell leave before the size limit is checked, because they are shrunk on the way
  // in.
  if (inCell) return putInCell(ctl, file)
  if (file.size > MAX_IMAGE_BYTES) {
    const words = trWith(
      'الصورة "{0}" أكبر من 20 ميجابايت. صغّرها ثم أعد المحاولة.',
      isolate(name ?? tr('صورة من الإنترنت')),
    )
    return ctl.dialogs.info('صور', words)
  }
  const src = await readPicture(file)
  // A picture that cannot be measured is placed as 320 by 240. The file name becomes the
  // alternative text; a web picture has no name here and gets none.
  place(ctl, { kind: 'picture', src, ...(await pictureSize(src, [320, 240])), ...(name && { alt: name }) })
}

async function pictureFile(ctl: SheetController, inCell?: boolean): Promise<void> {
  try {
    // Without a bridge the result is undefined and is treated like a cancelled file dialog.
    const file = await bridge?.openFile([{ name: tr('صورة'), extensions: PICTURE_FILES }])
    if (!file) return
    // The media type comes from the extension: a jpg file gives image/jpeg, while jpeg and png
    // pass through unchanged.
    const type = `image/${extensionOf(file.name).replace('jpg', 'jpeg')}`
    await ctl.whileBusy(pictureFromData(ctl, file.data, type, file.name, inCell))
  } catch (error) {
    console.error('[sheet picture]', error)
    await ctl.dialogs.info('صور', 'تعذّرت قراءة هذه الصورة. اختر صورة أخرى.')
  }
}

async function pictureWeb(ctl: SheetController, inCell?: boolean): Promise<void> {
  const field = {
    name: 'address',
    label: 'رابط الصورة',
    dir: 'ltr',
    placeholder: 'https://example.com/picture.png',
  } as const
  const address = (await ctl.dialogs.form('صورة من الإنترنت', [field], 'إدراج'))?.address.trim()
  // Stops for a cancelled form, a blank address and a missing bridge alike.
  if (!address || !bridge) return
  // A failed fetch becomes null, so it is answered by the message below and not by a rejection.
  const fetched = await ctl.whileBusy(bridge.fetchImage(address).catch(() => null))
  if (fetched) return pictureFromData(ctl, fetched.data, fetched.mime, undefined, inCell)
  await ctl.dialogs.info(
    'تعذّر جلب الصورة',
    'تأكد من الرابط ومن اتصالك بالإنترنت. يجب أن يشير الرابط إلى صورة مباشرة.',
  )
}

async function pictureIntoCell(ctl: SheetController): Promise<void> {
  const { book, sheet, calc } = ctl
  const [id, object] = [selectedId(ctl), selectedObject(ctl)]
  // Only pictures and drawings can go into a cell. For any other object, or with none selected,
  // this is false and the command does nothing.
  const src = (object?.kind === 'picture' || object?.kind === 'drawing') && objectPicture(object, sheet, calc)
  if (!src) return
  const { top: r, left: c } = areaAt(sheet, object.anchor)
  // The object is deleted only once the cell has taken the picture, so a protected cell leaves it
  // where it was.
  await putInCell(ctl, src, { r, c }, () => {
    deleteObjects(book, sheet, [id])
    // The user may have gone to another sheet while the picture was being shrunk; the selection
    // there is left alone.
    if (ctl.sheet === sheet) ctl.selectCell(r, c)
  })
}

async function pictureOverCells(ctl: SheetController): Promise<void> {
  const { sheet, sel } = ctl
  // A function and not a value, because the cell is read once before the measuring and again after
  // it.
  const cell = () => sheet.cell(sel.active.r, sel.active.c) ?? {}
  const src = cell().pic
  if (!src) return
  const size = await pictureSize(src, [200, 150], 320)
  const { pic, ...kept } = cell()
  // If the cell got another picture or the user changed sheets during the measuring, nothing is
  // moved.
  if (pic !== src || ctl.sheet !== sheet) return
  ctl.apply('objects', () => {
    // The cell gives up its picture first. If protection refuses that, no second copy is placed
    // over the cells.
    if (!writeCell(ctl, sheet, sel.active, kept)) return
    place(ctl, { kind: 'picture', src, ...size, anchor: { ...sel.active, dx: 2, dy: 2 } })
  })
}

/**
 * Turns an asking function into a command that returns nothing, and hands its promise over so that
 * focus comes back once the asking has ended.
 */
const thenFocus = (ask: typeof pictureFile) => (ctl: SheetController, inCell?: boolean) =>
  void ctl.returnFocusAfter(ask(ctl, inCell))

export const PICTURES = commandGroup<PictureCommands>(
  {
    pictureFile: { needs: 'objects', commits: true, run: thenFocus(pictureFile) },
    pictureWeb: { needs: 'objects', commits: true, run: thenFocus(pictureWeb) },
    pictureIntoCell: { needs: 'objects', commits: true, run: pictureIntoCell },
    pictureOverCells: { needs: 'objects', commits: true, run: pictureOverCells },
  },
  'ins',
)

export const cellPictureEntry: MenuEntry = ({ cmd, sheet, sel: { active } }, where) =>
  where === 'cell' && sheet.cell(active.r, active.c)?.pic
    ? ['separator', { label: 'ضع الصورة فوق الخلايا', run: () => cmd.ins.pictureOverCells() }]
    : []
