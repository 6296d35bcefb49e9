// The commands of the Slide Master.

import { tr } from '../../../i18n'
import type { Controller } from '../../commands'
import { type ElementPatch, type FieldKind, textOf } from '../../model'
import { fieldBox } from '../../structure'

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
    controller.insert({ ...fieldBox(kind, controller.deck.stageW), ...CONTENTS[kind] })
    controller.focus()
  },
  toggleHideMaster() {
    const { deck, slide } = controller
    if (slide) deck.setSlide(slide.id, { hideMaster: !slide.hideMaster || null })
  },
})
