// The name under which an element is shown to the user.

import { type DrawingSpec, drawingOf } from '../../drawing'
import { COMMA, tr, trAs } from '../../i18n'
import { type ElementKind, type PlaceholderRole, plainText, type SlideElement } from '../model'

const ROLE_LABELS: Record<PlaceholderRole, string> = {
  title: 'عنوان',
  subtitle: 'عنوان فرعي',
  body: 'عنصر نائب للمحتوى',
}
const KIND_LABELS: Record<ElementKind, string> = {
  text: 'مربع نص',
  shape: 'شكل',
  image: 'صورة',
  ink: 'رسم حر',
  table: 'جدول',
  media: 'فيديو',
  camera: 'Cameo',
  zoom: 'تكبير/تصغير',
}
const DRAWING_LABELS: Partial<Record<DrawingSpec['kind'], string>> = {
  chart: 'مخطط',
  smartart: 'SmartArt',
  equation: 'معادلة',
  icon: 'أيقونة',
}

/** Of the Arabic word, and of its English where the word has another meaning in the interface table. */
type Say = (arabic: string, english?: string) => string

/** Its own name; else its kind and its number among the like, counted from the back. */
export function elName(el: SlideElement, els: readonly SlideElement[], say: Say = trAs): string {
  if (el.name) return el.name
  const kind = el.kind === 'media' && el.media === 'audio' ? say('صوت', 'Audio') : say(KIND_LABELS[el.kind])
  const like = els.filter(other => other.kind === el.kind && other.ph === el.ph)
  return `${el.ph ? say(ROLE_LABELS[el.ph]) : kind} ${like.findIndex(({ id }) => id === el.id) + 1}`
}

const MOST_HEARD = 300 // letters

/** What a drawn picture is, with its title. */
function drawingWords(el: SlideElement): string {
  const spec = drawingOf(el)
  const kind = spec && DRAWING_LABELS[spec.kind]
  const title = el.alt || (spec?.kind === 'chart' && spec.title)
  return [kind && tr(kind), title].filter(Boolean).join(COMMA)
}

/** The name with what the element holds, for those who only hear it. */
export function elWords(el: SlideElement, els: readonly SlideElement[]): string {
  const words = plainText(el.text).trim() || drawingWords(el)
  return words ? `${elName(el, els)}: ${words.slice(0, MOST_HEARD)}` : elName(el, els)
}
