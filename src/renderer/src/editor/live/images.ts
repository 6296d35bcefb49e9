// Pasted and dropped pictures: one after the other into the text, each after the one before.

import type { Editor } from '@tiptap/core'
import type { Slice } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { bridge } from '../../../../bridge'
import { tr as inLanguage, trWith } from '../../i18n'
import { MAX_IMAGE_BYTES, readPicture } from '../../pictures'
import { onMoves } from '../positions'
import { TRACK_SKIP } from '../schema/trackSkip'
import { asOneStep } from '../undo/steps'

export const imageFiles = (files: FileList | null | undefined): File[] =>
  [...(files ?? [])].filter(({ type }) => type.startsWith('image/'))

/** `onError` is told of each picture that stays out; the others still go in. */
export async function insertImages(
  editor: Editor,
  files: readonly File[],
  position: number,
  onError: (message: string) => void,
): Promise<void> {
  let at = position
  // Whoever goes on typing while a picture is read types behind it.
  let side = -1
  const stop = onMoves(editor, mapping => {
    at = mapping.map(at, side)
  })
  for (const file of files) {
    if (file.size > MAX_IMAGE_BYTES) {
      onError(trWith('الصورة "{0}" أكبر من 20 ميجابايت. صغّرها ثم أعد المحاولة.', file.name))
      continue
    }
    let src: string
    try {
      src = await readPicture(file)
    } catch (error) {
      console.error('[pictures]', error)
      onError(trWith('تعذّرت قراءة الصورة "{0}".', file.name))
      continue
    }
    if (editor.isDestroyed) break
    const { tr, schema } = editor.state
    tr.insert(at, schema.nodes.image.create({ src })).scrollIntoView()
    side = 1
    asOneStep(editor, () => editor.view.dispatch(tr))
    side = -1
  }
  stop()
}

/** Where the pictures lie that the content only names. */
function addressesIn({ content }: Slice): string[] {
  const found = new Set<string>()
  content.descendants(({ type, attrs: { src } }) => {
    if (type.name === 'image' && src && !/^(data|blob):/i.test(src)) found.add(src)
  })
  return [...found]
}

/** Nothing but one picture was copied, and its markup says only where it lay. */
export const isPictureByName = (slice: Slice): boolean =>
  addressesIn(slice).length === 1 && !slice.content.textBetween(0, slice.content.size).trim()

const NOT_COPIED = 'بعض الصور لم تُلصق، فالبرنامج الآخر لم يضعها في الحافظة. انسخ كل صورة وحدها ثم ألصقها.'

/** Pasted pictures of the web come into the document, to be there offline too; files of other programs cannot. */
export async function takeInPictures(
  editor: Editor,
  pasted: Transaction,
  onError: (message: string) => void,
): Promise<void> {
  const addresses = new Set(
    pasted.steps.flatMap(step => ('slice' in step ? addressesIn(step.slice as Slice) : [])),
  )
  const lost = [...addresses].filter(address => !/^https?:/i.test(address))
  replaceAddress(editor, lost, null)
  if (lost.length) onError(inLanguage(NOT_COPIED))
  for (const address of addresses) {
    if (lost.includes(address)) continue
    const fetched = await bridge?.fetchImage(address).catch(() => null)
    if (!fetched) continue // seen again when its server can be reached
    const bytes = fetched.data as Uint8Array<ArrayBuffer>
    const src = await readPicture(new Blob([bytes], { type: fetched.mime }))
    replaceAddress(editor, [address], src)
  }
}

/** Undoing the paste takes it all away: what happens later is no step of its own. */
function replaceAddress(editor: Editor, addresses: string[], src: string | null): void {
  if (editor.isDestroyed || !addresses.length) return
  const { tr } = editor.state
  tr.doc.descendants(({ type, attrs, nodeSize }, pos) => {
    if (type.name !== 'image' || !addresses.includes(attrs.src)) return
    if (src) tr.setNodeAttribute(pos, 'src', src)
    else tr.delete(tr.mapping.map(pos), tr.mapping.map(pos + nodeSize))
  })
  if (tr.docChanged) editor.view.dispatch(tr.setMeta('addToHistory', !src).setMeta(TRACK_SKIP, true))
}
