// Slides in the design of the file that their deck came from.

import {
  type Deck,
  type FileLayout,
  holdsDesign,
  layoutBoxes,
  type NewElement,
  type SlideData,
  withoutFileLook,
} from '../model'

export interface Setting {
  boxes: NewElement[]
  fileLayout?: string
}

/** Where the deck has such a design, a new slide takes after `near`: the file's layout of a slide that is there. */
export function settingOf(deck: Deck, layout: string, near?: string): Setting {
  const { design, stageW } = deck
  const layouts = holdsDesign(deck) ? (design?.layouts ?? []) : []
  const current = layouts.find(({ id }) => id === near)
  const related = layouts.filter(({ master }) => master === current?.master)
  const alike = related.filter(each => each.layout === layout)
  const hasTitle = ({ boxes }: FileLayout) => boxes.some(({ ph }) => ph === 'title')
  const same = current?.layout === layout ? current : (alike.find(hasTitle) ?? alike[0])
  if (same) return { boxes: same.boxes.map(({ id: _id, ...box }) => box), fileLayout: same.id }
  const bare = related.find(each => each.layout === 'titleOnly' || each.layout === 'blank')
  return { boxes: layoutBoxes(layout, stageW), fileLayout: (bare ?? current)?.id }
}

/** Behind a slide that comes in: its own layout where this deck has it, else the one that a new slide would get. */
export function backingFor(
  deck: Deck,
  { layout, fileLayout }: Pick<SlideData, 'layout' | 'fileLayout'>,
  near?: string,
): string | undefined {
  const isKnown = deck.design?.layouts.some(({ id }) => id === fileLayout)
  return isKnown ? fileLayout : settingOf(deck, layout, near).fileLayout
}

/** Before the deck gets another theme: the colours and fonts that slides have from the layouts of their file go. */
export function leaveFileDesign(deck: Deck): void {
  const layouts = new Map(deck.design?.layouts.map(layout => [layout.id, layout]))
  for (const { id, fileLayout, els } of deck.all()) {
    const layout = layouts.get(fileLayout ?? '')
    for (const el of els) {
      const patch = withoutFileLook(el, layout)
      if (Object.keys(patch).length) deck.updateEl(id, el.id, patch)
    }
  }
}
