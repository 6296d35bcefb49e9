// The open document as the writers of files take it: with what its fields and references show now.

import type { Editor } from '@tiptap/core'
import type * as Y from 'yjs'
import { carriedIn } from '../../office'
import type { Figures, SaveInput } from '../formats/records'
import { effectiveLayout, pageBox, readLayout } from '../pageLayout'
import { collectHeadings, HOME_SIDE } from '../paragraph'
import { pagesOf } from '../positions/pages'
import { readSources, withFieldValues, withReferenceValues } from '../references'
import { sanitizeComments } from '../review/comments'
import { countDocument } from '../review/statistics'
import { countWords } from '../text/model/wordCount'
import { seenDocument } from './seenDocument'

export function saveInput(editor: Editor, ydoc: Y.Doc, title: string): SaveInput {
  // The page's marks come first: `seenDocument` matches JSON to nodes by index, which holds only
  // while the JSON has the shape of the live document. Field values go in next, and reference
  // values are laid over that result.
  const doc = withFieldValues(editor, seenDocument(editor))
  // Goes out as it was read, with the sources added; `textHeight` alone is worked out from the
  // effective layout.
  const layout = readLayout(ydoc)
  return {
    doc: withReferenceValues(editor, doc),
    layout: { ...layout, importedSources: [...readSources(ydoc)] },
    title,
    toc: collectHeadings(editor),
    home: HOME_SIDE,
    comments: sanitizeComments([...ydoc.getMap('comments').values()]),
    carried: carriedIn(ydoc),
    figures: figuresOf(editor),
    documentPages: documentPages(editor),
    textHeight: pageBox(effectiveLayout(layout)).contentH,
  }
}

/**
 * One count for each page that bears the number 1, in page order. Pages numbered 1, 2, 1 whose
 * counts are 2, 2 and 1 give [2, 1].
 */
function documentPages(editor: Editor): number[] {
  // Without page data there is one page with no numbering, so the result is an empty list.
  const { pages = 1, numbered } = pagesOf(editor) ?? {}
  const numbers = Array.from({ length: pages }, (_, i) => numbered?.(i + 1))
  // The empty array is flattened away, which drops the page instead of leaving a hole in the list.
  return numbers.flatMap(page => (page?.number === 1 ? page.count : []))
}

/** Words as the field shows them. */
function figuresOf(editor: Editor): Figures {
  const { doc } = editor.state
  // One range over the whole document, whatever is selected. The word count is not taken from here
  // but from `countWords`.
  const { noSpaces, withSpaces, paragraphs } = countDocument(doc, [{ from: 0, to: doc.content.size }], true)
  return {
    pages: pagesOf(editor)?.pages ?? 1,
    words: countWords(doc),
    letters: noSpaces,
    lettersAndBlanks: withSpaces,
    paragraphs,
  }
}
