// The gallery of style sets, each as it would look in this document.

import { tr, trWith } from '../../../i18n'
import { CommandMenu, Group, Icon, Popover } from '../../../ui'
import { designOf, STYLE_SETS, savedStyleSets } from '../../design'
import { setPatch } from './choices'
import { saveStyleSet } from './commands'
import { Entry, shownName } from './Entry'
import { StyleThumb } from './samples'
import type { Designer } from './useDesigner'

/** In a menu, the one that can be closed, each card has its name under it. */
function SetCards({ designer, close }: { designer: Designer; close?: () => void }) {
  // All settings of the document are needed, not only the style set: each card lays its own patch
  // over them, so the thumbnails keep the document's colours and fonts.
  const { layout, userId } = designer.actions
  // Checking a picture of some MB once for every card would make the tab slow.
  const settings = { ...layout, watermark: null, pageFill: null }
  return [...savedStyleSets(userId), ...STYLE_SETS].map(set => {
    // One patch serves both the thumbnail and the choice, so a card shows just what choosing it
    // would write, including the removal of the document's own paragraph spacing.
    const patch = setPatch(set)
    const name = shownName(set)
    // Saved sets share the id 'custom', so for them the name must match too. With a custom set
    // named "A" in the document, a saved "A" is marked as current and a saved "B" is not.
    return (
      <Entry
        key={`${set.id} ${set.name}`}
        kind="card"
        designer={designer}
        patch={patch}
        label={`نمط ${set.name}`}
        name={trWith('نمط {0}', name)}
        title={name}
        current={
          layout.styleSet === set.id && (set.id !== 'custom' || layout.customStyleSet?.name === set.name)
        }
        close={close}
      >
        <StyleThumb design={designOf({ ...settings, ...patch })} label="عنوان" />
        {close && <bdi>{name}</bdi>}
      </Entry>
    )
  })
}

function SetsMenu({ designer, close }: { designer: Designer; close: () => void }) {
  const { design, apply } = designer
  // The reset relies on the default set being first in STYLE_SETS. Since it goes through
  // `setPatch`, it also clears a custom set and any own paragraph spacing.
  const commands = [
    { label: 'إعادة التعيين إلى مجموعة الأنماط الافتراضية', run: () => apply(setPatch(STYLE_SETS[0])) },
    { label: 'حفظ كمجموعة أنماط جديدة…', run: () => saveStyleSet(designer) },
  ]
  // A custom set is stored in the document itself and need not be in this person's saved list, so
  // it gets a card of its own at the top. It is already in effect, so a click on it only closes
  // the menu.
  return (
    <>
      <div className="menu-title">{tr('في هذا المستند')}</div>
      <div className="design-cards style-sets-menu">
        {design.set.id === 'custom' && (
          <button type="button" className="choice-card" aria-current onClick={close}>
            <StyleThumb design={design} label="عنوان" />
            <span dir="auto">{design.set.name}</span>
          </button>
        )}
        <SetCards designer={designer} close={close} />
      </div>
      <CommandMenu rows={['line', ...commands]} close={close} />
    </>
  )
}

export function StyleSetsGroup({ designer }: { designer: Designer }) {
  return (
    <Group title="تنسيق المستند" icon="styles">
      <div className="style-sets">
        <SetCards designer={designer} />
      </div>
      <Popover compact icon={<Icon name="chevron-down" size={14} />} label="كل أنماط المستند">
        {close => <SetsMenu designer={designer} close={close} />}
      </Popover>
    </Group>
  )
}
