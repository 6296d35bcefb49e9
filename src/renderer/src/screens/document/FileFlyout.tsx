// The card beside the document's name: where it is kept, and what can be done about that.

import { bridge } from '../../../../bridge'
import { tr } from '../../i18n'
import type { LinkedFile } from '../../lib/fileLinks'
import { Icon, type IconName, Popover } from '../../ui'
import { FILE_STATES } from '../../ui/documentFile'

export interface FileFlyoutProps {
  title: string
  /** Where a document lives that has no file. */
  location: string
  /**
   * Null for a document without a file: the card then shows `location`, and has neither the line
   * about the file's state nor the entry that shows its folder.
   */
  linked: LinkedFile | null
  onVersions?: () => void
  onSaveAs: () => void
}

export function FileFlyout({ title, location, linked, onVersions, onSaveAs }: FileFlyoutProps) {
  // An entry whose act is null or undefined is not drawn, so a missing onVersions or a null
  // `linked` takes its button away instead of leaving one that does nothing. The labels serve as
  // React keys below and have to differ from each other.
  const entries: [label: string, icon: IconName, act: (() => void) | null | undefined][] = [
    ['سجل النسخ', 'history', onVersions],
    ['حفظ باسم', 'save-as', onSaveAs],
    ['فتح موقع الملف', 'folder', linked && (() => void bridge?.files.show(linked.path))],
  ]
  return (
    <Popover compact icon={<Icon name="chevron-down" size={14} />} label="معلومات الملف">
      {close => (
        <div className="file-card">
          <b dir="auto">{title}</b>
          <p>
            <small>{tr('الموقع')}</small>
            <span dir="auto" translate="no">
              {linked?.path ?? location}
            </span>
          </p>
          {linked && <p className="hint">{tr(FILE_STATES[linked.behind ? 'behind' : 'same'])}</p>}
          {entries.map(
            ([label, icon, act]) =>
              act && (
                <button
                  key={label}
                  type="button"
                  className="menu-item"
                  onClick={() => {
                    // The card is closed before the act runs, so whatever the act brings up does
                    // not start under an open popover.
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
