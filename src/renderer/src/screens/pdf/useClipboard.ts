// The clipboard: selected text goes out with its tables, pictures come in.

import { type RefObject, useState } from 'react'
import { clipOf, writeClip } from '../../lib/clipboard'
import { clipOfText, type PdfEdit, selectedText, type TextEdit } from '../../pdf'
import { picturesIn } from '../../pictures'
import { holdsWords, type ShowToast } from '../../ui'
import type { ShownPdf } from './useShownPdf'
import { useWindowEvent } from './useWindowEvent'

/**
 * Serves copy and paste for the whole window. A paste hands its first picture to `addPicture`. A
 * copy asks `selectedText`, which answers null, the finished text, or a promise of it: the
 * finished text goes out through the event itself, the promised one through the clipboard API once
 * it settles, and `isCopying` is true in between.
 */
interface ClipboardOptions {
  workspace: RefObject<HTMLElement | null>
  reading: ShownPdf | null // null where no text can be selected
  editsOf: (index: number) => readonly PdfEdit[]
  values: readonly TextEdit[]
  canChange: boolean
  addPicture: (from: () => Promise<string | null | undefined>) => Promise<void>
  toast: ShowToast
}

const UNREAD = 'تم نسخ النص، لكن الملف لا يذكر حروف بعض أسطره، فقد تنقص أو يختل ترتيبها.'

/** Answers whether text is being copied: that of many pages takes a while. */
export function useClipboard(options: ClipboardOptions): boolean {
  const { workspace, reading, editsOf, values, canChange, addPicture, toast } = options
  const [isCopying, setCopying] = useState(false)

  /** A copied picture is placed by the next click, like one from a file. */
  useWindowEvent('paste', ({ target, clipboardData }) => {
    // A field that takes words keeps its own paste, and an open modal dialog lets no picture
    // through to the pages behind it.
    if (holdsWords(target) || !clipboardData || !canChange || document.querySelector('[aria-modal="true"]'))
      return
    // Taken out before anything is awaited, since `clipboardData` can be read only while the event
    // is being handled.
    const clip = clipOf(clipboardData)
    void addPicture(async () => (await picturesIn(clip))[0]?.src)
  })

  useWindowEvent('copy', event => {
    const selected =
      holdsWords(event.target) || !reading
        ? null
        : selectedText(workspace.current!, { ...reading, editsOf, values })
    // Without `preventDefault` the browser goes on with its own copy.
    if (selected === null) return
    event.preventDefault()
    if ('text' in selected) {
      const { text, html } = clipOfText(selected.text)
      event.clipboardData?.setData('text/plain', text)
      if (html) event.clipboardData?.setData('text/html', html)
      if (selected.hasUnread) toast(UNREAD)
      return
    }
    // By the time this text is there the event is over and its `clipboardData` can no longer be
    // filled.
    setCopying(true)
    const copyAll = async () => {
      const { hasUnread, ...marked } = await selected
      const { text, html } = clipOfText(marked.text)
      await (html ? writeClip({ text, html }) : navigator.clipboard.writeText(text))
      return hasUnread
    }
    copyAll()
      .then(
        hasUnread => toast(hasUnread ? UNREAD : 'تم نسخ النص'),
        error => {
          console.error('[pdf]', error)
          toast('تعذّر النسخ')
        },
      )
      .finally(() => setCopying(false))
  })
  return isCopying
}
