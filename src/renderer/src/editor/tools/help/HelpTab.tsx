// The Help tab, and the shared panes of help with the word processor's own content.

import { FeedbackDialog, HelpGroup, HelpPane, SupportPane, TrainingPane, WhatsNewPane } from '../../../help'
import type { Command, EditorContext, PaneName, PaneProps, RibbonTab, SidePane } from '../../actions'
import { ARTICLES, LESSONS, TOPIC_CHOICES, TOPICS, WHATS_NEW } from '../../help'
import { countWords } from '../../text/model/wordCount'

/**
 * Connects the shared help panes to this editor's articles, lessons, topics and news. SHOW_HELP
 * opens the help pane through actions, and the ribbon panel shows panes by name or opens the
 * feedback dialog. HELP_PANES maps those names to the components that draw them. Of the panes,
 * only Support reads the state of the open document.
 */
const APP = 'Quorvel'

export const SHOW_HELP: Command = {
  id: 'help',
  label: 'مساعدة',
  icon: 'help',
  keys: ['F1'],
  everywhere: true,
  run: ({ actions }) => actions.openPanel('help'),
}

function Support({ editor, actions, onClose }: PaneProps) {
  const { session, view, zoom, online } = actions
  // Gathered anew at each render. The words are counted over the whole document here, while the
  // page count is read from what pagination has stored.
  const context = {
    app: APP,
    pages: editor.storage.pagination.pages,
    words: countWords(editor.state.doc),
    view: view.mode,
    zoom,
    online,
    local: !!session.local,
    server: session.serverUrl,
  }
  return <SupportPane session={session} context={context} topics={TOPIC_CHOICES} onClose={onClose} />
}

/**
 * `satisfies` checks keys and props against the pane types, yet keeps the exact set of keys in the
 * type of the constant.
 */
export const HELP_PANES = {
  help: ({ onClose }) => <HelpPane articles={ARTICLES} topics={TOPICS} onClose={onClose} />,
  training: ({ onClose }) => (
    <TrainingPane lessons={LESSONS} storageKey="quorvel:lessons" onClose={onClose} />
  ),
  whatsNew: ({ onClose }) => <WhatsNewPane groups={WHATS_NEW} app={APP} onClose={onClose} />,
  support: Support,
} satisfies Partial<Record<PaneName, SidePane>>

export function Feedback({ actions, onClose }: PaneProps) {
  const onSent = () => {
    onClose()
    actions.toast('شكرًا، وصلت ملاحظتك')
  }
  return <FeedbackDialog session={actions.session} app={APP} onClose={onClose} onSent={onSent} />
}

function HelpPanel({ actions }: EditorContext) {
  return (
    <HelpGroup
      open={actions.panel}
      onShow={pane => actions.showPanel(pane)}
      onFeedback={() => actions.openDialog('feedback')}
    />
  )
}

export const helpTab: RibbonTab = { label: 'مساعدة', Panel: HelpPanel, whileViewing: true }
