// What the frame says of workbooks.

import type { DocumentWords } from '../document'

/**
 * Three of these explain the same choice, not saving: the workbook goes back to how it was opened,
 * goes back to its last save in the file, or is deleted because it is new. The `{0}` in
 * `keptApart` marks a place to be filled, so a new wording has to keep it.
 */
export const WORDS: DocumentWords = {
  back: 'الرجوع إلى المصنفات',
  name: 'اسم المصنف',
  opening: 'جارٍ فتح المصنف…',
  waiting: 'هذا المصنف ليس على هذا الجهاز بعد. يُفتح عند الوصول إلى حسابك.',
  deletedTitle: 'المصنف محذوف',
  deleted: 'حُذف هذا المصنف من جهاز آخر على نفس الحساب.',
  deniedTitle: 'لا يمكن فتح المصنف',
  denied: 'هذا المصنف لا يتبع حسابك.',
  unreadable: 'محتوى هذا المصنف تالف.',
  offline: 'غير متصل، محفوظ على الجهاز',
  goesBack: 'إذا اخترت «عدم الحفظ» يرجع المصنف كما كان عند فتحه.',
  keepsVersion: 'تُحفظ أولًا نسخة من وضعه الحالي في سجل النسخ.',
  goesBackToSaved: 'إذا اخترت «عدم الحفظ» يرجع المصنف كما كان عند آخر حفظ في ملفه.',
  isDeleted: 'إذا اخترت «عدم الحفظ» يُحذف هذا المصنف الجديد.',
  keptApart: 'لن تُكتب تغييراتك في الملف «{0}»، وتجدها في قائمة مصنفاتك.',
}
