// The groups of the Review tab.

import { Btn, Group, Icon } from '../../../ui'
import type { PointProps, RibbonTab } from '../../commands'
import { textKind } from '../../model'
import { CommentsGroup } from '../comments'
import { MenuDrop, MenuItem } from '../pickers'

/**
 * Draws the groups of the tab from `cmd`, whose fields decide what is disabled, checked or shown
 * as open, and whose methods run on a press. The groups keep no state of their own. Many commands
 * are passed on detached from `cmd`, so they must not rely on `this`. Entries inside a `MenuDrop`
 * are given its `close`, which shuts the panel before the command runs.
 */
const ProofingGroup = ({ cmd }: PointProps) => (
  <Group title="تدقيق">
    <Btn
      large
      icon={<Icon name="spelling" />}
      label="التدقيق الإملائي"
      shortcut="F7"
      onClick={cmd.spelling}
    />
    <Btn
      large
      icon={<Icon name="thesaurus" />}
      label="المرادفات"
      shortcut="Shift+F7"
      isOpen={cmd.panel === 'thesaurus'}
      onClick={cmd.thesaurus}
    />
  </Group>
)

/**
 * Alternative text needs a selected object other than ink. The test for a selection comes first,
 * as `kind` cannot be read without one.
 */
const AccessGroup = ({ cmd }: PointProps) => (
  <Group title="إمكانية الوصول">
    <MenuDrop large icon={<Icon name="accessibility" />} label="التحقق من إمكانية الوصول">
      {close => (
        <>
          <MenuItem label="التحقق من إمكانية الوصول" close={close} onClick={() => cmd.showPanel('access')} />
          <MenuItem
            label="نص بديل"
            disabled={!cmd.selectedEl || cmd.selectedEl.kind === 'ink'}
            close={close}
            onClick={cmd.altText}
          />
          <MenuItem label="جزء التحديد" close={close} onClick={() => cmd.showPanel('selection')} />
        </>
      )}
    </MenuDrop>
  </Group>
)

/**
 * The proofing language can be set only if some element of the current slide passes `textKind`.
 * With no current slide the optional chain gives undefined, which disables the entry too.
 */
const LanguageGroup = ({ cmd }: PointProps) => (
  <Group title="اللغة">
    <Btn
      large
      icon={<Icon name="translate" />}
      label="ترجمة"
      isOpen={cmd.panel === 'translate'}
      onClick={cmd.translate}
    />
    <MenuDrop large icon={<Icon name="globe" />} label="اللغة">
      {close => (
        <>
          <MenuItem
            label="تعيين لغة التدقيق…"
            disabled={!cmd.slide?.els.some(textKind)}
            close={close}
            onClick={cmd.setLanguage}
          />
          <MenuItem label="تفضيلات اللغة…" close={close} onClick={cmd.languagePrefs} />
        </>
      )}
    </MenuDrop>
  </Group>
)

/**
 * `markAllRead` is also the button at the foot of the changes pane. That one goes by the rows it
 * lists, this one by `cmd.unread`.
 */
const ActivityGroup = ({ cmd }: PointProps) => (
  <Group title="النشاط">
    <Btn
      large
      icon={<Icon name="check-all" />}
      label="وضع علامة على الكل كمقروء"
      disabled={!cmd.unread}
      onClick={cmd.markAllRead}
    />
    <Btn
      large
      icon={<Icon name="history" />}
      label="إظهار التغييرات"
      isOpen={cmd.panel === 'changes'}
      onClick={() => cmd.showPanel('changes')}
    />
  </Group>
)

/**
 * Hiding is a toggle, shown both on the drop-down's button and on its entry. The two deletions are
 * tested apart: on a slide without ink, in a deck that has some elsewhere, only the one for the
 * whole deck can be pressed.
 */
const InkGroup = ({ cmd }: PointProps) => (
  <Group title="حبر">
    <MenuDrop large icon={<Icon name="pen" />} label="إخفاء الحبر" active={cmd.inkHidden}>
      {close => (
        <>
          <MenuItem label="إخفاء الحبر" checked={cmd.inkHidden} close={close} onClick={cmd.toggleHideInk} />
          <MenuItem
            label="حذف كل الحبر في الشريحة"
            disabled={!cmd.slide?.els.some(({ kind }) => kind === 'ink')}
            close={close}
            onClick={cmd.clearInk}
          />
          <MenuItem
            label="حذف كل الحبر في العرض التقديمي"
            disabled={!cmd.hasInk}
            close={close}
            onClick={cmd.clearAllInk}
          />
        </>
      )}
    </MenuDrop>
  </Group>
)

/**
 * Holds the components themselves, not drawn elements, so every group must accept `PointProps`.
 */
export const REVIEW_TAB: RibbonTab = {
  label: 'مراجعة',
  groups: [ProofingGroup, AccessGroup, LanguageGroup, ActivityGroup, CommentsGroup, InkGroup],
}
