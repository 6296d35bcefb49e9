// What a Word file cannot keep of a document.

import { isUntouched } from '../../pageLayout/model/carried'
import type { NodeJson } from '../../schema/json'
import { differInSetup, isDrawing, isEquation, type LossTable, OWN_ALONE, some } from '../losses'
import { noteContent } from '../pictures'
import { hasBoxNotes } from './boxNotes'

const isFrame = ({ type }: NodeJson) => ['tableCell', 'tableHeader', 'textBox'].includes(type)
const isBox = ({ type }: NodeJson) => type === 'textBox'

/** Equations have a form of their own, but not in notes. */
function isPictureAlone(node: NodeJson): boolean {
  const note = node.type === 'noteRef' && noteContent(node.attrs?.content)
  return note ? some(note, inner => isDrawing(inner) || isEquation(inner)) : isDrawing(node)
}

export const LOST_IN_WORD: LossTable = {
  مرفق: OWN_ALONE.مرفق,
  // Only the words of one in a cell.
  'مربع نص': ({ doc }) => some(doc, node => isFrame(node) && node.content?.some(inner => some(inner, isBox))),
  'حواشي مربعات النص (تُحفظ بين قوسين)': ({ doc }) => hasBoxNotes(doc),
  // Sections keep the setup that they came with, where nobody has set another.
  'إعداد الصفحة لكل مقطع': input =>
    differInSetup(input, (pages, element) => isUntouched(pages, input.layout, element)),
  'الرسومات (تُحفظ صورًا)': ({ doc }) => some(doc, isPictureAlone),
}
