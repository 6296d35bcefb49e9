// Things put into the text: fields, bookmarks, text boxes, attachments and pictures.
import type { Extensions } from '@tiptap/core'
import { DocumentClipboard } from './clipboard'
import { LiveDocField } from './docFields'
import { EndedLines } from './endedLines'
import { ImageLayout } from './imageLayout'
import { LeadingBookmarks } from './leadingBookmarks'
import { PictureView } from './pictureView'
import { Prompts } from './prompts'
import { TypingLook } from './typingLook'

export { findBookmark, jumpToBookmark, listBookmarks } from './bookmarks'
export { CLIPBOARD_TYPE, sliceFromText } from './clipboard'
export { setDocMeta } from './docFields'
export * from './model/fields'
export { LAYOUT_OPTIONS_EVENT } from './pictureFrame'
export { drawnIn, setImageAttrs, turnedRoom } from './pictures'

/**
 * Tiptap sorts extensions by priority, so the order here decides only between equal ones.
 * LeadingBookmarks, with 1000, comes before those that have the default of 100, and EndedLines,
 * with 90, comes after them, wherever they stand in this list.
 */
export const insertExtensions: Extensions = [
  DocumentClipboard,
  EndedLines,
  LiveDocField,
  ImageLayout,
  PictureView,
  LeadingBookmarks,
  TypingLook,
  Prompts,
]
