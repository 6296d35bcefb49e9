// Which section is which. When another slide comes to begin one, it takes the section's mark along with its name. So two
// people who each put a slide at its head at once have one section still, which the first of these slides begins.

import type { SlideData } from './records'

export const sectionMark = ({ id, sectionMark: mark }: Pick<SlideData, 'id' | 'sectionMark'>): string =>
  mark ?? id

const inside = new WeakMap<SlideData, SlideData>()

/** The slides with the sections that they begin. The same records as long as they are the same slides. */
export function withSections(slides: readonly SlideData[]): SlideData[] {
  let running: string | undefined
  return slides.map(slide => {
    if (slide.section === undefined) return slide
    const before = running
    running = sectionMark(slide)
    if (running !== before) return slide
    if (!inside.has(slide)) {
      const { section: _section, ...rest } = slide
      inside.set(slide, rest)
    }
    return inside.get(slide)!
  })
}
