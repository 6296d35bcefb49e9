// The commands of the current slide's transition.

import { bridge } from '../../../../../bridge'
import { tr } from '../../../i18n'
import { dataUrl } from '../../../office/base64'
import type { Controller } from '../../commands'
import { isTooLarge } from '../../files'
import { MASTER_ID, type SlideTransition } from '../../model'
import { hasMotion, infoOf, playSound, unlessEmpty } from '../../motion'
import { startPreview } from './state'

export interface TransitionCommands {
  setTransition(kind: string): void
  setTransitionOpt(opt: string): void
  setDuration(dur: number): void
  /** The id of a built-in sound or a WAV file as a data address; without one the sound is removed. */
  setSound(sound?: string | null): void
  chooseSound(): Promise<void>
  /** What is absent stays; `after` null ends the automatic advance. */
  setAdvance(choice: { click?: boolean; after?: number | null }): void
  transitionToAll(): void
  previewTransition(): void
}

/**
 * Declaration merging adds these methods to PointCommands, so the ribbon can call them on cmd. It
 * is types only and registers nothing at run time.
 */
declare module '../../commands/contract' {
  interface PointCommands extends TransitionCommands {}
}

/**
 * 2,097,152, held against the length of the file's data; a file of exactly this length is still
 * taken.
 */
const LARGEST_SOUND = 2 * 2 ** 20
/**
 * Lies under every merge in change, so a slide without a transition that gets only a sound or a
 * timing still ends up with a kind and a duration.
 */
const NONE: SlideTransition = { kind: 'none', dur: 0 }

/**
 * Gives undefined when the picker is cancelled or the file can't be opened. A file over the limit
 * and an error that isTooLarge recognises both fall through to the same dialog at the end, because
 * neither branch returns.
 */
async function pickSound({ host: { dialogs, toast } }: Controller): Promise<string | undefined> {
  try {
    const file = await bridge?.openFile([{ name: tr('صوت WAV'), extensions: ['wav'] }])
    if (!file) return undefined
    if (file.data.length <= LARGEST_SOUND) return dataUrl('audio/wav', file.data)
  } catch (error) {
    if (!isTooLarge(error)) {
      console.error('[sound]', error)
      toast('تعذّر فتح الملف. ربما نُقل أو حُذف.')
      return undefined
    }
  }
  await dialogs.info('الملف كبير', 'اختر ملف صوت WAV أصغر من 2 ميغابايت.')
  return undefined
}

export function transitionCommands(controller: Controller): TransitionCommands {
  const { deck } = controller

  /** A field that is patched with undefined is removed. */
  function change(patch: Partial<SlideTransition>, slide = controller.slide): void {
    if (!slide) return
    // The patch lies over the stored fields, then whatever is undefined drops out: { kind, dur,
    // sound } patched with { sound: undefined } leaves { kind, dur }.
    const fields = Object.entries({ ...(slide.transition ?? NONE), ...patch })
    const transition = { ...NONE, ...Object.fromEntries(fields.filter(([, value]) => value !== undefined)) }
    // On the master the merged object replaces the whole transition of each slide, not just the
    // patched field.
    deck.transact(() => {
      // The master comes to nobody's sight: what is chosen there is for all slides.
      for (const id of slide.id === MASTER_ID ? [MASTER_ID, ...deck.ids()] : [slide.id])
        deck.setSlide(id, { transition: unlessEmpty(transition) })
    })
  }

  function previewTransition(): void {
    if (hasMotion(controller.slide?.transition)) startPreview(controller)
  }

  return {
    setTransition(kind) {
      const { id, dur } = infoOf(kind)
      // The option belongs to the old kind and is dropped, and the duration is the new kind's own.
      // Sound and advance stay.
      change({ kind: id, dur, opt: undefined })
      previewTransition()
    },
    setTransitionOpt(opt) {
      if (controller.slide?.transition) change({ opt })
      previewTransition()
    },
    setDuration(dur) {
      // Kept to hundredths of a second: 0.456 becomes 0.46.
      if (controller.slide?.transition) change({ dur: Math.round(dur * 100) / 100 })
    },
    setSound(sound) {
      change({ sound: sound || undefined })
      playSound(sound ?? undefined)
    },
    async chooseSound() {
      // The id is taken before the wait, since another slide can become current while the picker
      // is open.
      const id = controller.slide?.id ?? ''
      const sound = await pickSound(controller)
      if (sound) change({ sound }, deck.slide(id))
      playSound(sound)
    },
    // Advancing on click is the default and is stored by absence, so only false is written. An
    // `after` of 0 is kept, as ?? replaces just null. A key that was not given spreads false,
    // which adds nothing.
    setAdvance: ({ click, after }) =>
      change({
        ...(click !== undefined && { click: click ? undefined : false }),
        ...(after !== undefined && { after: after ?? undefined }),
      }),
    transitionToAll() {
      const { slide } = controller
      if (!slide) return
      // The transition is copied whole, so a current slide without one clears it everywhere.
      deck.transact(() => {
        for (const id of deck.ids()) deck.setSlide(id, { transition: slide.transition })
      })
    },
    previewTransition,
  }
}
