// The Help tab, and the shared panes of help with the word processor's own content.

import { FeedbackDialog, HelpPane, SupportPane, TrainingPane, WhatsNewPane } from '../../../help'
import { Btn, Group, Icon, type IconName } from '../../../ui'
import type { Command, EditorContext, PaneName, PaneProps, RibbonTab, SidePane } from '../../actions'
import { ARTICLES, LESSONS, SUPPORT_TOPICS, TOPICS, WHATS_NEW } from '../../help'
import { countWords } from '../../text/model/wordCount'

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
  return <SupportPane session={session} context={context} topics={SUPPORT_TOPICS} onClose={onClose} />
}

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
  const opens = (pane: PaneName, icon: IconName) => ({
    icon: <Icon name={icon} />,
    active: actions.panel === pane,
    onClick: () => actions.showPanel(pane),
  })
  return (
    <Group title="مساعدة">
      <Btn large label="مساعدة" shortcut="F1" {...opens('help', 'help')} />
      <Btn large label="الاتصال بالدعم" {...opens('support', 'support')} />
      <Btn
        large
        label="ملاحظات"
        icon={<Icon name="comment" />}
        onClick={() => actions.openDialog('feedback')}
      />
      <Btn large label="إظهار التدريب" {...opens('training', 'lesson')} />
      <div className="rb-col">
        <Btn showLabel label="ما الجديد" {...opens('whatsNew', 'gift')} />
      </div>
    </Group>
  )
}

export const helpTab: RibbonTab = { label: 'مساعدة', Panel: HelpPanel, whileViewing: true }
