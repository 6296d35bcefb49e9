// The card beside the document's name: where it is kept, and what can be done about that.

import { bridge } from '../../../../bridge'
import { tr } from '../../i18n'
import { Icon, type IconName, Popover } from '../../ui'

export interface FileFlyoutProps {
  title: string
  location: string
  path?: string | null // of its file on this computer
  onVersions?: () => void
  onSaveAs: () => void
}

export function FileFlyout({ title, location, path, onVersions, onSaveAs }: FileFlyoutProps) {
  const entries: [label: string, icon: IconName, act: (() => void) | null | undefined][] = [
    ['سجل النسخ', 'history', onVersions],
    ['حفظ باسم', 'save-as', onSaveAs],
    ['فتح موقع الملف', 'folder', path ? () => void bridge?.files.show(path) : null],
  ]
  return (
    <Popover compact icon={<Icon name="chevron-down" size={14} />} label="معلومات الملف">
      {close => (
        <div className="file-card">
          <b dir="auto">{title}</b>
          <p>
            <small>{tr('الموقع')}</small>
            <span dir="auto" translate="no">
              {location}
            </span>
          </p>
          {entries.map(
            ([label, icon, act]) =>
              act && (
                <button
                  key={label}
                  type="button"
                  className="menu-item"
                  onClick={() => {
                    close()
                    act()
                  }}
                >
                  <Icon name={icon} size={18} />
                  {tr(label)}
                </button>
              ),
          )}
        </div>
      )}
    </Popover>
  )
}
