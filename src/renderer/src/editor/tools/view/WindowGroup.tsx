// The View tab's group of windows: another one, their arrangement, the split.

import { bridge } from '../../../../../bridge'
import { Btn, ChoiceMenu, Group, Icon, Popover } from '../../../ui'
import type { EditorContext } from '../../actions'
import { report, useWindowList, useWindowPair } from './windows'

/**
 * Undefined where there is no bridge. An optional call then skips the rest of its chain, `catch`
 * included, so the buttons do nothing instead of throwing.
 */
const host = bridge?.windows

/** Titles are asked for when it opens: the host does not tell when they change. */
function WindowMenu({ others, onPick }: { others?: boolean; onPick: (id: number) => void }) {
  // Without an occasion the list is asked for once, when the menu is mounted, and is empty until
  // the answer comes.
  const windows = useWindowList()
  // Without the focused window there is nothing to mark as current. The full list is numbered from
  // 1, as in "2 Report", but what is picked is the window's id, never its number.
  const options = others
    ? windows
        .filter(({ focused }) => !focused)
        .map(({ id, title }) => ({ value: id, label: title, own: true }))
    : windows.map(({ id, title }, i) => ({ value: id, label: `${i + 1} ${title}`, own: true }))
  return (
    <div className="window-menu">
      <ChoiceMenu options={options} current={windows.find(({ focused }) => focused)?.id} onPick={onPick} />
    </div>
  )
}

export function WindowGroup({ actions: { docId, split, setSplit } }: Pick<EditorContext, 'actions'>) {
  const pair = useWindowPair()
  // `pair` is the occasion: each state that the host tells is a new object, so the list is asked
  // for again. The count then decides on the button below: with no other window it is disabled,
  // with one it sets the two side by side or, with null, ends that, and with more a menu asks
  // which.
  const others = useWindowList(pair).filter(({ focused }) => !focused)
  // Shared by the plain button and the menu, so that it looks the same when the number of windows
  // changes.
  const besideButton = { showLabel: true, icon: <Icon name="side-by-side" />, label: 'عرض جنبًا إلى جنب' }
  return (
    <Group title="النافذة">
      <Btn
        large
        icon={<Icon name="window-new" />}
        label="نافذة جديدة"
        onClick={() => host?.open(docId).catch(report)}
      />
      <Btn
        large
        icon={<Icon name="arrange" />}
        label="ترتيب الكل"
        onClick={() => host?.arrange('stacked').catch(report)}
      />
      <Btn
        large
        icon={<Icon name="split" />}
        label={split ? 'إزالة التقسيم' : 'تقسيم'}
        isOpen={split}
        onClick={() => setSplit(!split)}
      />
      <div className="rb-col">
        {others.length > 1 ? (
          <Popover {...besideButton}>
            {close => (
              <WindowMenu
                others
                onPick={id => {
                  // The menu closes without waiting for the host; a failure only reaches the
                  // console, through `report`.
                  close()
                  host?.sideBySide(id).catch(report)
                }}
              />
            )}
          </Popover>
        ) : (
          <Btn
            {...besideButton}
            active={pair.sideBySide}
            disabled={!others.length}
            onClick={() => host?.sideBySide(pair.sideBySide ? null : others[0].id).catch(report)}
          />
        )}
        <Btn
          showLabel
          icon={<Icon name="both-ways" />}
          label="تمرير متزامن"
          active={pair.sync}
          disabled={!pair.sideBySide}
          onClick={() => host?.setSync(!pair.sync).catch(report)}
        />
        <Btn
          showLabel
          icon={<Icon name="window" />}
          label="إعادة تعيين موضع النافذة"
          disabled={!pair.sideBySide}
          onClick={() => host?.reset().catch(report)}
        />
      </div>
      <Popover large icon={<Icon name="windows" />} label="تبديل النوافذ">
        {close => (
          <WindowMenu
            onPick={id => {
              // Closed before the other window takes the focus, so the menu isn't left open in
              // this one.
              close()
              host?.focus(id).catch(report)
            }}
          />
        )}
      </Popover>
    </Group>
  )
}
