// The Slide Show tab.

import type { ReactNode } from 'react'
import { tr, trAs } from '../../../i18n'
import { Btn, CheckBox, ChoiceInput, Group, Icon, stop } from '../../../ui'
import type { PointProps, RibbonTab } from '../../commands'
import { MenuDrop, MenuItem } from '../pickers'
import './showTools.css'

/** A tick leaves the keyboard with the slide. */
const Checks = ({ controller, children }: Pick<PointProps, 'controller'> & { children: ReactNode }) => (
  <div className="rb-col show-checks" onMouseDown={stop} onChange={() => controller.focus()}>
    {children}
  </div>
)

/**
 * The custom shows in the menu carry names typed by the user, so each is a plain button whose
 * `bdi` takes its direction from the name itself. A Latin name then reads correctly inside the
 * Arabic menu. The last entry opens the dialog that edits the list.
 */
const StartGroup = ({ cmd }: PointProps) => (
  <Group title="بدء عرض الشرائح">
    <Btn
      large
      icon={<Icon name="play-circle" />}
      label="من البداية"
      shortcut="F5"
      onClick={cmd.showFromStart}
    />
    <Btn
      large
      icon={<Icon name="play" />}
      label="من الشريحة الحالية"
      shortcut="Shift+F5"
      onClick={cmd.showFromCurrent}
    />
    <MenuDrop large icon={<Icon name="playlist" />} label="عرض شرائح مخصص">
      {close => (
        <>
          {cmd.customShows.map(({ id, name }) => (
            <button
              key={id}
              type="button"
              className="menu-item"
              onClick={() => {
                // The menu is closed before the show is asked for. `playCustom` returns a promise
                // that this handler does not wait for, hence the `void`.
                close()
                void cmd.playCustom(id)
              }}
            >
              <bdi dir="auto">{name}</bdi>
            </button>
          ))}
          <MenuItem label="عروض مخصصة..." close={close} onClick={cmd.editCustomShows} />
        </>
      )}
    </MenuDrop>
  </Group>
)

/**
 * The flag handed to `clearTimings` and `clearNarration` is the scope: `false` clears the current
 * slide, `true` every slide. Recording takes a word instead, which decides whether the run begins
 * at the start or at the current slide.
 */
const RecordMenu = ({ cmd }: Pick<PointProps, 'cmd'>) => (
  <MenuDrop large icon={<Icon name="microphone" />} label="تسجيل">
    {close => (
      <>
        <MenuItem label="من الشريحة الحالية..." close={close} onClick={() => cmd.record('current')} />
        <MenuItem label="من البداية..." close={close} onClick={() => cmd.record('start')} />
        <div className="menu-title">{tr('مسح')}</div>
        <MenuItem
          label="مسح التوقيت على الشريحة الحالية"
          close={close}
          onClick={() => cmd.clearTimings(false)}
        />
        <MenuItem label="مسح التوقيت على كل الشرائح" close={close} onClick={() => cmd.clearTimings(true)} />
        <MenuItem
          label="مسح السرد على الشريحة الحالية"
          close={close}
          onClick={() => cmd.clearNarration(false)}
        />
        <MenuItem label="مسح السرد على كل الشرائح" close={close} onClick={() => cmd.clearNarration(true)} />
      </>
    )}
  </MenuDrop>
)

/**
 * The ticks here are written to the deck through `cmd.setShow`, so they travel with the
 * presentation. Those for the monitor, presenter view and subtitles are preferences of this
 * computer.
 */
function SetUpGroup({ controller, cmd }: PointProps) {
  // Only departures from the default are stored. Ticking narration writes `noNarration: undefined`
  // and unticking it writes `true`; the other two are on unless they are exactly `false`. A deck
  // with no settings at all therefore shows all three ticked, which is why the tests are
  // `!noNarration` and `!== false`.
  const { noNarration, useTimings, mediaControls } = cmd.showSettings
  return (
    <Group title="إعداد">
      <Btn large icon={<Icon name="options" />} label="إعداد عرض الشرائح" onClick={cmd.setUpShow} />
      <Btn
        large
        icon={<Icon name="eye-off" />}
        label="إخفاء الشريحة"
        active={!!cmd.slide?.hidden}
        onClick={cmd.toggleHidden}
      />
      <Btn large icon={<Icon name="timing" />} label="تمرين على التوقيتات" onClick={cmd.rehearse} />
      <RecordMenu cmd={cmd} />
      <Checks controller={controller}>
        <CheckBox
          label="تشغيل السرد"
          value={!noNarration}
          onChange={on => cmd.setShow({ noNarration: on ? undefined : true })}
        />
        <CheckBox
          label="استخدام التوقيتات"
          value={useTimings !== false}
          onChange={on => cmd.setShow({ useTimings: on ? undefined : false })}
        />
        <CheckBox
          label="إظهار عناصر تحكم الوسائط"
          value={mediaControls !== false}
          onChange={on => cmd.setShow({ mediaControls: on ? undefined : false })}
        />
      </Checks>
    </Group>
  )
}

/**
 * The choice of screen and the presenter tick are both saved with the show preferences, and are
 * read the next time a talk starts.
 */
function MonitorsGroup({ controller, cmd }: PointProps) {
  // Display ids are numbers but the choice works with strings, so they are turned into text here
  // and back with `Number` on change. Labels count from 1: a second display called "Left" that is
  // the primary one becomes "2. Left" followed by the word for primary in brackets.
  const screens = cmd.displays.map(({ id, label, primary }, i) => ({
    value: String(id),
    label: `${i + 1}. ${label}${primary ? ` (${trAs('الرئيسية', 'Primary')})` : ''}`,
    own: true,
  }))
  // The empty value stands for automatic and is stored as `null`. It must not go through `Number`,
  // since `Number('')` is 0 and would pass for a display id; an actual id of 0 arrives as '0',
  // which is truthy and converts properly. A stored id that matches no connected display also
  // appears as automatic, while the preference itself stays as it was.
  return (
    <Group title="الشاشات">
      <div className="rb-col show-checks">
        <div className="check">
          <Icon name="slideshow" size={18} />
          {tr('الشاشة:')}
          <ChoiceInput
            label="شاشة العرض"
            value={screens.find(({ value }) => value === String(cmd.monitor))?.value ?? ''}
            options={[{ value: '', label: 'تلقائي' }, ...screens]}
            onChange={value => cmd.setMonitor(value ? Number(value) : null)}
          />
        </div>
        <Checks controller={controller}>
          <CheckBox
            label="استخدام طريقة عرض المقدم"
            value={cmd.presenterView}
            onChange={cmd.setPresenterView}
          />
        </Checks>
      </div>
    </Group>
  )
}

/**
 * The tick only stores a preference, which a talk reads when it starts; it does not alter a show
 * that is already running. The button first asks the host which languages it can recognise, so its
 * dialog opens after a short wait.
 */
const SubtitlesGroup = ({ controller, cmd }: PointProps) => (
  <Group title="التسميات التوضيحية والترجمات">
    <Checks controller={controller}>
      <CheckBox label="استخدام الترجمة دائمًا" value={cmd.subtitles} onChange={cmd.setSubtitles} />
      <Btn
        showLabel
        icon={<Icon name="subtitles" />}
        label="إعدادات الترجمة"
        onClick={cmd.subtitleSettings}
      />
    </Checks>
  </Group>
)

/**
 * The groups are given as components, not as elements, so each can be rendered with the current
 * `PointProps`.
 */
export const SLIDE_SHOW_TAB: RibbonTab = {
  label: 'عرض الشرائح',
  groups: [StartGroup, SetUpGroup, MonitorsGroup, SubtitlesGroup],
}
