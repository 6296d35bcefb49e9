// The command that exports a video.

import type { Controller } from '../../commands'
import { EXPORT_VIDEO_DIALOG } from './ExportVideoDialog'

/**
 * Offers the export as a command that only opens the dialog; the work starts when the dialog is
 * submitted.
 */
export interface VideoCommands {
  exportVideo(): void
}

declare module '../../commands/contract' {
  interface PointCommands extends VideoCommands {}
}

export const videoCommands = (controller: Controller): VideoCommands => ({
  exportVideo: () => controller.openDialog(EXPORT_VIDEO_DIALOG),
})
