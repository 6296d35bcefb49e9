// The help pane: articles to search, browse by topic and read.

import { useEffect, useMemo, useState } from 'react'
import { tr, trAs } from '../i18n'
import { SearchBox } from '../ui'
import type { HelpArticle } from './content'
import type { TargetStep } from './findTarget'
import { Pane } from './Pane'
import { Spotlight } from './Spotlight'
import { searchArticles } from './search'

/**
 * Shows either a list of articles or the one that is open. The query, the open article and the
 * spotlight step live in HelpPane, so going back from an article finds the same query and results.
 * Without a query the articles stand under their topics; with one they form a single list in the
 * order of the search. An article that names a control also gets a button that turns the spotlight
 * on and off.
 */
interface HelpPaneProps {
  articles: readonly HelpArticle[]
  topics: readonly string[]
  onClose: () => void
}

function Article({ title, body, keys }: HelpArticle) {
  return (
    <article>
      <h3>{tr(title)}</h3>
      {body.map(text => (
        <p key={text}>{tr(text)}</p>
      ))}
      {keys && (
        <dl className="help-keys">
          {keys.map(([action, chord]) => (
            <div key={action}>
              <dt>{tr(action)}</dt>
              <dd dir="ltr">{chord}</dd>
            </div>
          ))}
        </dl>
      )}
    </article>
  )
}

export function HelpPane({ articles, topics, onClose }: HelpPaneProps) {
  const [query, setQuery] = useState('')
  const [open, setOpen] = useState<HelpArticle | null>(null)
  const [step, setStep] = useState<TargetStep | null>(null)
  const found = useMemo(() => searchArticles(query, articles), [query, articles])
  // Serves as the key of the search box: a new number mounts the box afresh, so autoFocus applies
  // again even when the list was already shown. The query survives, since it is not kept in the
  // box.
  const [asked, setAsked] = useState(0)

  // The key of help leads back to the search, from an article and from the document.
  useEffect(() => {
    const onKey = ({ key }: KeyboardEvent) => {
      if (key !== 'F1') return
      setOpen(null)
      setAsked(times => times + 1)
    }
    // The capture phase lets this listener see F1 before handlers on the elements inside the
    // window, which could stop the event. The removal must pass true as well, or the listener
    // would stay.
    window.addEventListener('keydown', onKey, true)
    return () => window.removeEventListener('keydown', onKey, true)
  }, [])

  // Gives false for an empty list, so a topic without articles leaves no heading. Search results
  // come without a topic and get none either. The heading's English is taken from the first
  // article listed.
  const section = (listed: readonly HelpArticle[], topic = '') =>
    listed.length > 0 && (
      <section key={topic}>
        {topic && <h4>{trAs(topic, listed[0].topicEn)}</h4>}
        {listed.map(article => (
          <button key={article.id} type="button" className="pane-row" onClick={() => setOpen(article)}>
            {tr(article.title)}
          </button>
        ))}
      </section>
    )
  const about = (topic: string) => found.filter(article => article.topic === topic)
  // Undefined in the list and for articles that name no control; the button is then not drawn.
  const show = open?.show

  return (
    <>
      <Pane title="المساعدة" icon="help" onClose={onClose} onBack={open ? () => setOpen(null) : undefined}>
        {open ? (
          <Article {...open} />
        ) : (
          <>
            <SearchBox
              key={asked}
              label="البحث في المساعدة"
              placeholder="ابحث في المساعدة"
              value={query}
              onChange={setQuery}
              autoFocus
            />
            {!found.length && (
              <p className="hint">{tr('لم نجد مقالة بهذه الكلمات. جرّب كلمة أخرى، أو اتصل بالدعم.')}</p>
            )}
            {query.trim() ? section(found) : topics.map(topic => section(about(topic), topic))}
          </>
        )}
        {show && (
          <div className="pane-buttons">
            <button
              type="button"
              className="btn primary"
              onClick={() => setStep(step ? null : { tab: show.tab, target: show })}
            >
              {tr(step ? 'إخفاء' : 'أرني أين')}
            </button>
          </div>
        )}
      </Pane>
      <Spotlight step={step} />
    </>
  )
}
