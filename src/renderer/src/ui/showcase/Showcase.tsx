// Every control in every state.

import { type ReactNode, useState } from 'react'
import { tr } from '../../i18n'
import { BACKGROUNDS, setBackground, setTheme, THEMES, useAppearance } from '../../lib/appearance'
import { APP_NAMES, type AppKind, currentApp } from '../../lib/apps'
import type { SensitivityValue } from '../../lib/sensitivity'
import {
  arrowKeys,
  Btn,
  ChoiceMenu,
  FloatingMenu,
  Group,
  Icon,
  type IconName,
  LanguageSwitch,
  Logo,
  Modal,
  PaneHead,
  Popover,
  RibbonPanel,
  SensitivityBadge,
  SensitivityMenu,
  Split,
  Swatches,
  UserAvatar,
  useDialogs,
  useToast,
} from '..'
import { ICONS } from '../icons'
import './showcase.css'

const USER = { id: 'gallery', name: 'سارة العلي', email: 'sara@example.com' }
/**
 * Each name serves as the React key, as the value that is compared with the chosen tab, and as the
 * text given to tr, so no two may be alike.
 */
const TABS = ['ملف', 'الرئيسية', 'إدراج', 'تخطيط', 'مراجعة', 'عرض']
const COLORS = [
  '#000000',
  '#c00000',
  '#e97132',
  '#ffc000',
  '#92d050',
  '#00b050',
  '#0f6e6e',
  '#0070c0',
  '#002060',
  '#7030a0',
  '#ffffff',
  '#7f7f7f',
]
/**
 * The value stays a number, so that it can be compared with the spacing in the state; only the
 * label is text, as '1.15' for 1.15.
 */
const SPACINGS = [1, 1.15, 1.5, 2].map(value => ({ value, label: String(value) }))

/**
 * Lays out a whole window from sample data: title bar, ribbon, page, side pane and status bar.
 * What several parts share is held here and handed down, while the ribbon's groups and the dialogs
 * keep their own state. Many controls have no handler or an empty one, since only their look is
 * wanted.
 */
export function Showcase() {
  // Theme and background are not local state: the two lists show what this hook returns and write
  // through setTheme and setBackground. Their options are built from THEMES and BACKGROUNDS, which
  // is what makes the casts of the chosen values hold.
  const { theme, background } = useAppearance()
  // The function goes down to Buttons, but the view is rendered at the end of this component.
  // Without toastView in the tree a call to toast would have nothing here to show it.
  const { toast, toastView } = useToast()
  // Must equal one of TABS, or no tab starts as selected. The choice marks the tab and is passed
  // to the panel as its content, but the same groups are rendered for every tab. The contextual
  // tab stands outside the list and can't be chosen.
  const [tab, setTab] = useState('الرئيسية')
  // Where the context menu stands, or null while it is closed. One value for both means there can
  // be no open menu without a position.
  const [menu, setMenu] = useState<{ x: number; y: number } | null>(null)
  // Shared by the badge in the title bar and the menu in the ribbon, so a pick in the menu changes
  // the badge at once. It starts with a label so that the badge is there from the beginning. The
  // menu's checkbox changes this value too, but the badge reads only the label.
  const [label, setLabel] = useState<SensitivityValue | undefined>({ label: 'confidential' })
  return (
    <div className="gallery">
      <header className="title-bar patterned">
        <Logo size={26} />
        <input className="document-name" dir="auto" defaultValue="تقرير الربع الثالث" />
        <span className="save-state">{tr('محفوظ على هذا الجهاز')}</span>
        <SensitivityBadge value={label} />
        <span className="bar-space" />
        <button type="button" className="icon-btn" aria-label={tr('بحث')}>
          <Icon name="search" />
        </button>
        <Popover icon={<UserAvatar user={USER} />} label="الحساب">
          {() => <p>{USER.name}</p>}
        </Popover>
      </header>
      <div className="ribbon">
        <div className="rb-tabs" role="tablist" onKeyDown={arrowKeys('[role="tab"]', 'row')}>
          {TABS.map(name => (
            <button
              key={name}
              type="button"
              role="tab"
              aria-selected={name === tab}
              className={name === tab ? 'active' : undefined}
              onClick={() => setTab(name)}
            >
              {tr(name)}
            </button>
          ))}
          <button type="button" role="tab" className="contextual" aria-selected={false}>
            {tr('تصميم الجدول')}
          </button>
          <span className="rb-tabs-end">
            <button type="button" className="tab-action">
              <Icon name="comment" size={18} />
              {tr('تعليقات')}
            </button>
          </span>
        </div>
        <RibbonPanel content={tab}>
          <RibbonGroups />
          <Group title="الحساسية">
            <Popover large icon={<Icon name="shield-check" />} label="الحساسية">
              {close => <SensitivityMenu value={label} onChange={setLabel} close={close} />}
            </Popover>
          </Group>
        </RibbonPanel>
      </div>
      <div className="gallery-body">
        <main
          onContextMenu={event => {
            // Keeps the browser's own context menu from opening over this one. It holds for the
            // whole main area, its text fields included.
            event.preventDefault()
            // Coordinates of the viewport, not of the scrolled page. A second right click while
            // the menu is open replaces the object, which gives FloatingMenu the new position.
            setMenu({ x: event.clientX, y: event.clientY })
          }}
        >
          <Section title="Look">
            <LanguageSwitch />
            <select value={theme} onChange={event => setTheme(event.target.value as typeof theme)}>
              {THEMES.map(({ id, label }) => (
                <option key={id} value={id}>
                  {tr(label)}
                </option>
              ))}
            </select>
            <select
              value={background}
              onChange={event => setBackground(event.target.value as typeof background)}
            >
              {BACKGROUNDS.map(({ id, label }) => (
                <option key={id} value={id}>
                  {tr(label)}
                </option>
              ))}
            </select>
            {(Object.keys(APP_NAMES) as AppKind[]).map(kind => (
              <a key={kind} href={`?app=${kind}`} aria-current={kind === currentApp}>
                <Logo app={kind} size={40} />
              </a>
            ))}
            <UserAvatar user={USER} large />
          </Section>
          <Buttons toast={toast} />
          <Fields />
          <Section title={`Icons: ${Object.keys(ICONS).length}`}>
            <ul className="gallery-icons">
              {(Object.keys(ICONS) as IconName[]).map(name => (
                <li key={name}>
                  <Icon name={name} />
                  <span translate="no">{name}</span>
                </li>
              ))}
            </ul>
          </Section>
        </main>
        <aside className="side-pane" aria-label={tr('التنقل')}>
          <PaneHead
            title="التنقل"
            icon="navigation-pane"
            onClose={() => undefined}
            onBack={() => undefined}
          />
          <div className="pane-body">
            <p className="hint">{tr('لا توجد نتائج لهذا البحث.')}</p>
          </div>
        </aside>
      </div>
      <footer className="status-bar">
        <span>{tr('صفحة 3 من 10')}</span>
        <button type="button">{tr('1250 كلمة')}</button>
      </footer>
      {menu && (
        <FloatingMenu {...menu} label={tr('خيارات')} onClose={() => setMenu(null)}>
          {['قص', 'نسخ', 'لصق'].map(name => (
            <button
              key={name}
              type="button"
              role="menuitem"
              className="menu-item"
              onClick={() => setMenu(null)}
            >
              {tr(name)}
            </button>
          ))}
        </FloatingMenu>
      )}
      {toastView}
    </div>
  )
}

/**
 * The title is shown as it is passed, without tr, so headings stay in English whichever language
 * is chosen. The children share one row.
 */
function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <h2>{title}</h2>
      <div className="gallery-row">{children}</div>
    </section>
  )
}

/**
 * Takes no props and so knows nothing of the chosen tab. The groups are picked to mix large
 * buttons, columns of named small ones and double rows of icons, with active, inactive and
 * disabled states among them. The line spacing is the one choice that is remembered; the other
 * menus only close.
 */
function RibbonGroups() {
  // Begins at a value that is in SPACINGS, so the menu has a current entry the first time it
  // opens. A number such as 1.2 would match none of them.
  const [spacing, setSpacing] = useState(1.15)
  return (
    <>
      <Group title="الحافظة">
        <Split
          button={<Btn large icon={<Icon name="paste" />} label="لصق" shortcut="Ctrl+V" />}
          label="اللصق"
        >
          {close => (
            <ChoiceMenu options={[{ value: 'text', label: 'لصق النص فقط' }]} onPick={() => close()} />
          )}
        </Split>
        <div className="rb-col">
          <Btn showLabel icon={<Icon name="cut" />} label="قص" shortcut="Ctrl+X" />
          <Btn showLabel icon={<Icon name="copy" />} label="نسخ" shortcut="Ctrl+C" />
          <Btn showLabel icon={<Icon name="painter" />} label="نسخ التنسيق" />
        </div>
      </Group>
      <Group title="خط" en="Font" onMore={() => undefined}>
        <div className="rb-rows">
          <div className="rb-row">
            <Btn icon={<Icon name="font-grow" />} label="تكبير الخط" />
            <Btn icon={<Icon name="font-shrink" />} label="تصغير الخط" />
            <Btn icon={<Icon name="case" />} label="تغيير حالة الأحرف" />
            <Btn icon={<Icon name="clear-format" />} label="مسح التنسيق" />
          </div>
          <div className="rb-row">
            <Btn icon={<Icon name="bold" />} label="غامق" active shortcut="Ctrl+B" />
            <Btn icon={<Icon name="italic" />} label="مائل" active={false} />
            <Btn icon={<Icon name="underline" />} label="تسطير" active={false} />
            <Btn icon={<Icon name="strike" />} label="يتوسطه خط" disabled />
            <Popover icon={<Icon name="font-color" />} label="لون الخط" indicator="#c00000">
              {close => (
                <Swatches
                  colors={COLORS}
                  onPick={() => close()}
                  clearLabel="اللون التلقائي"
                  onClear={close}
                />
              )}
            </Popover>
          </div>
        </div>
      </Group>
      <Group title="فقرة" onMore={() => undefined}>
        <div className="rb-rows">
          <div className="rb-row">
            <Btn icon={<Icon name="bullets" />} label="تعداد نقطي" />
            <Btn icon={<Icon name="numbers" />} label="تعداد رقمي" />
            <Btn icon={<Icon name="indent" />} label="زيادة المسافة البادئة" />
            <Popover icon={<Icon name="line-spacing" />} label="تباعد الأسطر">
              {close => (
                <ChoiceMenu
                  options={SPACINGS}
                  current={spacing}
                  onPick={value => {
                    // Stored here because the menu gets its current entry from outside: without
                    // this the old spacing would still be passed as current at the next opening.
                    setSpacing(value)
                    // Picking does not close the pop-up by itself in this code; each menu's onPick
                    // calls the close function that its Popover hands to the content.
                    close()
                  }}
                />
              )}
            </Popover>
          </div>
          <div className="rb-row">
            <Btn icon={<Icon name="align-right" />} label="محاذاة لليمين" active />
            <Btn icon={<Icon name="align-center" />} label="توسيط" />
            <Btn icon={<Icon name="align-left" />} label="محاذاة لليسار" />
            <Btn icon={<Icon name="justify" />} label="ضبط" />
          </div>
        </div>
      </Group>
      <Group title="إدراج">
        <Btn large icon={<Icon name="table" />} label="جدول" />
        <Btn large icon={<Icon name="image" />} label="صور" />
        <Btn large icon={<Icon name="shapes" />} label="أشكال" />
        <Btn large icon={<Icon name="chart" />} label="مخطط" disabled />
        <Btn large icon={<Icon name="comment-add" />} label="تعليق جديد" />
        <Btn large icon={<Icon name="trash" />} label="حذف" />
      </Group>
    </>
  )
}

/**
 * Shows the button styles and, through some of them, the dialogs. There are two ways to a dialog
 * here: those of useDialogs are asked for by a call and answer with a promise, while Modal is
 * rendered from this component's own state. The toast function comes from Showcase, which also
 * renders its view.
 */
function Buttons({ toast }: { toast: (text: string) => void }) {
  const dialogs = useDialogs()
  // Says both whether the dialog is open and how wide it is, so one Modal serves two buttons. Null
  // removes it from the tree, and its fields keep their own values, so what was typed is dropped
  // and each opening starts again with 5 columns.
  const [modal, setModal] = useState<'narrow' | 'wide' | null>(null)
  const askName = async () => {
    // The name of a field is the key of its answer: 'title' here is what answer.title reads below,
    // so the two must change together. The value is what the field starts with.
    const answer = await dialogs.form(
      'إعادة تسمية المستند',
      [{ name: 'title', label: 'الاسم', value: 'خطة 2026' }],
      'حفظ',
    )
    // Without an answer nothing is shown. An answer is only repeated in a toast; the document name
    // in the title bar is not touched.
    if (answer) toast(answer.title)
  }
  // Asks for two dialogs in one click, the second before the first has been answered, to show what
  // happens when they meet. Awaiting the first would turn this into a plain sequence.
  const askTwice = () => {
    // The answer is dropped on purpose, which void makes plain: nothing is deleted whichever
    // button is pressed.
    void dialogs.confirm('حذف المستند', 'سيُحذف من كل الأجهزة على هذا الحساب.', {
      submit: 'حذف',
      danger: true,
    })
    void dialogs.info('مخطط', 'تعذّر فتح الملف. ربما نُقل أو حُذف.')
  }
  return (
    <Section title="Buttons, dialogs">
      <button type="button" className="btn primary" onClick={askName}>
        {tr('إعادة تسمية')}
      </button>
      <button type="button" className="btn danger" onClick={askTwice}>
        {tr('حذف')}
      </button>
      <button type="button" className="btn" onClick={() => setModal('narrow')}>
        {tr('إدراج')}
      </button>
      <button type="button" className="btn" onClick={() => setModal('wide')}>
        {tr('خيارات')}
      </button>
      <button type="button" className="btn" disabled>
        {tr('إلغاء')}
      </button>
      <button type="button" className="btn" onClick={() => toast('تم حذف المستند')}>
        {tr('رسالة')}
      </button>
      <button type="button" className="link-btn">
        {tr('المزيد من القوالب')}
      </button>
      <button type="button" className="icon-btn" aria-label={tr('إغلاق')}>
        <Icon name="close" />
      </button>
      <button type="button" className="icon-btn" aria-label={tr('المفضلة')} aria-pressed>
        <Icon name="star" />
      </button>
      {modal && (
        <Modal
          title="إدراج جدول"
          wide={modal === 'wide'}
          onClose={() => setModal(null)}
          onSubmit={() => setModal(null)}
        >
          <label className="field">
            <span>{tr('عدد الأعمدة')}</span>
            <input type="number" defaultValue={5} autoFocus />
          </label>
          <label className="field">
            <span>{tr('المحاذاة')}</span>
            <select>
              <option>{tr('توسيط')}</option>
            </select>
          </label>
          <Popover icon={<Icon name="borders" />} label="حدود" showLabel>
            {close => <ChoiceMenu options={SPACINGS} onPick={() => close()} />}
          </Popover>
        </Modal>
      )}
    </Section>
  )
}

/**
 * Every field here is uncontrolled: defaultValue and defaultChecked set only the start, and the
 * browser keeps what is entered afterwards. That is why no state or handlers are needed, and why a
 * render of Showcase, such as one after a change of theme, does not reset what was typed. Giving a
 * field value in place of defaultValue would make it read-only until it also had an onChange.
 */
function Fields() {
  return (
    <Section title="Fields">
      <label className="field">
        <span>{tr('الاسم')}</span>
        <input dir="auto" defaultValue="ملف report.docx النهائي" />
      </label>
      <label className="field">
        <span>{tr('اللغة')}</span>
        <select>
          <option>{tr('العربية')}</option>
        </select>
      </label>
      <span className="search-box">
        <Icon name="search" size={16} />
        <input type="search" placeholder={tr('البحث عن ملف')} />
      </span>
      <label className="check">
        <input type="checkbox" defaultChecked />
        {tr('طباعة التصنيف على كل صفحة')}
      </label>
      <label className="check">
        <input type="radio" name="choice" defaultChecked />
        {tr('توسيط')}
      </label>
      <input type="color" defaultValue="#0f6e6e" aria-label="color" />
      <input type="range" aria-label="range" />
      <textarea defaultValue="…" aria-label="text" />
    </Section>
  )
}
