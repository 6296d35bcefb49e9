// The changes pane: the slides that other devices changed since the marks were last cleared.

import { tr, trWith, whenOf } from '../../../i18n'
import { LongList, PaneHead } from '../../../ui'
import type { PaneProps } from '../../commands'
import { plainText, type SlideData } from '../../model'
import './review.css'

/**
 * Lists the slides that carry a change mark and reveals one when its row is pressed. The marks are
 * in `controller.state.changed` under the slides' ids, and `whenOf` words the value of each. The
 * pane keeps no state, so its rows follow from the marks and the slides at each render.
 */
const ROW_HEIGHT = 48 // px

/**
 * A title of blanks alone becomes an empty string, and the row then falls back to the slide's
 * number.
 */
const titleOf = ({ els }: SlideData) => plainText(els.find(({ ph }) => ph === 'title')?.text).trim()

export function ChangesPane({ controller, cmd, onClose }: PaneProps) {
  const { changed } = controller.state
  // Goes through the slides, not the marks: rows stand in deck order, and a mark whose slide is
  // gone gives none. Numbers count the whole deck, so if only the third slide changed, its row
  // says 3.
  const entries = controller.slides.flatMap((slide, i) =>
    slide.id in changed ? [{ slide, number: i + 1 }] : [],
  )
  return (
    <aside className="side-pane" aria-label={tr('التغييرات')}>
      <PaneHead title="التغييرات" icon="history" onClose={onClose} />
      <div className="pane-body">
        <p className="hint">
          {tr('التغييرات التي وصلت من أجهزة أخرى على هذا الحساب منذ آخر مرة علّمتها مقروءة.')}
        </p>
        {!entries.length && <p>{tr('لا توجد تغييرات جديدة.')}</p>}
        <LongList items={entries} rowHeight={ROW_HEIGHT}>
          {({ slide, number }) => (
            <button
              key={slide.id}
              type="button"
              className="pane-row review-row"
              onClick={() => controller.reveal(slide.id)}
            >
              <b>
                {number}. <bdi dir="auto">{titleOf(slide) || trWith('الشريحة {0}', number)}</bdi>
              </b>
              <small>{whenOf(changed[slide.id])}</small>
            </button>
          )}
        </LongList>
      </div>
      <div className="pane-buttons review-foot">
        <button type="button" className="btn" disabled={!entries.length} onClick={cmd.markAllRead}>
          {tr('وضع علامة على الكل كمقروء')}
        </button>
      </div>
    </aside>
  )
}
