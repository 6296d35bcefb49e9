// Things put into the text: fields, bookmarks, text boxes, attachments and pictures.
import type { Extensions } from '@tiptap/core'
import { DocumentClipboard } from './clipboard'
import { LiveDocField } from './docFields'
import { ImageLayout } from './imageLayout'
import { PictureView } from './pictureView'

export { type BookmarkEntry, jumpToBookmark, listBookmarks } from './bookmarks'
export { CLIPBOARD_TYPE, sliceFromText, sliceToText } from './clipboard'
export { type DocFieldMeta, fieldText, metaOf, setDocMeta } from './docFields'
export { afterTransactions, liveView } from './liveView'
export * from './model/fields'
export { LAYOUT_OPTIONS_EVENT } from './pictureFrame'
export { drawingOf, pictureTransform, setImageAttrs } from './pictures'

export const insertExtensions: Extensions = [DocumentClipboard, LiveDocField, ImageLayout, PictureView]
