// The lines under the bars: what this file allows, what the last save left, and what a click does now.

import { tr } from '../../i18n'
import type { PageContent, PdfMode, StampPicture } from '../../pdf'
import { Icon } from '../../ui'

interface NoticesProps {
  canEdit: boolean | null // null: not known yet
  contents: readonly PageContent[] // of the pages seen so far
  notErased: number
  mode: PdfMode
  placing: StampPicture | null
}

const EDITING = {
  all: 'اكبس على نص لتعديله، أو اسحبه لتحريكه. اكبس على صورة لاستبدالها أو تغيير حجمها، أو اسحبها لتحريكها.',
  pictures: 'اكبس على صورة لاستبدالها أو تغيير حجمها، أو اسحبها لتحريكها.',
}

const FILLING = 'لتعبئة هذا النموذج اختر «نص جديد»، ثم اكبس داخل الخانة واكتب.'

const NO_TEXT = {
  scanned:
    'لا يوجد نص قابل للتعديل في الصفحات المعروضة؛ يبدو أنها صور ممسوحة ضوئيًا. يمكنك إضافة نص جديد أو استبدال الصور.',
  fixed: 'لا يمكن تعديل النص في الصفحات المعروضة. يمكنك إضافة نص جديد أو استبدال الصور.',
}

const PLACING = {
  signature: 'اكبس على الصفحة حيث تريد وضع التوقيع، أو اضغط Esc للإلغاء.',
  picture: 'اكبس على الصفحة حيث تريد وضع الصورة، أو اضغط Esc للإلغاء.',
}

const notErasedText = (count: number) =>
  `تنبيه: ${count} من التعديلات في آخر حفظ لم نتمكن من مسح أصلها من داخل الملف فغطّيناه، فقد يبقى موجودًا. لا تعتمد عليه لإخفاء معلومات سرية.`

export function Notices({ canEdit, contents, notErased, mode, placing }: NoticesProps) {
  const isFixed = contents.length > 0 && contents.every(({ texts }) => !texts.length)
  const tips: Record<PdfMode, string | null> = {
    edit: canEdit ? EDITING[isFixed ? 'pictures' : 'all'] : null,
    read: null,
    'add-text': 'اكبس في أي مكان على الصفحة لتكتب فيه.',
    place: placing && PLACING[placing.what],
  }
  const tip = tips[mode]
  const isProtected = canEdit === false
  const isForm = !isProtected && mode !== 'place' && contents.some(({ hasFields }) => hasFields)
  return (
    <>
      {isProtected && (
        <p className="pdf-notice">
          <Icon name="lock" size={16} />
          <span>{tr('هذا الملف محمي، فيمكن قراءته فقط ولا يمكن تعديله.')}</span>
        </p>
      )}
      {!isProtected && isFixed && (
        <p className="pdf-notice">
          <Icon name="info" size={16} />
          <span>{tr(NO_TEXT[contents.some(({ hasText }) => hasText) ? 'fixed' : 'scanned'])}</span>
        </p>
      )}
      {isForm && (
        <p className="pdf-notice">
          <Icon name="info" size={16} />
          <span>{tr(FILLING)}</span>
        </p>
      )}
      {notErased > 0 && (
        <p className="pdf-notice warning" role="alert">
          <Icon name="warning" size={16} />
          <span>{tr(notErasedText(notErased))}</span>
        </p>
      )}
      {tip && <p className="pdf-notice tip">{tr(tip)}</p>}
      {canEdit === null && mode === 'edit' && (
        <p className="pdf-notice tip" role="status">
          <span className="pdf-preparing">{tr('جارٍ تجهيز الملف للتعديل…')}</span>
        </p>
      )}
    </>
  )
}
