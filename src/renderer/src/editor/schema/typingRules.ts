// What typing makes from signs: marks, such as *this*, and lists from "1. ". Marks never take a character from what is pasted
// or calculated.
import { type AnyExtension, type ExtendedRegExpMatchArray, InputRule, type Mark } from '@tiptap/core'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import { latinDigits } from '../../../../common/digits'

type Exception = (match: ExtendedRegExpMatchArray, state: EditorState, from: number) => boolean

/** As in `2 * 3 * 4`. */
const hasBlankInside: Exception = match => /^\s|\s$/.test(match.at(-1) ?? '')

/** Below a line whose number or sign was typed as text, as in many received files, the next one stays like it. */
const goesOnByHand =
  (begun: RegExp): Exception =>
  (_match, { doc }, from) => {
    const $from = doc.resolve(from)
    const holder = $from.depth - 1
    const above = holder < 0 ? null : $from.node(holder).maybeChild($from.index(holder) - 1)
    return above?.isTextblock === true && begun.test(above.textContent)
  }

const EXCEPTIONS: Record<string, Exception> = {
  orderedList: goesOnByHand(/^\s*[\d٠-٩]+\.\s/),
  bulletList: goesOnByHand(/^\s*[-+*]\s/),
}

/** An indent of its own would part the words of a new item from its sign. */
function standAtMark(tr: Transaction): void {
  const { $from } = tr.selection
  if ($from.parent.attrs.indent) tr.setNodeAttribute($from.before(), 'indent', null)
}

const ARABIC_NUMBER = /^([\d٠-٩]+)\.\s$/

/** A new list counts in the digits that it was begun with; one that goes on keeps its own. */
function countAsTyped(tr: Transaction, number: string): void {
  const { $from } = tr.selection
  const list = $from.node(-2)
  const isNew = list?.type.name === 'orderedList' && list.childCount === 1 && !list.attrs.listStyle
  if (isNew && number !== latinDigits(number)) tr.setNodeAttribute($from.before(-2), 'listStyle', 'arabic')
}

/** The same extension with rules that leave these exceptions as they were typed; a mark has none for pasting. */
export function withCarefulRules(extension: AnyExtension): AnyExtension {
  const isMark = extension.type === 'mark'
  const isNumbered = extension.name === 'orderedList'
  const isException = isMark ? hasBlankInside : EXCEPTIONS[extension.name]
  if (!isException) return extension
  return (extension as Mark).extend({
    ...(isMark && { addPasteRules: () => [] }),
    addInputRules() {
      return (this.parent?.() ?? []).map(
        ({ find, handler, undoable }) =>
          new InputRule({
            find: isNumbered ? ARABIC_NUMBER : find,
            undoable,
            handler: props => {
              const { match, state, range } = props
              if (isException(match, state, range.from)) return null
              const [, typed = ''] = match
              if (isNumbered) match[1] = latinDigits(typed)
              const made = handler(props)
              if (!isMark && made !== null) standAtMark(state.tr)
              if (isNumbered && made !== null) countAsTyped(state.tr, typed)
              return made
            },
          }),
      )
    },
  })
}
