// The body of a thesaurus pane.

import { useEffect, useState } from 'react'
import { bridge, type ThesaurusResult } from '../../../bridge'
import { isolate, tr, trWith } from '../i18n'
import { SearchBox, stop } from '../ui'
import './proofing.css'

interface ThesaurusProps {
  /** The word to begin with. */
  word: string
  /** Absent where nothing can be written. */
  onInsert?: (synonym: string) => void
}

/**
 * Having no bridge, getting no entry and failing all end as null, so this promise does not reject
 * and the effect below can drop it with void.
 */
async function entryOf(word: string): Promise<ThesaurusResult | null> {
  try {
    return (await bridge?.thesaurus(word)) ?? null
  } catch (error) {
    console.error('[thesaurus]', error)
    return null
  }
}

export function Thesaurus({ word, onInsert }: ThesaurusProps) {
  const [query, setQuery] = useState(word)
  // The word last sent to the host. Typing changes query alone; a request starts when this one
  // changes.
  const [asked, setAsked] = useState(word.trim())
  // Undefined until the first answer, null when nothing was found. The "nothing found" line tests
  // for null exactly, so it does not flash during the first wait.
  const [answer, setAnswer] = useState<ThesaurusResult | null>()
  const [history, setHistory] = useState<readonly string[]>([])

  useEffect(() => {
    // Cleared when asked changes or the pane closes, so a slow answer for an earlier word cannot
    // replace a newer one.
    let isWanted = true
    if (asked) void entryOf(asked).then(entry => isWanted && setAnswer(entry))
    return () => {
      isWanted = false
    }
  }, [asked])

  // Leaves history alone, which lets the back button use it without adding the word it is leaving.
  const show = (next: string) => {
    setQuery(next)
    setAsked(next)
  }
  const lookUp = (text: string) => {
    const next = text.trim()
    if (!next || next === asked) return
    // An answer of null adds nothing: after a found word, then one without an entry, then a third,
    // going back leads to the found word.
    if (answer) setHistory([...history, answer.entry])
    show(next)
  }
  const last = history.at(-1)
  return (
    <div className="pane-body thesaurus">
      <form
        onSubmit={event => {
          event.preventDefault()
          lookUp(query)
        }}
      >
        <SearchBox label="كلمة للبحث عن مرادفاتها" value={query} onChange={setQuery} />
        <button type="submit" className="btn">
          {tr('بحث')}
        </button>
      </form>
      {last && (
        <button
          type="button"
          className="pane-row hint"
          translate="no"
          onClick={() => {
            // Both calls use the list and word of this render, so shortening the history first
            // does not change which word is shown.
            setHistory(history.slice(0, -1))
            show(last)
          }}
        >
          {trWith('رجوع إلى {0}', isolate(last))}
        </button>
      )}
      {answer === null && <p className="hint">{tr('لم نجد مرادفات لهذه الكلمة.')}</p>}
      {answer?.meanings.map(({ pos, synonyms }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a meaning has no name of its own
        <section key={index}>
          <h3>{tr(pos)}</h3>
          {[...new Set(synonyms)].map(synonym => (
            <div key={synonym} className="pane-line" translate="no">
              <button
                type="button"
                className="pane-row"
                title={tr('ابحث عن مرادفات هذه الكلمة')}
                onClick={() => lookUp(synonym)}
              >
                <bdi>{synonym}</bdi>
              </button>
              <button
                type="button"
                className="btn"
                aria-label={trWith('إدراج {0}', synonym)}
                disabled={!onInsert}
                onMouseDown={stop}
                onClick={() => onInsert?.(synonym)}
              >
                {tr('إدراج')}
              </button>
            </div>
          ))}
        </section>
      ))}
    </div>
  )
}
