// The designs that suit a slide, and giving it one of them.

import {
  DARK_TEXT,
  type Deck,
  type DeckTheme,
  type SlideData,
  type SlideElement,
  THEMES,
  variantsOf,
  WHITE,
} from '../model'
import { coversWords } from './covering'
import { contrastInk, DECORATIONS, DESIGNS, type DesignId, type Setting } from './designs'
import { inked } from './grounds'
import { legible } from './legible'
import { type Roles, rolesOf } from './placing'

export interface DesignSuggestion {
  id: DesignId
  label: string // Arabic
  slide: SlideData
}

/** All that a design may change of an element. */
const DESIGNED = ['x', 'y', 'w', 'h', 'z', 'rot', 'align', 'valign', 'color', 'text'] as const

/** The deck may have had another theme when the design was given. */
const KNOWN_INKS = THEMES.flatMap(variantsOf).map(contrastInk)

const without = (colors: readonly string[], els: readonly SlideElement[]) =>
  els.map(({ color, ...el }) => (!color || colors.includes(color) ? el : { ...el, color }))

/** Less the colours of the design before, which were made for its background. */
function plainRoles({ els }: SlideData, theme: DeckTheme): Roles {
  const roles = rolesOf(els)
  const has = (id: DesignId) => els.some(({ deco, name }) => deco && name === DECORATIONS[id])
  const inks = has('contrast') ? [contrastInk(theme), ...KNOWN_INKS] : []
  const titleInks = has('band') || has('side') ? [WHITE, DARK_TEXT] : inks
  return { ...roles, titles: without(titleInks, roles.titles), texts: without(inks, roles.texts) }
}

/** None for a slide without a title, a text or a picture, and none that would hide words. */
export function suggestions(slide: SlideData, setting: Setting): DesignSuggestion[] {
  const { theme, backings = new Map() } = setting
  const roles = plainRoles(slide, theme)
  if (!roles.titles.length && !roles.texts.length && !roles.pictures.length) return []
  return (Object.keys(DESIGNS) as DesignId[]).flatMap(id => {
    const layout = DESIGNS[id](roles, setting)
    if (!layout) return []
    const placed = legible(layout.els, layout.bg ?? theme.bg, slide.els, slide.bg ?? theme.bg)
    if (coversWords(placed, setting.rtl)) return []
    // Titles may have left the artwork that they can be read on.
    const seen = inked(placed, { ...slide, bg: layout.bg }, theme, backings)
    const els = [...seen, ...roles.fields].map((el, z) => ({ ...el, z }))
    return { id, label: layout.label, slide: { ...slide, bg: layout.bg, els } }
  })
}

/** One step of undo. The elements are moved, not written anew: a picture or a video is not sent again. */
export function applyDesign(deck: Deck, slideId: string, id: DesignId, rtl: boolean): void {
  deck.transact(() => {
    const slide = deck.slide(slideId)
    const setting = { theme: deck.drawnTheme, backings: deck.backings, stageW: deck.stageW, rtl }
    const design = slide && suggestions(slide, setting).find(design => design.id === id)?.slide
    if (!design) return
    const before = new Map(slide.els.map(el => [el.id, el]))
    for (const el of design.els) {
      const old = before.get(el.id)
      const changed = DESIGNED.filter(field => el[field] !== old?.[field])
      if (old) deck.updateEl(slideId, el.id, Object.fromEntries(changed.map(field => [field, el[field]])))
      else deck.addEl(slideId, el, el.z)
      before.delete(el.id)
    }
    deck.removeEls(slideId, [...before.keys()])
    deck.setSlide(slideId, { bg: design.bg })
  })
}
