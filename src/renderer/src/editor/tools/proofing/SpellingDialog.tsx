// The Spelling and Grammar dialog: the findings one by one, from the beginning of the text.

import type { Editor } from '@tiptap/core'
import { useEffect, useReducer, useState } from 'react'
import { bridge } from '../../../../../bridge'
import { tr } from '../../../i18n'
import { useSuggestions } from '../../../proofing'
import { arrowKeys, Frame } from '../../../ui'
import { type PaneProps, useFollow } from '../../actions'
import { edit } from '../../actions/edit'
import { replaceIssue, selectIssue } from '../../review/proofing'
import { showReading } from '../../review/proofingReading'
import { findIssues, ignoreKey, type ProofIssue } from '../../review/proofingRules'
import { textIn } from '../../review/words'
import { useChecks } from './useChecks'

const KIND_LABEL = { spelling: 'تدقيق إملائي', grammar: 'تدقيق نحوي', refinement: 'تحسين' }
const CONTEXT = 110 // characters on each side of a finding

/**
 * Position and text together tell two occurrences of a word apart: passing over the one at 12
 * leaves the one at 40 to be shown.
 */
const keyOf = ({ from, text }: ProofIssue) => `${from}:${text}`
/**
 * Searched in the present document on each call, so the positions fit the text even right after a
 * replacement.
 */
const issuesOf = ({ state, storage: { proofing } }: Editor) =>
  findIssues(state.doc, proofing.bad, proofing.ignored)
const listKeys = arrowKeys('[role="option"]')

/** Undefined while they are being looked for. */
function useReplacements(issue: ProofIssue | undefined): readonly string[] | undefined {
  // Hooks must run on each render, so a finding that is not about spelling asks for suggestions
  // with an empty word and its result is ignored.
  const word = issue?.kind === 'spelling' ? issue.text : ''
  const suggestions = useSuggestions(word)
  if (word) return suggestions
  // Compared with undefined and not tested for truth, because an empty replacement is a real one:
  // it deletes the text.
  return issue?.replace === undefined ? [] : [issue.replace]
}

/** The dialog holds the focus, so the browser shows no selection: the finding is highlighted as well. */
function useShown(editor: Editor, { from = 0, to = 0 }: Partial<ProofIssue> = {}): void {
  // Depends on the two positions and not on the finding, which is a new object after each search
  // and would run the effect on every redraw.
  useEffect(() => {
    // Both default to 0 when there is no finding left, so nothing is selected.
    if (from === to) return
    selectIssue(editor, { from, to })
    showReading(editor, { from, to })
    editor.view.dom.querySelector('.read-aloud-word')?.scrollIntoView({ block: 'end', inline: 'nearest' })
    // Takes the highlight away when the next finding comes up and when the dialog closes.
    return () => showReading(editor, null)
  }, [editor, from, to])
}

/**
 * Keeps no index of where it stands. The finding shown is the first one neither passed over nor a
 * mere refinement; each button changes the text, the storage or `passed`, and the next render
 * finds what is now first. When none is left, the closing message appears.
 */
export function SpellingDialog({ editor, actions, onClose }: PaneProps) {
  const { proofing } = editor.storage
  const isChecked = useChecks(editor) > 0
  const doc = useFollow(editor, ({ state }) => state.doc)
  // Held by the dialog alone, so "ignore once" lasts until it closes, while "ignore all" goes into
  // the proofing storage.
  const [passed, setPassed] = useState<readonly string[]>([])
  const [picked, setPicked] = useState({ key: '', word: '' })
  // Changes to the proofing storage do not make React render, so the buttons ask for it
  // themselves.
  const [, redraw] = useReducer(count => count + 1, 0)
  const issue = issuesOf(editor).find(one => one.kind !== 'refinement' && !passed.includes(keyOf(one)))
  const suggestions = useReplacements(issue)
  useShown(editor, issue)

  const frame = { label: tr('التدقيق الإملائي والنحوي'), className: 'spelling-dialog', onClose }
  if (!issue)
    return (
      <Frame key="end" {...frame}>
        <h2>{tr(isChecked ? 'اكتمل التدقيق' : 'جارٍ التدقيق…')}</h2>
        {isChecked && <p>{tr('لم يبق شيء يحتاج إلى مراجعة.')}</p>}
        <div className="modal-actions">
          <button type="button" className="btn primary" autoFocus onClick={onClose}>
            {tr(isChecked ? 'موافق' : 'إغلاق')}
          </button>
        </div>
      </Frame>
    )

  const key = keyOf(issue)
  // The pick is stored with its finding's key, so it cannot carry over to the next one, which
  // starts from its first suggestion. Undefined while suggestions are still being looked for.
  const choice = picked.key === key ? picked.word : suggestions?.[0]
  const isSpelling = issue.kind === 'spelling'
  // Not while they are being looked for: a button that is disabled for a moment loses the focus.
  const cannotChange = (suggestions && choice === undefined) || !editor.isEditable
  const change = (issues: ProofIssue[]) =>
    choice !== undefined &&
    edit(editor, () => {
      // From the last to the first, so that a replacement of another length does not shift those
      // still to come. With findings at 5 and 20, two extra letters at 5 would move the second to
      // 22. Reversing in place is harmless, as both callers pass a new array.
      for (const one of issues.reverse()) replaceIssue(editor, one, choice)
    })
  const addWord = async () => {
    try {
      // The word leaves the list of bad ones only once it has been added. If adding fails, it
      // remains a finding and a message is shown.
      await bridge?.spell.add(issue.text)
      proofing.bad.delete(issue.text)
    } catch (error) {
      console.error('[spelling]', error)
      actions.toast('تعذّرت إضافة الكلمة إلى القاموس')
    }
  }
  // Each button waits for its action before refreshing, since adding a word is asynchronous and
  // the check would otherwise still find it bad. The primary style goes by the Arabic label,
  // before translation.
  const button = (label: string, run: () => unknown, disabled = false) => (
    <button
      type="button"
      className={label === 'تغيير' ? 'btn primary' : 'btn'}
      disabled={disabled}
      onClick={async () => {
        await run()
        proofing.refresh()
        redraw()
      }}
    >
      {tr(label)}
    </button>
  )
  // Keeps the context inside the finding's own block. In a block starting at 101, a finding at 120
  // shows text from 101, not from 120 − 110 = 10.
  const $from = doc.resolve(issue.from)
  return (
    <Frame {...frame}>
      <h2>{tr(KIND_LABEL[issue.kind])}</h2>
      <p className="hint">{tr(issue.message)}</p>
      <p className="spelling-context" dir="auto">
        {textIn(doc, { from: Math.max($from.start(), issue.from - CONTEXT), to: issue.from })}
        <mark>{issue.text}</mark>
        {textIn(doc, { from: issue.to, to: Math.min($from.end(), issue.to + CONTEXT) })}
      </p>
      <div className="spelling-suggestions" role="listbox" aria-label={tr('الاقتراحات')} onKeyDown={listKeys}>
        {suggestions?.map(word => (
          <button
            key={word}
            type="button"
            role="option"
            className="pane-row"
            aria-selected={word === choice}
            aria-current={word === choice}
            onFocus={() => setPicked({ key, word })}
          >
            <bdi dir="auto">{word.trim() ? word : tr('(مسافة)')}</bdi>
          </button>
        ))}
      </div>
      <div className="modal-actions">
        {button('تغيير', () => change([issue]), cannotChange)}
        {isSpelling &&
          button(
            'تغيير الكل',
            () => change(issuesOf(editor).filter(one => one.kind === 'spelling' && one.text === issue.text)),
            cannotChange,
          )}
        {button('تجاهل مرة', () => setPassed([...passed, key]))}
        {button('تجاهل الكل', () => proofing.ignored.add(ignoreKey(issue)))}
        {isSpelling && button('إضافة إلى القاموس', addWord)}
        {button('إغلاق', onClose)}
      </div>
    </Frame>
  )
}
