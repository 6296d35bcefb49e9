// Program updates on the account page: what the host reports, and the menu of options.

import { useEffect, useRef, useState } from 'react'
import { bridge, type UpdateInfo } from '../../../../bridge'
import { tr, trWith } from '../../i18n'
import { arrowKeys, Icon, usePopoverLayer } from '../../ui'

const report = (error: unknown) => console.error('[update]', error)

/**
 * Null until the host has told something, and for good where there is no bridge.
 */
export function useUpdateInfo(): UpdateInfo | null {
  const [info, setInfo] = useState<UpdateInfo | null>(null)
  useEffect(() => {
    const update = bridge?.update
    if (!update) return
    const stop = update.onInfo(setInfo)
    // Subscribed before asking, so no change falls between the two. If an event arrives before
    // this answer, the event stays, since the answer may be older.
    update.info().then(known => setInfo(latest => latest ?? known), report)
    return stop
  }, [])
  return info
}

const MESSAGES: Partial<Record<UpdateInfo['status'], string>> = {
  checking: 'جارٍ البحث عن تحديثات...',
  error: 'تعذّر البحث عن تحديثات. تأكد من اتصالك بالإنترنت وحاول مجددًا.',
  latest: 'لديك آخر نسخة من البرنامج.',
}

/**
 * The order of the checks decides. A version on its way or ready is told even with automatic
 * updates switched off, as are a running search and its result; after those, being switched off
 * goes before the status 'off'.
 */
export function updateMessage(info: UpdateInfo | null): string {
  if (!info) return ''
  const { status, version, percent, enabled } = info
  if (status === 'ready') return trWith('النسخة {0} جاهزة، وتُثبَّت عند إغلاق البرنامج.', version ?? '')
  if (status === 'downloading')
    return trWith('جارٍ تنزيل النسخة {0}: {1}%', version ?? '', Math.round(percent))
  const message = MESSAGES[status]
  if (message) return tr(message)
  if (!enabled) return tr('التحديث التلقائي معطّل. لن يتحدث البرنامج إلا عند اختيار «تحديث الآن».')
  if (status === 'off') return tr('التحديثات تعمل في النسخة المثبتة من البرنامج فقط.')
  return tr('يتم تنزيل التحديثات وتثبيتها تلقائيًا.')
}

/**
 * In these states a new search has nothing to start or would disturb what is under way, so the
 * first menu item is disabled.
 */
const BUSY: readonly UpdateInfo['status'][] = ['off', 'ready', 'checking', 'downloading']

const menuKeys = arrowKeys('.menu-item')

interface UpdateOptionsProps {
  info: UpdateInfo | null
  onShowNews: () => void
}

export function UpdateOptions({ info, onShowNews }: UpdateOptionsProps) {
  const [open, setOpen] = useState(false)
  const root = useRef<HTMLDivElement>(null)
  // The root holds the button as well as the menu, so the layer takes both as one place.
  usePopoverLayer(open, root, () => setOpen(false))

  // While nothing is known this counts as switched off, so the second item offers to switch
  // updates on.
  const enabled = info?.enabled ?? false
  // The order matters to the keyboard: on opening, the first item takes the focus, or the second
  // where the first is disabled, because a disabled button cannot hold it and the arrow keys
  // listen inside the menu.
  const items = [
    {
      label: 'تحديث الآن',
      about: 'البحث عن آخر نسخة وتنزيلها',
      disabled: !info || BUSY.includes(info.status),
      // Without a bridge the whole chain stops at the question mark, the catch included, and
      // nothing happens.
      act: () => bridge?.update.check().catch(report),
    },
    {
      label: enabled ? 'تعطيل التحديثات' : 'تمكين التحديثات',
      about: enabled ? 'عدم البحث عن نسخ جديدة تلقائيًا' : 'البحث عن نسخ جديدة وتنزيلها تلقائيًا',
      act: () => bridge?.update.setEnabled(!enabled).catch(report),
    },
    { label: 'عرض التحديثات', about: 'ما الجديد في كل نسخة', act: onShowNews },
  ]
  return (
    <div className="card-tile-root" ref={root}>
      <button
        type="button"
        className="card-tile"
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        <Icon name="refresh" size={24} />
        <span>{tr('خيارات التحديث')}</span>
        <Icon name="chevron-down" size={11} />
      </button>
      {open && (
        <div className="popover card-menu">
          <div className="menu" role="menu" onKeyDown={menuKeys}>
            {items.map(({ label, about, disabled, act }, index) => (
              <button
                key={label}
                type="button"
                role="menuitem"
                className="menu-item"
                autoFocus={index === 0 ? !disabled : index === 1 && items[0].disabled}
                disabled={disabled}
                onClick={() => {
                  // Closed first, so the menu goes away whatever the action does or how long it
                  // takes.
                  setOpen(false)
                  act()
                }}
              >
                <span className="two-lines">
                  <b>{tr(label)}</b>
                  <small>{tr(about)}</small>
                </span>
              </button>
            ))}
          </div>
        </div>
      )}
    </div>
  )
}
