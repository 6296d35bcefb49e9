// The Editor pane: the score of the writing, what proofing has found, and how the text reads.

import { useState } from 'react'
import { tr, trWith } from '../../../i18n'
import { CheckBox, LongList, stop } from '../../../ui'
import { type PaneProps, useFollow } from '../../actions'
import { countSentences, writingScore } from '../../review/statistics'
import { countWords } from '../../text/model/wordCount'
import { Figures, ReviewPane, WideButton } from '../reviewPane/ReviewPane'
import { showRange } from '../reviewPane/show'
import { useChecks } from './useChecks'
import './proofing.css'

/**
 * Gives the reading time at the bottom of the pane: 1100 words come to 5.5 minutes, shown as 6,
 * and a short text still shows 1.
 */
const WORDS_A_MINUTE = 200
/**
 * An estimate that LongList is given for the height of a refinement's row.
 */
const ROW_HEIGHT = 50 // px, roughly

export function EditorPane({ editor, actions, onClose }: PaneProps) {
  const { proofing } = editor.storage
  // Until a first check has been counted, the pane's body is marked busy, and the figures come
  // from whatever findings the storage already holds.
  const isChecked = useChecks(editor) > 0
  // Counted from the document itself, so these two figures do not wait for proofing.
  const { words, sentences } = useFollow(editor, ({ state }) => ({
    words: countWords(state.doc),
    sentences: countSentences(state.doc),
  }))
  // The setting lives in the editor's storage, which React does not watch. This copy is what
  // redraws the check box.
  const [showsGrammar, setShowsGrammar] = useState(proofing.grammar)
  // The names on the left take the lists by position, so both orders must stay the same.
  const [spelling, grammar, refinements] = ['spelling', 'grammar', 'refinement'].map(wanted =>
    proofing.issues.filter(({ kind }) => kind === wanted),
  )
  // Refinements are left out, as the spelling dialog passes over them too: a text with refinements
  // alone keeps the review button disabled. The score receives them as a separate number.
  const corrections = spelling.length + grammar.length
  return (
    <ReviewPane title="المحرر" icon="editor" onClose={onClose}>
      <div className="pane-body" aria-busy={!isChecked}>
        <p className="editor-score">
          <b dir="ltr">{`${writingScore(words, corrections, refinements.length)}%`}</b>
          {tr('درجة المحرر')}
        </p>
        <Figures
          rows={[
            ['تصحيحات إملائية', spelling.length],
            ['تصحيحات نحوية وترقيم', grammar.length],
            ['تحسينات', refinements.length],
          ]}
        />
        <WideButton
          primary
          label="مراجعة كل النتائج"
          disabled={!corrections}
          onClick={() => actions.openDialog('spelling')}
        />
        <div className="editor-refinements">
          <LongList items={refinements} rowHeight={ROW_HEIGHT}>
            {(issue, index) => (
              <button
                key={index}
                type="button"
                className="pane-row"
                onMouseDown={stop}
                onClick={() => showRange(editor, issue)}
              >
                {tr(issue.message)}
              </button>
            )}
          </LongList>
        </div>
        <h3>{tr('نظرة على المستند')}</h3>
        <Figures
          rows={[
            ['الكلمات', words],
            ['متوسط كلمات الجملة', Math.round(words / sentences)],
            ['وقت القراءة التقريبي', trWith('{0} دقيقة', Math.max(1, Math.round(words / WORDS_A_MINUTE)))],
          ]}
        />
        <CheckBox
          label="إظهار أخطاء النحو والترقيم في النص"
          value={showsGrammar}
          onChange={shown => {
            setShowsGrammar(shown)
            // The storage keeps the choice after the pane is closed. It has to be written before
            // refresh, which would otherwise run with the old setting.
            proofing.grammar = shown
            proofing.refresh()
          }}
        />
        <p className="hint">
          {tr(
            'يعمل التدقيق بلا إنترنت: قاموس إملائي وقواعد ثابتة، وليس نموذجًا لغويًا مثل خدمة Microsoft السحابية.',
          )}
        </p>
      </div>
    </ReviewPane>
  )
}
