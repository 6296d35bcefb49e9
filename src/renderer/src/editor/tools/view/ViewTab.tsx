// The View tab: views, what is shown, zoom, windows, macros and the document's properties.

import { tr } from '../../../i18n'
import { Btn, CheckBox, Group, Icon, type IconName } from '../../../ui'
import type { EditorActions, EditorContext, RibbonTab, ViewMode } from '../../actions'
import { VIEW_NAMES } from '../../view'
import { MacroMenu } from '../macros/MacroMenu'
import { WindowGroup } from './WindowGroup'

interface Props {
  actions: EditorActions
}

/**
 * The immersive reader is no mode of its own but a flag on top of 'print'. So whatever asks for
 * the mode here has to ask for the flag as well, and whatever sets one sets the other.
 */
function ViewGroups({ actions: { view, setView, fitZoom } }: Props) {
  // Moving through pages vertically or side by side is offered only where the print view itself is
  // shown. In other views the two buttons are disabled, though they still show which way is
  // chosen.
  const onPages = view.mode === 'print' && !view.immersive
  // Gives a view's button all its props, to be spread into it. Without the check of `immersive`,
  // the print button would be lit together with the immersive reader's.
  const mode = (mode: ViewMode, icon: IconName, en?: string) => ({
    icon: <Icon name={icon} />,
    label: VIEW_NAMES[mode],
    en,
    active: view.mode === mode && !view.immersive,
    // The flag is cleared along with it: from the immersive reader, setting 'print' alone would
    // change nothing, as that is the mode already.
    onClick: () => setView({ mode, immersive: false }),
  })
  return (
    <>
      <Group title="طرق العرض">
        <Btn large {...mode('read', 'read-mode')} />
        <Btn large {...mode('print', 'print-layout')} />
        <Btn large {...mode('web', 'web-layout')} />
        <div className="rb-col">
          <Btn showLabel {...mode('outline', 'outline')} />
          <Btn showLabel {...mode('draft', 'text-lines', 'Draft')} />
        </div>
        <span hidden>{tr(VIEW_NAMES[view.mode])}</span>
      </Group>
      <Group title="شامل">
        <Btn
          large
          icon={<Icon name="focus" />}
          label="التركيز"
          active={view.focus}
          onClick={() => setView({ focus: !view.focus })}
        />
        <Btn
          large
          icon={<Icon name="book" />}
          label="القارئ الشامل"
          active={view.immersive}
          onClick={() => setView({ immersive: !view.immersive, mode: 'print' })}
        />
      </Group>
      <Group title="تحريك الصفحة">
        <Btn
          large
          icon={<Icon name="page" />}
          label="عمودي"
          active={view.across === 'vertical'}
          disabled={!onPages}
          onClick={() => setView({ across: 'vertical' })}
        />
        <Btn
          large
          icon={<Icon name="side-by-side" />}
          label="جنبًا إلى جنب"
          active={view.across === 'side'}
          disabled={!onPages}
          onClick={() => fitZoom('side')}
        />
      </Group>
    </>
  )
}

/**
 * The ruler and the gridlines hand on the new value of their box. The navigation box drops it and
 * makes the same call for on and off, so unticking relies on `showPanel` to close the panel that
 * is open.
 */
function ShowGroup({ editor, actions }: EditorContext) {
  // A box takes the keyboard; it goes back to the text.
  const ticked = (change: (on: boolean) => void) => (on: boolean) => {
    // The focus returns before the change is made, so a change that moves the focus itself has the
    // last word.
    editor.view.focus()
    change(on)
  }
  return (
    <Group title="إظهار">
      <div className="rb-checks">
        <CheckBox label="المسطرة" value={actions.showRuler} onChange={ticked(actions.setShowRuler)} />
        <CheckBox
          label="خطوط الشبكة"
          value={actions.view.gridlines}
          onChange={ticked(gridlines => actions.setView({ gridlines }))}
        />
        <div data-tour="navigation">
          <CheckBox
            label="جزء التنقل"
            value={actions.panel === 'navigation'}
            onChange={ticked(() => actions.showPanel('navigation'))}
          />
        </div>
      </div>
    </Group>
  )
}

/**
 * The large buttons open the dialog and go back to 100%; the small ones fit pages to the window.
 * One page and many pages need the print view, while the page width is offered in every mode.
 */
function ZoomGroup({ actions: { view, zoom, setView, setZoom, fitZoom, openDialog } }: Props) {
  // Decides only whether the fits that count whole pages are enabled.
  const isPrint = view.mode === 'print'
  return (
    <Group title="تكبير/تصغير">
      <Btn large icon={<Icon name="zoom-in" />} label="تكبير/تصغير" onClick={() => openDialog('zoom')} />
      <Btn
        large
        icon={<Icon name="file-search" />}
        label="100%"
        active={zoom === 1 && view.across === 'vertical'}
        onClick={() => {
          // Both calls are needed, as the button is lit only when both hold: with pages side by
          // side at a zoom of 1, `setZoom(1)` alone would leave the pages as they are and the
          // button unlit.
          setView({ across: 'vertical' })
          setZoom(1)
        }}
      />
      <div className="rb-col">
        <Btn
          showLabel
          icon={<Icon name="one-page" />}
          label="صفحة واحدة"
          disabled={!isPrint}
          onClick={() => fitZoom('onePage')}
        />
        <Btn
          showLabel
          icon={<Icon name="many-pages" />}
          label="صفحات متعددة"
          active={view.across === 'multiple'}
          disabled={!isPrint}
          onClick={() => fitZoom('multiple')}
        />
        <Btn
          showLabel
          icon={<Icon name="page-width" />}
          label="عرض الصفحة"
          onClick={() => fitZoom('pageWidth')}
        />
      </div>
    </Group>
  )
}

/**
 * Puts the groups in their order on the ribbon. What they show comes with `actions`, apart from
 * the windows, which WindowGroup asks the host for. Only ShowGroup gets the editor, to hand the
 * keyboard back to the text.
 */
function ViewTab({ editor, actions }: EditorContext) {
  return (
    <>
      <ViewGroups actions={actions} />
      <ShowGroup editor={editor} actions={actions} />
      <ZoomGroup actions={actions} />
      <WindowGroup actions={actions} />
      <Group title="وحدات الماكرو">
        <MacroMenu actions={actions} />
      </Group>
      <Group title="الخصائص">
        <Btn
          large
          icon={<Icon name="properties" />}
          label="الخصائص"
          onClick={() => actions.openDialog('properties')}
        />
      </Group>
    </>
  )
}

/**
 * The one export: the ribbon reaches the component through `Panel`, not by its name.
 */
export const viewTab: RibbonTab = { label: 'عرض', Panel: ViewTab, whileViewing: true }
