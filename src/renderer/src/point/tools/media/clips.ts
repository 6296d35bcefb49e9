// Videos and sounds on their way onto a slide.

import { isolate, trWith } from '../../../i18n'
import { EXAMPLE_VIDEO } from '../../../lib/videoService'
import type { Controller } from '../../commands'
import { blobToDataUrl, posterOf, roomLeft, youtubeId } from '../../media'
import { fitBox } from '../../model'
import { tellOverBudget } from './files'

/**
 * Turns a recorded or chosen clip, or a YouTube address, into a media element on a slide.
 * `insertMedia` checks the room left and then goes through `placeClip`; a finished recording calls
 * `placeClip` directly, as its size was limited beforehand. An online video stores only its
 * address, so it needs no such check.
 */
export type ClipKind = 'audio' | 'video'

/** It goes to the slide that is current now, however long its reading takes. */
export async function placeClip(
  controller: Controller,
  blob: Blob,
  media: ClipKind,
  name?: string,
): Promise<void> {
  const { deck, slide } = controller
  if (!slide) return
  const src = await blobToDataUrl(blob)
  const frame = media === 'video' ? await posterOf(src) : undefined
  // A sound gets an 80 by 80 box, and a video without a readable frame is taken as 640 by 360.
  const { w, h } = media === 'audio' ? { w: 80, h: 80 } : (frame ?? { w: 640, h: 360 })
  const box = fitBox(deck.stageW, w, h, 800, 450)
  // The id was taken before the waits, so changing slides meanwhile does not move the clip.
  controller.insert({ kind: 'media', media, src, poster: frame?.poster, name, ...box }, slide.id)
  if (media === 'video' && !frame)
    controller.host.toast('أُدرج الفيديو، لكن تعذّرت قراءته. قد يكون تالفًا أو بصيغة لا تعمل هنا.')
}

export async function insertMedia(
  controller: Controller,
  blob: Blob,
  kind: ClipKind,
  name?: string,
): Promise<void> {
  // Measured on the blob, before any time goes into reading it.
  if (blob.size > roomLeft(controller.deck)) return tellOverBudget(controller)
  await placeClip(controller, blob, kind, name)
  controller.focus()
}

export async function insertOnlineVideo(controller: Controller): Promise<void> {
  const { form, info } = controller.host.dialogs
  const field = { name: 'url', label: 'عنوان فيديو YouTube', dir: 'ltr', placeholder: EXAMPLE_VIDEO } as const
  const answer = await form('فيديو عبر الإنترنت', [field], 'إدراج')
  if (!answer) return
  const online = answer.url.trim()
  // A cancelled form ends quietly above; an address without a video id gets an explanation and
  // inserts nothing.
  if (!youtubeId(online)) {
    return info('عنوان غير معروف', trWith('الصق عنوان فيديو من YouTube، مثل {0}', isolate(EXAMPLE_VIDEO)))
  }
  controller.insert({
    kind: 'media',
    media: 'video',
    online,
    ...fitBox(controller.deck.stageW, 800, 450, 800, 450),
  })
}
