// The shared panes of help, with the presentation editor's own content.

import { HelpPane, SupportPane, TrainingPane, WhatsNewPane } from '../../../help'
import { trWith } from '../../../i18n'
import type { Lists, PointProps } from '../../commands'
import { POINT_ARTICLES, POINT_TOPICS } from './articles'
import { APP } from './commands'
import { POINT_LESSONS } from './lessons'
import { POINT_WHATS_NEW } from './news'

/**
 * Arabic source strings, handed to SupportPane as they stand. The last one is the catch-all for
 * whatever fits none of the others.
 */
const SUPPORT_TOPICS = [
  'الحفظ والملفات',
  'المزامنة بين الأجهزة',
  'ملفات PowerPoint',
  'عرض الشرائح',
  'الطباعة وPDF',
  'غير ذلك',
]

/**
 * Wraps the shared pane because it needs the controller as well as onClose, unlike its three
 * neighbours in HELP_PANES.
 */
function Support({ controller, onClose }: PointProps & { onClose: () => void }) {
  const { host, slides, state, scale } = controller
  const { session } = host
  // Built anew on each render, so it follows the deck and the view. Slides are counted as pages,
  // and words is a fixed 0, as no words are counted here. With 12 slides, pages is 12 and the
  // summary puts 12 in place of {0}.
  const context = {
    app: APP,
    pages: slides.length,
    words: 0,
    view: state.view,
    zoom: scale,
    online: host.isOnline(),
    local: !!session.local,
    server: session.serverUrl,
    summary: trWith('العرض المفتوح: {0} شريحة', slides.length),
  }
  return <SupportPane session={session} context={context} topics={SUPPORT_TOPICS} onClose={onClose} />
}

/**
 * With satisfies, the entries are checked against Lists['panes'] and their props are typed from
 * it, while the object keeps its own exact type.
 */
export const HELP_PANES = {
  help: ({ onClose }) => <HelpPane articles={POINT_ARTICLES} topics={POINT_TOPICS} onClose={onClose} />,
  training: ({ onClose }) => (
    <TrainingPane lessons={POINT_LESSONS} storageKey="slidmere:lessons" onClose={onClose} />
  ),
  whatsNew: ({ onClose }) => <WhatsNewPane groups={POINT_WHATS_NEW} app={APP} onClose={onClose} />,
  support: Support,
} satisfies Lists['panes']
