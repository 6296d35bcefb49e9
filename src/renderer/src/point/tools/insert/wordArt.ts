// The WordArt styles. Each names all of its fields, so that one style takes away what another left.

import { type DeckTheme, type ElementPatch, WHITE } from '../../model'

const PLAIN = { bold: true, textLine: undefined, textGlow: undefined, textShadow: undefined }

const style = (id: string, label: string, look: (theme: DeckTheme) => ElementPatch) => ({
  id,
  label,
  patch: (theme: DeckTheme): ElementPatch => ({ ...PLAIN, ...look(theme) }),
})

export const WORDART = [
  style('fill', 'تعبئة بلون السمة', ({ accent }) => ({ color: accent })),
  style('outline', 'مفرّغ', ({ accent }) => ({ color: WHITE, textLine: accent })),
  style('shadow', 'ظل', ({ text }) => ({ color: text, textShadow: true })),
  style('glow', 'توهج', ({ accent }) => ({ color: WHITE, textGlow: accent })),
  style('gold', 'ذهبي', () => ({ color: '#f4b740', textLine: '#7a4b00' })),
  style('strong', 'بارز', ({ accent2 }) => ({ color: accent2, textLine: WHITE, textShadow: true })),
]
