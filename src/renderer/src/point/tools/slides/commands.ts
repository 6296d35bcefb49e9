// The commands on slides and sections.

import type { Controller, KeyEntry } from '../../commands'
import { LAYOUTS, layoutBoxes, MASTER_ID, type NewElement, type SlideData, WIDE_STAGE_W } from '../../model'
import { shrinkOnSlides } from '../../stage/render'
import {
  addLayoutSlide,
  applyLayout,
  layoutSample,
  newSlideSample,
  removeSection,
  removeSlide,
  resetLayout,
} from '../../structure'
import { addSection, currentSection, renameSection } from './sections'

export interface SlideCommands {
  readonly slide: SlideData | null
  readonly layouts: typeof LAYOUTS
  readonly sectionHere: boolean
  newSlide(layout: string): void
  /** What `newSlide` would add, and what `setLayout` would make of the slide. */
  newSlideSample(layout: string): SlideData
  layoutSample(layout: string): SlideData
  duplicateSlide(): void
  deleteSlide(): void
  setLayout(layout: string): void
  resetSlide(): void
  toggleHidden(): void
  addSection(): Promise<void>
  renameSection(): Promise<void>
  removeSection(): void
}

/**
 * Merges these commands into the shared `PointCommands`, so that `cmd.newSlide` and the others are
 * typed wherever `cmd` is used.
 */
declare module '../../commands/contract' {
  interface PointCommands extends SlideCommands {}
}

/**
 * Boxes without a role drop out, and sorting makes the text the same whatever order the boxes
 * stand in. A role that occurs twice counts twice, so two layouts match only with equal numbers of
 * each.
 */
const rolesIn = (els: readonly NewElement[]) =>
  els
    .flatMap(({ ph }) => ph ?? [])
    .sort()
    .join()

/** LibreOffice saves all slides with its blank layout, whatever boxes they have. */
function layoutOf({ layout, fileLayout, els }: SlideData): string {
  const roles = rolesIn(els)
  // Only a slide that came with a file layout, is called blank and yet has boxes with roles is
  // looked at further. A blank slide without such boxes stays blank.
  if (layout !== 'blank' || !fileLayout || !roles) return layout
  // Only the roles are compared, not the places or sizes of the boxes. When no layout has the same
  // set, 'titleContent' is taken.
  return LAYOUTS.find(({ id }) => rolesIn(layoutBoxes(id, WIDE_STAGE_W)) === roles)?.id ?? 'titleContent'
}

/** The layout of a new slide after this one. */
export function followingLayout(slide: SlideData | null): string {
  // Without a slide this is 'title', which the next line turns into 'titleContent', as it does
  // after a real title slide.
  const layout = slide ? layoutOf(slide) : 'title'
  return layout === 'title' ? 'titleContent' : layout
}

export const NEW_SLIDE_KEY: KeyEntry = {
  chords: ['Ctrl+M'],
  run: ({ cmd }) => cmd.newSlide(followingLayout(cmd.slide)),
}

export function slideCommands(controller: Controller): SlideCommands {
  const { deck, host } = controller
  /** The Slide Master is no slide of the show: it is not copied, removed, hidden or laid out. */
  const onSlide = (act: (slide: SlideData) => void) => {
    // Read at each call, not when the commands are made, so that the act meets the slide that is
    // current then.
    const { slide } = controller
    if (slide && slide.id !== MASTER_ID) act(slide)
  }
  // The letters are fitted in the same transaction as the new layout, and after it, since the
  // boxes must have their new sizes first.
  const layOut = (lay: (slide: SlideData) => void) =>
    onSlide(slide =>
      deck.transact(() => {
        lay(slide)
        shrinkOnSlides(deck, [slide.id], controller.dir)
      }),
    )
  return {
    // A getter, like `sectionHere`, because this object is made once while the current slide
    // changes.
    get slide() {
      return controller.slide
    },
    layouts: LAYOUTS,
    get sectionHere() {
      return !!currentSection(controller)
    },
    newSlide(layout) {
      if (controller.state.view === 'master') controller.cmd.setView('normal') // or nobody would see it
      // The new slide goes right after the current one, and the id that comes back makes it
      // current.
      controller.setCurrent(addLayoutSlide(deck, layout, controller.index + 1))
    },
    newSlideSample: layout => newSlideSample(deck, layout, controller.index + 1),
    layoutSample: layout => layoutSample(deck, layout, controller.slide ?? undefined),
    // If `duplicate` gives no id, the slide itself stays current.
    duplicateSlide: () => onSlide(({ id }) => controller.setCurrent(deck.duplicate(id) ?? id)),
    deleteSlide: () =>
      onSlide(({ id }) => {
        const ids = deck.ids()
        if (ids.length < 2) return host.toast('يجب أن يبقى في العرض شريحة واحدة على الأقل')
        // The neighbour is chosen and made current while the slide is still in the list, for the
        // index counts on it. Of a, b, c, deleting b leads to c; deleting c finds nothing at 3 and
        // leads to b.
        controller.setCurrent(ids[controller.index + 1] ?? ids[controller.index - 1])
        removeSlide(deck, id)
      }),
    setLayout: layout => layOut(({ id }) => applyLayout(deck, id, layout)),
    resetSlide: () => layOut(slide => resetLayout(deck, slide)),
    // Writes true or null, never false: a hidden slide gives !true || null, which is null.
    toggleHidden: () => onSlide(({ id, hidden }) => deck.setSlide(id, { hidden: !hidden || null })),
    addSection: () => addSection(controller),
    renameSection: () => renameSection(controller),
    removeSection() {
      const start = currentSection(controller)
      if (start) removeSection(deck, start.id)
    },
  }
}
