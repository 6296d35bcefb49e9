// The style rules that depend on what the document holds: hidden authors, comments that are not highlighted, and former looks.

import { type EditorContext, useFollow } from '../../actions'
import { collectRevisions } from '../../review'
import { commentPlaces } from '../../review/threads'
import { useThreads } from '../comments/useThreads'
import { formerLookRule } from './formerLooks'

/**
 * Writes one style element whose rules follow the document and the review options, so the marks
 * themselves stay untouched. MarkupRules gathers the hidden authors, the comments to leave plain
 * and, in the 'original' display, the former looks, and turns each into a rule. Values that end up
 * inside attribute selectors pass through quoted, because a quote mark in a name would otherwise
 * break the selector.
 */
const quoted = (text: string) => `"${CSS.escape(text)}"`

/**
 * Makes one author's changes look accepted: insertions read as plain text and deletions vanish.
 * The page selector leaves out the 'original' display.
 */
function hiddenAuthorRules(author: string): string {
  // An empty author also stands for marks that carry no data-author at all.
  const inline = author ? `[data-author=${quoted(author)}]` : ':is([data-author=""], :not([data-author]))'
  // This is a substring match on JSON text. For Ann it looks for "author":"Ann" with the closing
  // quote, so Anna is not hit.
  const block = `[data-track-block*=${quoted(`"author":${JSON.stringify(author)}`)}]`
  // A deleted block stays visible while the caret mark is on it. One that is an only child is not
  // hidden itself, but within a list item the whole item is.
  const whole = `[data-whole="del"][data-whole-author=${quoted(author)}]:not([data-caret="here"])`
  const page = '.workspace .doc-content.ProseMirror:not(.rev-display-original)'
  return `${page} .rev-ins${inline} { color: inherit; font: inherit; text-decoration: none }
    ${page} .rev-format${inline} { border: none }
    ${page} :is(.rev-del, .rev-para)${inline} { display: none }
    ${page} ${whole}:not(:only-child), ${page} li:has(> ${whole}:only-child) { display: none }
    ${page} :is(tr, hr, div)${block} { outline: none; background: none }
    ${page} :is(tr, hr, div)[data-track="del"]${block} { display: none }`
}

export function MarkupRules({ editor, actions }: EditorContext) {
  const threads = useThreads(actions.ydoc)
  const isListed = actions.commentsView === 'list'
  // The marks of a comment may outlast its thread: another device deleted it, or words of it came from elsewhere.
  const isPlain = (id: string) => !threads.has(id) || (isListed && threads.get(id)?.resolved)
  const plain = useFollow(editor, ({ state }) => [...commentPlaces(state.doc).keys()].filter(isPlain), [
    threads,
    isListed,
  ])
  const isOriginal = actions.review.display === 'original'
  // Other displays yield an empty list and so no rules; revisions without a former look add
  // nothing.
  const looksBefore = ({ state }: typeof editor) =>
    isOriginal ? collectRevisions(state.doc).flatMap(({ before }) => before ?? []) : []
  const former = useFollow(editor, editor => [...new Set(looksBefore(editor))], [isOriginal])
  const rules = [
    ...former.map(formerLookRule),
    ...actions.review.hiddenAuthors.map(hiddenAuthorRules),
    ...plain.map(
      id => `.workspace .doc-content .comment-mark[data-comment-id=${quoted(id)}] { background: none }`,
    ),
  ]
  return <style>{rules.join('\n')}</style>
}
