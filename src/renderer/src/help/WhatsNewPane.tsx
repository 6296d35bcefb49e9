// The pane of an app's version and news.

import { bridge } from '../../../bridge'
import { tr } from '../i18n'
import type { WhatsNewGroup } from './content'
import { Pane } from './Pane'

/**
 * Shows the app's name and version above its news, in the order the caller gives. Titles serve as
 * keys, and so do the items within a group, so neither may repeat there. Without a bridge the
 * version is left blank.
 */
interface WhatsNewPaneProps {
  /** Newest first. */
  groups: readonly WhatsNewGroup[]
  app: string
  onClose: () => void
}

export function WhatsNewPane({ groups, app, onClose }: WhatsNewPaneProps) {
  return (
    <Pane title="ما الجديد" icon="gift" onClose={onClose}>
      <p className="hint">{`${app} ${tr('الإصدار')} ${bridge?.version ?? ''}`}</p>
      {groups.map(({ title, items }) => (
        <section key={title}>
          <h4>{tr(title)}</h4>
          <ul className="help-news">
            {items.map(item => (
              <li key={item}>{tr(item)}</li>
            ))}
          </ul>
        </section>
      ))}
    </Pane>
  )
}
