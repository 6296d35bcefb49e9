// Things put into the text: fields, bookmarks, cross-references, text boxes, attachments and pictures.
import type { Extensions } from '@tiptap/core'
import { DocumentClipboard } from './clipboard'
import { LiveCrossRef } from './crossRefs'
import { LiveDocField } from './docFields'
import { ImageLayout } from './imageLayout'
import { PictureView } from './pictureView'

export { type BookmarkEntry, jumpToBookmark, listBookmarks } from './bookmarks'
export { CLIPBOARD_TYPE, sliceFromText, sliceToText } from './clipboard'
export { referenceText, withFieldValues } from './crossRefs'
export { type DocFieldMeta, fieldText, metaOf, setDocMeta } from './docFields'
export { afterTransactions, liveView } from './liveView'
export * from './model/fields'
export { type PageOracle, pageAt, pagesOf } from './pages'
export { LAYOUT_OPTIONS_EVENT } from './pictureFrame'
export { drawingOf, pictureTransform, setImageAttrs } from './pictures'

export const insertExtensions: Extensions = [
  DocumentClipboard,
  LiveDocField,
  LiveCrossRef,
  ImageLayout,
  PictureView,
]
