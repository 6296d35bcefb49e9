// Boxes that are ticked under a name for which their file has no look, as LibreOffice writes them: most readers show them
// ticked all the same, the renderer and a few others empty.

import { type PDFDict, type PDFDocument, PDFRef } from '@cantoo/pdf-lib'
import { inherited, pagesOf } from './document'
import { arrayIn, asDict, dictIn, key, nameOf, numberIn } from './objects'

const RADIO_OR_BUTTON = (1 << 15) | (1 << 16)

interface Tick {
  ref: PDFRef
  field: PDFDict
  state: string
  look: string
}

function unnamedTicks(doc: PDFDocument): Tick[] {
  const { context } = doc
  const entries = pagesOf(doc).flatMap(({ dict }) => arrayIn(context, dict, 'Annots')?.asArray() ?? [])
  return entries.flatMap(ref => {
    const field = asDict(context, ref)
    const looks = dictIn(context, dictIn(context, field, 'AP'), 'N')
    const state = nameOf(context, field?.get(key('AS')))
    if (!(ref instanceof PDFRef) || !field || !looks || !state || state === 'Off') return []
    const names = looks.keys().map(name => name.decodeText())
    const look = names.find(name => name !== 'Off')
    if (!look || names.includes(state)) return []
    const flags = numberIn(context, inherited(context, field, 'Ff')) ?? 0
    const isBox = nameOf(context, inherited(context, field, 'FT')) === 'Btn' && !(flags & RADIO_OR_BUTTON)
    return isBox ? [{ ref, field, state, look }] : []
  })
}

/** By the renderer's names for them. */
export const unseenTicks = (doc: PDFDocument): string[] =>
  unnamedTicks(doc).map(
    ({ ref: { objectNumber, generationNumber } }) => `${objectNumber}R${generationNumber || ''}`,
  )

/** Every reader shows them afterwards. */
export function nameTicks(doc: PDFDocument): void {
  for (const { field, state, look } of unnamedTicks(doc))
    for (const entry of ['AS', 'V'])
      if (nameOf(doc.context, field.get(key(entry))) === state) field.set(key(entry), key(look))
}
