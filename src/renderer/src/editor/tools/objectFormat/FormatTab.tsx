// The contextual Format tab: the groups that fit the selected picture, drawing, attachment or text box.

import { useMemo } from 'react'
import { type DrawingSpec, drawingOf, SHAPES } from '../../../drawing'
import { hasDialog } from '../../../insertDialogs'
import type { PictureAttrs } from '../../../pictures'
import { Btn, Group, Icon, type IconName } from '../../../ui'
import { type EditorContext, type RibbonTab, useFollow } from '../../actions'
import { ActionMenu } from '../../actions/ActionMenu'
import { ArrangeGroup } from '../arrange/ArrangeGroup'
import { selectedDrawing } from '../insert/insertion'
import { askSigner } from '../insert/signatureFields'
import { PictureAdjust, PictureSize, PictureStyles } from '../pictures'
import { altText, saveAttachment, sizeDialog } from './objects'
import { selectedNode, textBoxAround } from './selected'
import { askBoxWidth, boxPositionMenu, removeBox } from './textBox'

/**
 * Read both by the panel and by `shown`, so the tab appears exactly when one of its parts has
 * something to show. The three do not exclude each other, and the panel checks each on its own.
 * For a picture the attributes are passed on, for the others only whether they are there.
 */
const selectedObjects = ({ state }: EditorContext['editor']) => ({
  picture: selectedNode(state, 'image')?.attrs,
  attachment: !!selectedNode(state, 'attachment'),
  textBox: !!textBoxAround(state.selection),
})

function Tool({ icon, ...button }: { icon: IconName; label: string; en?: string; onClick: () => unknown }) {
  return <Btn large icon={<Icon name={icon} />} {...button} />
}

/**
 * The focus goes back from the ribbon to the editor before the selection is deleted.
 */
function DeleteTool({ editor }: EditorContext) {
  return <Tool icon="trash" label="حذف" onClick={() => editor.chain().focus().deleteSelection().run()} />
}

/**
 * Icons are left out even if a dialog is found for them.
 */
const canEdit = (drawing: DrawingSpec) => drawing.kind !== 'icon' && hasDialog(drawing)

/** The button, or a double click on a formula, a chart or another drawing. */
export function editDrawing({ editor, actions }: EditorContext): void {
  // Does nothing without a drawing or in a document that is read only. Signature fields are left
  // out here because `ContentGroup` sends them to `askSigner` instead.
  const drawing = selectedDrawing(editor)
  if (drawing && drawing.kind !== 'esign' && canEdit(drawing) && editor.isEditable)
    actions.openDrawing(drawing, true)
}

/** What is typed while a shape is selected are its own words, unless it is a line. */
export function takesWords(editor: EditorContext['editor']): boolean {
  const drawing = selectedDrawing(editor)
  // A shape whose id is not in SHAPES has no `open` and so takes words. With no drawing selected
  // the result is false.
  return drawing?.kind === 'shape' && !SHAPES.find(({ id }) => id === drawing.shape)?.open
}

function ContentGroup({ drawing, ...context }: EditorContext & { drawing: DrawingSpec }) {
  const { signDrawing } = context.actions
  const isField = drawing.kind === 'esign'
  // A drawing that is neither a field nor editable gets no group at all. This comes before the
  // signing button, so a signature must pass `canEdit` to have one.
  if (!isField && !canEdit(drawing)) return null
  return (
    <Group title="المحتوى">
      <Tool
        icon="pencil"
        label="تعديل"
        onClick={() => (isField ? askSigner(context, drawing, true) : editDrawing(context))}
      />
      {(isField || drawing.kind === 'signature') && (
        <Tool icon="signature" label="توقيع" onClick={signDrawing} />
      )}
    </Group>
  )
}

/**
 * Drawings are stored as pictures, and what `drawingOf` finds in the attributes decides the
 * groups. A drawing gets its content tools and a size dialog; a plain picture gets adjustments,
 * styles and the size group. Alternative text, arranging and deleting are there for both.
 */
function PictureGroups({ attrs, ...context }: EditorContext & { attrs: PictureAttrs }) {
  // Worked out again only when the attributes are another object, not at each render.
  const drawing = useMemo(() => drawingOf(attrs), [attrs])
  return (
    <>
      {drawing ? (
        <ContentGroup {...context} drawing={drawing} />
      ) : (
        <>
          <PictureAdjust {...context} attrs={attrs} />
          <PictureStyles {...context} attrs={attrs} />
        </>
      )}
      <Group title="إمكانية الوصول">
        <Tool icon="accessibility" label="نص بديل" onClick={() => altText(context)} />
      </Group>
      <ArrangeGroup {...context} />
      {drawing ? (
        <Group title="الحجم">
          <Tool icon="resize" label="الحجم" onClick={() => sizeDialog(context)} />
        </Group>
      ) : (
        <PictureSize {...context} attrs={attrs} />
      )}
      <Group title="حذف">
        <DeleteTool {...context} />
      </Group>
    </>
  )
}

function FormatPanel(context: EditorContext) {
  // Follows the editor, so the groups change with the selection while the tab stays open.
  const { picture, attachment, textBox } = useFollow(context.editor, selectedObjects)
  return (
    <>
      {picture && <PictureGroups {...context} attrs={picture} />}
      {attachment && (
        <Group title="المرفق">
          <Tool icon="save" label="حفظ المرفق" onClick={() => saveAttachment(context)} />
          <DeleteTool {...context} />
        </Group>
      )}
      {textBox && (
        <Group title="مربع نص">
          <ActionMenu large icon="position" label="الموضع" rows={() => boxPositionMenu(context)} />
          <Tool icon="page-width" label="العرض" en="Width" onClick={() => askBoxWidth(context)} />
          <Tool icon="text-remove" label="إزالة المربع" onClick={() => removeBox(context.editor)} />
        </Group>
      )}
    </>
  )
}

export const formatTab: RibbonTab = {
  label: 'تنسيق',
  en: 'Format',
  Panel: FormatPanel,
  // Any one of the three is enough; an empty result hides the tab.
  shown: ({ editor }) => Object.values(selectedObjects(editor)).some(Boolean),
  after: 'إدراج',
}
