// The panes that offer other words for those that were selected when they opened: the thesaurus and the translator.

import { useEffect, useMemo, useRef } from 'react'
import { Thesaurus, Translator } from '../../../proofing'
import type { EditorContext, PaneProps } from '../../actions'
import { useEditable } from '../../actions/useEditable'
import { type FollowedRange, followRange, type TextRange } from '../../positions'
import { overwrite, selectedRange, textIn, wordAtCursor } from '../../review/words'
import { asOneStep } from '../../undo/steps'
import { ReviewPane } from '../reviewPane/ReviewPane'

/** What writes a text in the range's place, and the next one in place of that. Nothing where none can be written. */
function useInsert({ editor, actions }: EditorContext, range: TextRange | null) {
  const target = useRef<FollowedRange>(null)
  useEffect(() => {
    target.current = range && followRange(editor, range)
    return () => target.current?.stop()
  }, [editor, range])
  const insert = (text: string) => {
    const old = target.current
    if (!old?.isIntact())
      return actions.toast('تغيّر النص المحدد، فلم يُدرج شيء. حدّده ثم افتح هذا الجزء من جديد.')
    const written = asOneStep(editor, () => overwrite(editor, old.now(), text))
    if (!written) return
    old.stop()
    target.current = followRange(editor, written)
  }
  return useEditable(editor) && range ? insert : undefined
}

export function ThesaurusPane({ onClose, ...context }: PaneProps) {
  const word = useMemo(() => wordAtCursor(context.editor), [context.editor])
  const insert = useInsert(context, word)
  return (
    <ReviewPane title="المرادفات" icon="thesaurus" onClose={onClose}>
      <Thesaurus key={word?.text} word={word?.text ?? ''} onInsert={insert} />
    </ReviewPane>
  )
}

export function TranslatePane({ onClose, ...context }: PaneProps) {
  const { editor } = context
  const source = useMemo(() => {
    const range = selectedRange(editor)
    return { ...range, text: textIn(editor.state.doc, range) }
  }, [editor])
  const insert = useInsert(context, source)
  return (
    <ReviewPane title="المترجم" icon="translate" onClose={onClose}>
      <Translator key={source.text} text={source.text} onInsert={insert} />
    </ReviewPane>
  )
}
