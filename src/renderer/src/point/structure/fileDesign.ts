// Slides in the design of the file that their deck came from.

import { sameValue } from '../../../../common/bothChanges'
import {
  type Box,
  boxesInColors,
  type Deck,
  type FileLayout,
  groundOf,
  holdsDesign,
  inTheme,
  layoutBoxes,
  MASTER_ID,
  type NewElement,
  type SlideData,
  type SlideElement,
  withoutFileLook,
} from '../model'

export interface Setting {
  boxes: NewElement[]
  fileLayout?: string
}

type Designed = Pick<Deck, 'look' | 'design' | 'stageW' | 'backings'>

const hasTitle = ({ boxes }: FileLayout) => boxes.some(({ ph }) => ph === 'title')

/** The first is the usual one. */
function usualOf(layouts: readonly FileLayout[], layout: string, master?: string): FileLayout | undefined {
  const alike = layouts.filter(each => each.layout === layout && each.master === master)
  return alike.find(hasTitle) ?? alike[0]
}

/** After which a new slide takes: that of the one beside it, unless this is the cover. */
export function layoutBeside(deck: Deck, layout: string, near?: string): string | undefined {
  const layouts = deck.design?.layouts ?? []
  const current = layouts.find(({ id }) => id === near)
  const isCover = !!current && near === deck.all()[0]?.fileLayout
  return isCover && current.layout === layout
    ? usualOf(layouts, layout, current.master)?.id
    : layoutBesideCover(deck, layout, near)
}

/**
 * After which a slide takes that has `near` and gets a layout. A cover may have a master of its own, since LibreOffice makes
 * one of each layout: how slides of another kind look, the others say.
 */
export function layoutBesideCover(deck: Deck, layout: string, near?: string): string | undefined {
  const layouts = new Map(deck.design?.layouts.map(each => [each.id, each]))
  const [cover, ...later] = deck.all()
  const others = later.filter(slide => slide.layout !== 'title') // the last one often looks as the cover
  const current = layouts.get(near ?? '')
  if (current?.layout !== 'title' || layout === 'title' || near !== cover?.fileLayout) return near
  if (others.some(slide => layouts.get(slide.fileLayout ?? '')?.master === current.master)) return near
  return (others.find(slide => slide.layout === layout) ?? others[0])?.fileLayout ?? near
}

/**
 * Where the deck has such a design, a new slide takes after `near`: the file's layout of a slide that is there. Under
 * another theme the boxes stay where the slides of the file have them, without the colours and fonts of its layouts.
 */
export function settingOf(deck: Designed, layout: string, near?: string): Setting {
  const { design, stageW } = deck
  const layouts = design?.layouts ?? []
  const current = layouts.find(({ id }) => id === near)
  const related = layouts.filter(({ master }) => master === current?.master)
  const same = current?.layout === layout ? current : usualOf(layouts, layout, current?.master)
  if (same) {
    const boxes = holdsDesign(deck)
      ? boxesInColors(same, deck.look, deck.backings)
      : same.boxes.map(box => ({ ...box, ...withoutFileLook(box, same) }))
    return { boxes: boxes.map(({ id: _id, ...box }) => box), fileLayout: same.id }
  }
  const bare = related.find(each => each.layout === 'titleOnly' || each.layout === 'blank')
  return { boxes: layoutBoxes(layout, stageW), fileLayout: (bare ?? current)?.id }
}

type Laid = Pick<SlideData, 'layout' | 'fileLayout'>

/** What a slide's layout gave it. */
export const boxesBehind = (deck: Designed, { layout, fileLayout }: Laid): NewElement[] =>
  settingOf(deck, layout, fileLayout).boxes

/** Boxes of its layout that are gone, and where nothing stands now, as after a picture in one of them was deleted. */
export function vacantBoxes(deck: Deck, slide: SlideData): SlideElement[] {
  if (slide.id === MASTER_ID) return []
  const meets = (one: Box, { x, y, w, h }: Box) =>
    one.x < x + w && x < one.x + one.w && one.y < y + h && y < one.y + one.h
  return boxesBehind(deck, slide)
    .filter(box => !slide.els.some(el => meets(el, box)))
    .map((box, i) => ({ ...box, id: `vacant${i}` }))
}

/** What the layout says of the box that a text stands in. */
export function boxBehind(
  deck: Deck,
  slideId: string | undefined,
  { ph }: NewElement,
): NewElement | undefined {
  const slide = ph && deck.slide(slideId ?? '')
  return slide ? boxesBehind(deck, slide).find(box => box.ph === ph) : undefined
}

/** For a slide that comes in. Nothing where this deck has its layout. */
export function newSettingFor(deck: Deck, { layout, fileLayout }: Laid, near?: string): Setting | undefined {
  const isKnown = deck.design?.layouts.some(({ id }) => id === fileLayout)
  return isKnown ? undefined : settingOf(deck, layout, layoutBeside(deck, layout, near))
}

/** Before the deck gets another theme: the colours and fonts that slides have from the layouts of their file go. */
export function leaveFileDesign(deck: Deck): void {
  const { look, backings } = deck
  const layouts = new Map(
    deck.design?.layouts.map(layout => [
      layout.id,
      { ...layout, boxes: boxesInColors(layout, look, backings) },
    ]),
  )
  for (const { id, fileLayout, els } of deck.all()) {
    const layout = layouts.get(fileLayout ?? '')
    for (const el of els) {
      const patch = withoutFileLook(el, layout)
      if (Object.keys(patch).length) deck.updateEl(id, el.id, patch)
    }
  }
}

/** Changes the theme, or its look. Slides that came with a file follow it with their words, shapes and charts too. */
export function changeTheme(deck: Deck, change: () => void): void {
  const before = deck.drawnTheme
  change()
  if (!deck.design) return
  const { drawnTheme, backings } = deck
  const master = deck.master()
  for (const slide of master ? [...deck.all(), master] : deck.all()) {
    const ground = groundOf(slide, drawnTheme, backings, slide === master ? [] : master?.els)
    for (const [i, el] of inTheme(slide.els, ground, before, drawnTheme).entries()) {
      const { color, text, levels, fill, line, drawing, table } = el
      if (!sameValue(el, slide.els[i]))
        deck.updateEl(slide.id, el.id, { color, text, levels, fill, line, drawing, table })
    }
  }
}
