// The commands that put pictures, drawings, the camera, video and sound on a slide.

import type { Controller } from '../../commands'
import { STAGE_H } from '../../model'
import { type ClipKind, insertMedia, insertOnlineVideo } from './clips'
import { type DrawingKind, newDrawing, SCREENSHOT_DIALOG } from './drawings'
import { FILE_KINDS, pickFile, pickFiles } from './files'
import { ALBUM_DIALOG } from './PhotoAlbumDialog'
import { placePicture, readAlbum } from './pictures'
import { RECORD_DIALOG } from './RecordSourceDialog'
import { recordingSlice } from './recording'

/**
 * Joins the media tools to the command list that the ribbon calls. Commands for files first wait
 * for a picker and do nothing when it yields no file; others open a dialog that does the inserting
 * itself once the user has chosen. Recording goes through the recorder slice, which outlives the
 * command that starts it. Each call works on the controller given to `mediaCommands`.
 */
export interface MediaCommands {
  insertPicture(): Promise<void>
  /** One that is at hand, such as a pasted one. */
  placePicture(picture: Blob | string): Promise<void>
  screenshot(): void
  photoAlbum(): Promise<void>
  cameo(): void
  drawing(kind: DrawingKind): Promise<void>
  video(from: 'file' | 'online'): Promise<void>
  audio(from: 'file' | 'record'): Promise<void>
  screenRecording(): void
  insertMedia(clip: Blob, kind: ClipKind, name?: string): Promise<void>
}

declare module '../../commands/contract' {
  interface PointCommands extends MediaCommands {}
}

/**
 * An undefined file means that nothing was picked or that reading failed, and `pickFile` has
 * already reported a failure.
 */
async function insertClipFile(controller: Controller, kind: ClipKind): Promise<void> {
  const file = await pickFile(controller, FILE_KINDS[kind])
  if (file) await insertMedia(controller, file, kind, file.name)
}

export const mediaCommands = (controller: Controller): MediaCommands => ({
  async insertPicture() {
    const file = await pickFile(controller, FILE_KINDS.picture)
    if (file) await placePicture(controller, file)
  },
  placePicture: picture => placePicture(controller, picture),
  screenshot: () => controller.openDialog(SCREENSHOT_DIALOG),
  async photoAlbum() {
    // The picker gives an empty list when nothing is chosen, so `readAlbum` answers an empty one
    // and no dialog opens.
    const pictures = await readAlbum(controller, await pickFiles(controller, FILE_KINDS.photo))
    if (pictures.length) controller.openDialog(ALBUM_DIALOG, pictures)
  },
  cameo() {
    // The box sits in the lower right corner with a margin of 40: 424 less its width of 384, and
    // 256 less its height of 216.
    const id = controller.insert({
      kind: 'camera',
      x: controller.deck.stageW - 424,
      y: STAGE_H - 256,
      w: 384,
      h: 216,
    })
    // The hint waits for an id, so it is not shown when nothing was inserted.
    if (id) controller.host.toast('الكاميرا تظهر في عرض الشرائح وعلى الشريحة هنا')
    controller.focus()
  },
  drawing: kind => newDrawing(controller, kind),
  video: from => (from === 'online' ? insertOnlineVideo(controller) : insertClipFile(controller, 'video')),
  // A request without `screen` is what makes the recorder treat this as sound.
  audio: from =>
    from === 'record'
      ? controller.slice(recordingSlice).start({ mic: true })
      : insertClipFile(controller, 'audio'),
  // Recording starts only after a source is picked in the dialog.
  screenRecording: () => controller.openDialog(RECORD_DIALOG),
  insertMedia: (clip, kind, name) => insertMedia(controller, clip, kind, name),
})
