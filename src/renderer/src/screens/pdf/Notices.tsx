// The lines under the bars: what this file allows, what the last save left, and what a click does now.

import { tr } from '../../i18n'
import { PAGE_KEYS, type PageContent, type PdfMode, type StampPicture } from '../../pdf'
import { Icon } from '../../ui'

/**
 * `contents` grows as pages are seen, so what is concluded from it can change while the user
 * scrolls.
 */
interface NoticesProps {
  canEdit: boolean | null // null: not known yet
  isEncrypted: boolean
  contents: readonly PageContent[] // of the pages seen so far
  notErased: number
  mode: PdfMode
  placing: StampPicture | null
}

/**
 * `pictures` is for when none of the pages seen has text that can be edited.
 */
const EDITING = {
  all: 'انقر على نص لتعديله، أو اسحبه لتحريكه. انقر على صورة لاستبدالها أو تغيير حجمها، أو اسحبها لتحريكها.',
  pictures: 'انقر على صورة لاستبدالها أو تغيير حجمها، أو اسحبها لتحريكها.',
}

const FILLING = 'لتعبئة هذا النموذج اختر «نص جديد»، ثم انقر داخل الخانة واكتب. ينقلك Tab إلى الخانة التالية.'

const NOTES = 'في الملف ملاحظات من برنامج آخر لا يظهر نصها هنا، وتبقى فيه عند حفظه.'

const READ_ONLY = {
  encrypted: 'هذا الملف محمي، فيمكن قراءته فقط ولا يمكن تعديله.',
  other: 'يمكن قراءة هذا الملف فقط: لم نتمكن من تجهيزه للتعديل.',
}

/**
 * Tried in the order sideways, fixed, scanned: one sideways page among those seen is enough for
 * the first.
 */
const NO_TEXT = {
  scanned:
    'لا يوجد نص قابل للتعديل في الصفحات المعروضة؛ يبدو أنها صور ممسوحة ضوئيًا. يمكنك إضافة نص جديد أو استبدال الصور.',
  sideways: 'النص في الصفحات المعروضة على جانبه أو مقلوب. دوّر الصفحة حتى يستقيم، ثم عدّله.',
  fixed: 'لا يمكن تعديل النص في الصفحات المعروضة. يمكنك إضافة نص جديد أو استبدال الصور.',
}

/**
 * Keyed by the `what` of the picture being placed.
 */
const PLACING = {
  signature: 'انقر على الصفحة حيث تريد وضع التوقيع، أو اضغط Esc للإلغاء.',
  picture: 'انقر على الصفحة حيث تريد وضع الصورة، أو اضغط Esc للإلغاء.',
}

/**
 * The `Record` type makes the compiler demand an entry for each mode, so a new `PdfMode` cannot be
 * forgotten here.
 */
const KEYS: Readonly<Record<PdfMode, string | null>> = {
  edit: 'بلوحة المفاتيح: تنتقل الأسهم بين محتويات الصفحة، ويفتحها Enter، وتختارها المسافة لتحركها الأسهم.',
  read: null,
  'add-text': 'يبدأ Enter النص في الوسط، وتحركه الأسهم قبل أول حرف.',
  place: 'يضع Enter ما اخترته في الوسط، ثم تحركه الأسهم.',
}

const notErasedText = (count: number) =>
  `تنبيه: ${count} من التعديلات في آخر حفظ لم نتمكن من مسح أصلها من داخل الملف فغطّيناه، فقد يبقى موجودًا. لا تعتمد عليه لإخفاء معلومات سرية.`

/**
 * The notices are decided apart from one another, so several can stand at once, such as the form
 * hint above the tip of the mode.
 */
export function Notices({ canEdit, isEncrypted, contents, notErased, mode, placing }: NoticesProps) {
  // `hasText` says that a page has text, `texts` holds what can be edited of it. A page with
  // `hasText` and empty `texts` gets the "fixed" notice; one without `hasText` but with an image
  // gets "scanned".
  const hasFixedText = contents.some(({ hasText }) => hasText)
  const isSideways = contents.some(page => page.isSideways)
  // `every` is true of an empty list, so without the length check the notice could claim missing
  // text before a single page was seen.
  const isFixed = contents.length > 0 && contents.every(({ texts }) => !texts.length)
  // Blank pages have neither text nor images, and nothing is said about them. This needs no length
  // check, as it is read only together with `isFixed`.
  const isEmpty = !hasFixedText && contents.every(({ images }) => !images.length)
  // In edit mode there is no tip until `canEdit` is true; while it is null, the line about
  // preparing stands in its place.
  const tips: Record<PdfMode, string | null> = {
    edit: canEdit ? EDITING[isFixed ? 'pictures' : 'all'] : null,
    read: null,
    'add-text': 'انقر في أي مكان على الصفحة لتكتب فيه.',
    place: placing && PLACING[placing.what],
  }
  // The keyboard help with the id `PAGE_KEYS` is rendered inside the tip, so it is in the page
  // only while there is a tip.
  const tip = tips[mode]
  // Compared with false on purpose: null means not known yet, and must not announce a read-only
  // file.
  const isReadOnly = canEdit === false
  // Hidden while something is being placed, since a click then puts down the picture.
  const isForm = !isReadOnly && mode !== 'place' && contents.some(({ fields }) => fields.length > 0)
  return (
    <>
      {isReadOnly && (
        <p className="pdf-notice">
          <Icon name={isEncrypted ? 'lock' : 'info'} size={16} />
          <span>{tr(READ_ONLY[isEncrypted ? 'encrypted' : 'other'])}</span>
        </p>
      )}
      {!isReadOnly && isFixed && !isEmpty && (
        <p className="pdf-notice">
          <Icon name="info" size={16} />
          <span>{tr(NO_TEXT[isSideways ? 'sideways' : hasFixedText ? 'fixed' : 'scanned'])}</span>
        </p>
      )}
      {isForm && (
        <p className="pdf-notice">
          <Icon name="info" size={16} />
          <span>{tr(FILLING)}</span>
        </p>
      )}
      {contents.some(({ hasNotes }) => hasNotes) && (
        <p className="pdf-notice">
          <Icon name="info" size={16} />
          <span>{tr(NOTES)}</span>
        </p>
      )}
      {notErased > 0 && (
        <p className="pdf-notice warning" role="alert">
          <Icon name="warning" size={16} />
          <span>{tr(notErasedText(notErased))}</span>
        </p>
      )}
      {tip && (
        <p className="pdf-notice tip">
          <span>{tr(tip)}</span>
          <span id={PAGE_KEYS}>{tr(KEYS[mode] ?? '')}</span>
        </p>
      )}
      {canEdit === null && mode === 'edit' && (
        <p className="pdf-notice tip" role="status">
          <span className="pdf-preparing">{tr('جارٍ تجهيز الملف للتعديل…')}</span>
        </p>
      )}
    </>
  )
}
