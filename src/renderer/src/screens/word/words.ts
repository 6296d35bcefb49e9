// What the frame says of text documents.

import type { DocumentWords } from '../document'

/**
 * Three entries quote the choice «عدم الحفظ» and differ in what follows it: a return to the state
 * at opening, a return to the last save in the file, or deletion of a new document. The {0} in
 * keptApart marks the place of a file name.
 */
export const WORDS: DocumentWords = {
  back: 'الرجوع إلى المستندات',
  name: 'اسم المستند',
  opening: 'جارٍ فتح المستند…',
  waiting: 'هذا المستند ليس على هذا الجهاز بعد. يُفتح عند الوصول إلى حسابك.',
  deletedTitle: 'المستند محذوف',
  deleted: 'حُذف هذا المستند من جهاز آخر على نفس الحساب.',
  deniedTitle: 'لا يمكن فتح المستند',
  denied: 'هذا المستند لا يتبع حسابك.',
  unreadable: 'محتوى هذا المستند تالف.',
  goesBack: 'إذا اخترت «عدم الحفظ» يرجع المستند كما كان عند فتحه.',
  keepsVersion: 'تُحفظ أولًا نسخة من وضعه الحالي في سجل النسخ.',
  goesBackToSaved: 'إذا اخترت «عدم الحفظ» يرجع المستند كما كان عند آخر حفظ في ملفه.',
  isDeleted: 'إذا اخترت «عدم الحفظ» يُحذف هذا المستند الجديد.',
  keptApart: 'لن تُكتب تغييراتك في الملف «{0}»، وتجدها في قائمة مستنداتك.',
}
