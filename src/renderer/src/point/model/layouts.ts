// Slide layouts: the placeholder boxes that a new slide starts with.

import type { NewElement, PlaceholderRole } from './records'
import { fitToStage } from './stage'

export const LAYOUTS = [
  { id: 'title', label: 'شريحة عنوان' },
  { id: 'titleContent', label: 'عنوان ومحتوى' },
  { id: 'section', label: 'رأس مقطع' },
  { id: 'twoContent', label: 'محتويان' },
  { id: 'titleOnly', label: 'عنوان فقط' },
  { id: 'pictureCaption', label: 'صورة مع تسمية' },
  { id: 'blank', label: 'فارغة' },
] as const
export type LayoutId = (typeof LAYOUTS)[number]['id']

/** Stands for the slide's number, among the words of its box too. */
export const NUMBER_SIGN = '‹#›'

export const PROMPTS: Record<PlaceholderRole, string> = {
  title: 'انقر لإضافة عنوان',
  subtitle: 'انقر لإضافة عنوان فرعي',
  body: 'انقر لإضافة نص',
}

function box(ph: PlaceholderRole, x: number, y: number, w: number, h: number, size: number): NewElement {
  const look = ph === 'title' ? ({ bold: true, valign: 'bottom' } as const) : ({ valign: 'top' } as const)
  return { kind: 'text', ph, x, y, w, h, size, ...look }
}

const HEADING = box('title', 80, 40, 1120, 110, 40)

const BOXES: Record<LayoutId, NewElement[]> = {
  title: [
    { ...box('title', 120, 200, 1040, 170, 54), align: 'center' },
    { ...box('subtitle', 200, 390, 880, 110, 26), align: 'center' },
  ],
  titleContent: [HEADING, box('body', 80, 170, 1120, 500, 24)],
  section: [box('title', 120, 250, 1040, 150, 48), box('body', 120, 410, 1040, 90, 22)],
  twoContent: [HEADING, box('body', 80, 170, 545, 500, 22), box('body', 655, 170, 545, 500, 22)],
  titleOnly: [HEADING],
  pictureCaption: [box('title', 80, 60, 430, 140, 32), box('body', 80, 220, 430, 440, 18)],
  blank: [],
}

const LISTING: readonly string[] = ['titleContent', 'twoContent'] satisfies LayoutId[]

/** Whether what is typed into its bodies begins as a list. */
export const beginsLists = (layout: string): boolean => LISTING.includes(layout)

/** In points, of text boxes and shapes that the user adds. */
export const BOX_SIZES = { text: 24, shape: 20 }

/** New records without ids; none for a layout that is not known. */
export function layoutBoxes(layout: string, stageW: number): NewElement[] {
  return Object.hasOwn(BOXES, layout) ? BOXES[layout as LayoutId].map(el => fitToStage(el, stageW)) : []
}
