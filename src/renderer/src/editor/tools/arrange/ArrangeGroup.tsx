// The Arrange group: where pictures stand on their page, how text runs around them, and which lies in front.

import type { Editor } from '@tiptap/core'
import { useState } from 'react'
import { drawingOf } from '../../../drawing'
import { trAs, trWith } from '../../../i18n'
import { Btn, CommandMenu, Group, Icon, type IconName, type MenuRow, Popover } from '../../../ui'
import { type EditorContext, useFollow } from '../../actions'
import { ActionMenu } from '../../actions/ActionMenu'
import {
  type Alignment,
  alignObjects,
  bringForward,
  canFloat,
  groupObjects,
  isBoxed,
  isPositioned,
  pickedPositions,
  rotateObject,
  type SpotPreset,
  sendBackward,
  setPosition,
  setWrap,
  ungroupObject,
  wrapChoices,
} from '../../pageLayout'
import { selectedImage } from '../../pictures'
import { asOneStep } from '../../undo/steps'
import './arrange.css'

const VERTICAL = { top: 'أعلى', middle: 'منتصف', bottom: 'أسفل' }
const HORIZONTAL = { left: 'يسار', center: 'وسط', right: 'يمين' }
const ENGLISH_SPOTS = { top: 'Top', middle: 'Middle', bottom: 'Bottom' }

const POSITIONS = Object.entries(VERTICAL).flatMap(([vertical, height]) =>
  Object.entries(HORIZONTAL).map(([horizontal, side]) => ({
    id: `${vertical}-${horizontal}` as SpotPreset,
    label: `${height} ${side}`,
    en: `${ENGLISH_SPOTS[vertical as keyof typeof VERTICAL]} ${horizontal}`,
  })),
)

const ALIGNS: readonly { value: Alignment; label: string; icon: IconName; ofMany?: true }[] = [
  { value: 'left', label: 'محاذاة لليسار', icon: 'objects-left' },
  { value: 'center', label: 'توسيط', icon: 'objects-center' },
  { value: 'right', label: 'محاذاة لليمين', icon: 'objects-right' },
  { value: 'top', label: 'محاذاة للأعلى', icon: 'objects-top' },
  { value: 'middle', label: 'توسيط عمودي', icon: 'objects-middle' },
  { value: 'bottom', label: 'محاذاة للأسفل', icon: 'objects-bottom' },
  { value: 'distributeH', label: 'توزيع أفقي', icon: 'distribute-horizontal', ofMany: true },
  { value: 'distributeV', label: 'توزيع عمودي', icon: 'distribute-vertical', ofMany: true },
]

const REFERENCES = [
  { value: 'page', label: 'الصفحة' },
  { value: 'margin', label: 'الهوامش' },
  { value: 'selected', label: 'الكائنات المحددة' },
] as const

const TURNS = [
  { how: 'right', label: 'تدوير لليمين 90°', icon: 'rotate-right' },
  { how: 'left', label: 'تدوير لليسار 90°', icon: 'rotate-left' },
  { how: 'flipV', label: 'قلب عمودي', icon: 'flip-vertical' },
  { how: 'flipH', label: 'قلب أفقي', icon: 'flip-horizontal' },
] as const

function readSelection(editor: Editor) {
  const attrs = selectedImage(editor)?.attrs
  return {
    picture: !!attrs,
    floats: canFloat(editor),
    boxed: isBoxed(editor),
    picks: pickedPositions(editor).length,
    grouped: !!attrs && drawingOf(attrs)?.kind === 'group',
    layered: !!attrs && isPositioned(attrs),
  }
}

async function rotateCustom({ editor, actions }: EditorContext): Promise<void> {
  const value = String(selectedImage(editor)?.attrs.rotate || 0)
  const field = { name: 'deg', label: 'الزاوية (درجة)', type: 'number', value } as const
  const answer = await actions.dialogs.form('تدوير', [field], 'تطبيق')
  const angle = Number(answer?.deg)
  if (Number.isFinite(angle) && !editor.isDestroyed) asOneStep(editor, () => rotateObject(editor, angle))
}

async function group({ editor, actions }: EditorContext): Promise<void> {
  try {
    if (await groupObjects(editor)) actions.toast('تم التجميع')
  } catch (error) {
    console.error('[group]', error)
    actions.toast('تعذّر تجميع الصور')
  }
}

function PositionMenu({ editor, actions, close }: EditorContext & { close: () => void }) {
  const inline = { label: 'مع النص', run: () => setWrap(editor, 'inline') }
  return (
    <>
      <CommandMenu close={close} rows={[inline, { title: 'مع التفاف النص' }]} />
      <div className="position-grid">
        {POSITIONS.map(({ id, label, en }) => (
          <button
            key={id}
            type="button"
            title={trAs(label, en)}
            aria-label={trWith('موضع {0}', trAs(label, en))}
            data-ar={`موضع ${label}`}
            data-spot={id}
            onClick={() => {
              close()
              setPosition(editor, actions.layout, id)
            }}
          />
        ))}
      </div>
    </>
  )
}

const small = (name: IconName) => <Icon name={name} size={18} />

export function ArrangeGroup({ editor, actions }: EditorContext) {
  const [alignTo, setAlignTo] = useState<(typeof REFERENCES)[number]['value']>('margin')
  const { picture, floats, boxed, picks, grouped, layered } = useFollow(editor, readSelection)

  const wraps = () =>
    wrapChoices(editor).map(({ id, ...words }) => ({ ...words, run: () => setWrap(editor, id) }))
  const forward = [
    { label: 'إحضار للأمام', run: () => bringForward(editor) },
    { label: 'إحضار إلى المقدمة', run: () => bringForward(editor, true) },
    { label: 'أمام النص', run: () => setWrap(editor, 'front') },
  ]
  const backward = [
    { label: 'إرسال للخلف', run: () => sendBackward(editor) },
    { label: 'إرسال إلى الخلفية', run: () => sendBackward(editor, true) },
    { label: 'خلف النص', run: () => setWrap(editor, 'behind') },
  ]
  const aligns = [
    ...ALIGNS.filter(({ ofMany }) => !ofMany || picks > 1).map(({ value, label, icon }) => ({
      label,
      icon: small(icon),
      run: () => alignObjects(editor, actions.layout, value, alignTo),
    })),
    { title: 'بالنسبة إلى' },
    ...REFERENCES.map(({ value, label }) => ({
      label,
      checked: value === alignTo,
      stays: true,
      run: () => setAlignTo(value),
    })),
  ]
  const groups = [
    picks > 1 && { label: 'تجميع', icon: small('group'), run: () => group({ editor, actions }) },
    grouped && { label: 'فك التجميع', icon: small('ungroup'), run: () => ungroupObject(editor) },
  ]
  const turns: MenuRow[] = [
    ...TURNS.map(({ how, label, icon }) => ({
      label,
      icon: small(icon),
      run: () => rotateObject(editor, how),
    })),
    'line',
    { label: 'خيارات تدوير أخرى…', run: () => rotateCustom({ editor, actions }) },
  ]

  return (
    <Group title="ترتيب">
      <Popover large icon={<Icon name="position" />} label="الموضع" disabled={!floats && !boxed}>
        {close => <PositionMenu editor={editor} actions={actions} close={close} />}
      </Popover>
      <ActionMenu large icon="wrap" label="التفاف النص" disabled={!picture} rows={wraps} />
      <ActionMenu
        large
        icon="bring-front"
        label="إحضار إلى الأمام"
        disabled={!layered}
        rows={() => forward}
      />
      <ActionMenu large icon="send-back" label="إرسال إلى الخلف" disabled={!layered} rows={() => backward} />
      <Btn
        large
        icon={<Icon name="selection-pane" />}
        label="جزء التحديد"
        isOpen={actions.panel === 'selection'}
        onClick={() => actions.showPanel('selection')}
      />
      <div className="rb-col">
        <ActionMenu
          icon="objects-center"
          label="محاذاة"
          disabled={!floats && !boxed && !picks}
          rows={() => aligns}
        />
        <ActionMenu icon="group" label="تجميع" disabled={picks < 2 && !grouped} rows={() => groups} />
        <ActionMenu icon="rotate-right" label="تدوير" disabled={!picture} rows={() => turns} />
      </div>
    </Group>
  )
}
