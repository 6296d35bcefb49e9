// What the frame says of presentations.

import type { DocumentWords } from '../document'

export const WORDS: DocumentWords = {
  opening: 'جارٍ فتح العرض التقديمي…',
  waiting: 'هذا العرض ليس على هذا الجهاز بعد. يُفتح عند الوصول إلى حسابك.',
  deletedTitle: 'العرض محذوف',
  deleted: 'حُذف هذا العرض التقديمي من جهاز آخر على نفس الحساب.',
  deniedTitle: 'لا يمكن فتح العرض',
  denied: 'هذا العرض لا يتبع حسابك.',
  unreadable: 'محتوى هذا العرض تالف.',
  back: 'الرجوع إلى العروض التقديمية',
  name: 'اسم العرض التقديمي',
  search: 'بحث في العرض التقديمي',
  offline: 'غير متصل، محفوظ على الجهاز',
  goesBack: 'إذا اخترت «عدم الحفظ» يرجع العرض كما كان عند فتحه.',
  goesBackToSaved: 'إذا اخترت «عدم الحفظ» يرجع العرض كما كان عند آخر حفظ في ملفه.',
  isDeleted: 'إذا اخترت «عدم الحفظ» يُحذف هذا العرض الجديد.',
  keptApart: 'لن تُكتب تغييراتك في الملف «{0}»، وتجدها في قائمة عروضك.',
}
