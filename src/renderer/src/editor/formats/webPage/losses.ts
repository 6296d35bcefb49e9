// What a web page cannot keep of a document.

import type { NodeJson } from '../../schema/json'
import { type LossTable, NOT_IN_OFFICE, NOT_WITHOUT_PAGES, some } from '../losses'

const isPlaced = ({ type, attrs }: NodeJson) => type === 'image' && typeof attrs?.posX === 'number'

export const LOST_IN_WEB_PAGES: LossTable = {
  ...NOT_WITHOUT_PAGES,
  'تأثيرات التعبئة': NOT_IN_OFFICE['تأثيرات التعبئة'],
  'المحاذاة العمودية': NOT_IN_OFFICE['المحاذاة العمودية'],
  // A page of its own length has no places for pictures.
  'التفاف النص': ({ doc }) => some(doc, isPlaced),
  'مواضع الجدولة': ({ doc }) => some(doc, ({ attrs }) => attrs?.tabStops),
  'هوامش الخلية': ({ doc }) => some(doc, ({ attrs }) => attrs?.cellPad),
}
