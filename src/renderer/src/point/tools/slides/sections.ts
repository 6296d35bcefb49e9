// Sections as the editor shows them, and the forms that name them.

import { tr } from '../../../i18n'
import { IS_GONE } from '../../../ui'
import type { Controller } from '../../commands'
import { type SlideData, sectionMark } from '../../model'
import { nameSection, sectionStart, startSection, UNTITLED_SECTION } from '../../structure'

export const sectionName = (start: SlideData): string => start.section || tr(UNTITLED_SECTION)

/** For each slide, the id of the slide that begins its section; the empty text before the first section. */
export function sectionStarts(slides: readonly SlideData[]): string[] {
  let start = ''
  return slides.map(({ id, section }) => {
    if (section !== undefined) start = id
    return start
  })
}

export const currentSection = ({ slides, slide }: Controller) => sectionStart(slides, slide?.id ?? '')

async function askName({ host }: Controller, title: string, value: string, submit: string) {
  return (await host.dialogs.form(title, [{ name: 'name', label: 'اسم المقطع', value }], submit))?.name
}

export async function addSection(controller: Controller): Promise<void> {
  const { slide, slides, deck } = controller
  if (!slide || !slides.includes(slide)) return
  const name = await askName(controller, 'إضافة مقطع', tr(UNTITLED_SECTION), 'إضافة')
  if (name !== undefined) startSection(deck, slide.id, name)
}

export async function renameSection(controller: Controller): Promise<void> {
  const start = currentSection(controller)
  if (!start) return
  const name = await askName(controller, 'إعادة تسمية المقطع', start.section ?? '', 'إعادة تسمية')
  if (name === undefined || name === start.section) return
  // Another slide may have come to begin it.
  const isIt = (slide: SlideData) => slide.section !== undefined && sectionMark(slide) === sectionMark(start)
  const now = controller.slides.find(isIt)
  if (now) nameSection(controller.deck, now.id, name)
  else controller.host.toast(IS_GONE)
}
