// The four apps at the head of every start screen's side bar.

import { APP_KINDS } from '../../../../common/apps'
import { tr } from '../../i18n'
import { APP_NAMES, APP_PURPOSES, currentApp, openApp } from '../../lib/apps'
import { Logo } from '../../ui'

/**
 * Draws one button for each app kind, with its name as it stands and its purpose translated. The
 * current app's button is marked and does nothing when clicked; the others open their app. For
 * those, `aria-current` becomes undefined rather than false, which leaves the attribute out.
 */
export function AppSwitcher() {
  return (
    <div className="start-apps" role="group" aria-label={tr('تطبيقات Tessaline')} translate="no">
      {APP_KINDS.map(kind => (
        <button
          key={kind}
          type="button"
          className="nav-item"
          title={`${APP_NAMES[kind]}: ${tr(APP_PURPOSES[kind])}`}
          aria-current={kind === currentApp || undefined}
          onClick={() => kind !== currentApp && openApp(kind)}
        >
          <Logo app={kind} size={22} />
          <span className="two-lines">
            <b>{APP_NAMES[kind]}</b>
            <small>{tr(APP_PURPOSES[kind])}</small>
          </span>
        </button>
      ))}
    </div>
  )
}
