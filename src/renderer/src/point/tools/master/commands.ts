// The commands of the Slide Master.

import { tr } from '../../../i18n'
import type { Controller } from '../../commands'
import { type ElementPatch, type FieldKind, textOf } from '../../model'
import { fieldForMaster } from '../../structure'

/**
 * Puts a field box on the master, or selects the one already there, and flips `hideMaster` on the
 * current slide. The declaration below merges both commands into `PointCommands`.
 */
export interface MasterCommands {
  masterField(kind: FieldKind): void
  toggleHideMaster(): void
}

declare module '../../commands/contract' {
  interface PointCommands extends MasterCommands {}
}

const CONTENTS: Record<FieldKind, ElementPatch> = {
  slidenum: {},
  date: { fmt: 'medium' },
  footer: { text: textOf([tr('تذييل')]) },
}

export const masterCommands = (controller: Controller): MasterCommands => ({
  masterField(kind) {
    const { deck } = controller
    const shown = deck.master()?.els.find(({ field }) => field === kind)
    if (shown) controller.select([shown.id])
    else
      deck.transact(() => {
        // Finding the box and inserting it share one transaction, so the deck takes them as one
        // change.
        const box = fieldForMaster(deck, kind)
        // A box with neither text nor format gets its kind's contents, so a date gets `medium`.
        controller.insert(box.text || box.fmt ? box : { ...CONTENTS[kind], ...box })
      })
    controller.focus()
  },
  toggleHideMaster() {
    const { deck, slide } = controller
    // Showing the master again stores null, not false: `!true || null` is null.
    if (slide) deck.setSlide(slide.id, { hideMaster: !slide.hideMaster || null })
  },
})
